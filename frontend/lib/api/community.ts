import type { Contact, MaintenanceWindow, Notice, Room, RoomMessage, SupportTicket } from './records.ts';
import { call } from './request.ts';

export const noticesApi = {
  listNotices: () => call<Notice[]>('GET', '/notices?active_only=true'),
  /** 0 hours keeps the notice until it is taken down. */
  postNotice: (message: string, expires_hours = 24) => call('POST', '/notices', { message, expires_hours }),
  deleteNotice: (noticeId: number) => call('DELETE', `/notices/${noticeId}`),
  getActiveNotices: () => call<Notice[]>('GET', '/notices/active'),
};

export const messagesApi = {
  listContacts: () => call<Contact[]>('GET', '/messages/contacts'),
  addContact: (user_id: string) => call<Contact>('POST', '/messages/contacts', { user_id }),
  listRooms: () => call<Room[]>('GET', '/messages/rooms'),
  createRoom: (user_ids: string[], name = '') =>
    call<{ room_id: number }>('POST', '/messages/rooms', { user_ids, name }),
  listRoomMessages: (roomId: number, after = 0) =>
    call<RoomMessage[]>('GET', `/messages/rooms/${roomId}/messages?after=${after}`),
  sendRoomMessage: (roomId: number, body: string) =>
    call<RoomMessage>('POST', `/messages/rooms/${roomId}/messages`, { body }),
  markRoomRead: (roomId: number, last_id: number) =>
    call('POST', `/messages/rooms/${roomId}/read`, { last_id }),
  leaveRoom: (roomId: number) => call('POST', `/messages/rooms/${roomId}/leave`),
  shareToRoom: (roomId: number, generation_id: number) =>
    call('POST', `/messages/rooms/${roomId}/share`, { generation_id }),
  saveMessageAttachment: (messageId: number) => call('POST', `/messages/${messageId}/save`),
};

export const maintenanceApi = {
  getUpcomingMaintenance: () =>
    call<MaintenanceWindow | MaintenanceWindow[] | null>('GET', '/maintenance/upcoming'),
  scheduleMaintenance: (scheduled_at: string, message: string) =>
    call('POST', '/maintenance', { scheduled_at, message: message || null }),
  setMaintenanceStatus: (id: number, status: string) =>
    call('PUT', `/maintenance/${id}/status?status=${encodeURIComponent(status)}`),
  cancelMaintenance: (id: number) => call('DELETE', `/maintenance/${id}`),
};

const TICKETS = '/chat/support/admin/tickets';

export const supportApi = {
  listTickets: (status = '') =>
    call<SupportTicket[]>('GET', `${TICKETS}?status=${encodeURIComponent(status)}`),
  replyTicket: (ticketId: number, reply: string) => call('POST', `${TICKETS}/${ticketId}/reply`, { reply }),
  deleteTicket: (ticketId: number) => call('DELETE', `${TICKETS}/${ticketId}`),
};

export const socialApi = {
  youtubeEnabled: () => call<{ enabled: boolean }>('GET', '/social/youtube/enabled'),
  collectYoutube: (query: string, max_comments = 30) =>
    call<{ text: string }>('POST', '/social/youtube', { query, max_comments }, { slow: true }),
};
