import type { Notice, Room, ServiceRecord } from './records.ts';
import { call } from './request.ts';

type Id = string | number;

export const noticesApi = {
  listNotices: () => call<Notice[]>('GET', '/notices?active_only=true'),
  /** 0 hours keeps the notice until it is taken down. */
  postNotice: (message: string, expires_hours = 24) => call('POST', '/notices', { message, expires_hours }),
  deleteNotice: (noticeId: Id) => call('DELETE', `/notices/${noticeId}`),
  getActiveNotices: () => call<Notice[]>('GET', '/notices/active'),
};

export const messagesApi = {
  listContacts: () => call<ServiceRecord[]>('GET', '/messages/contacts'),
  addContact: (user_id: string) => call<ServiceRecord>('POST', '/messages/contacts', { user_id }),
  listRooms: () => call<Room[]>('GET', '/messages/rooms'),
  createRoom: (user_ids: string[], name = '') =>
    call<{ room_id: Id }>('POST', '/messages/rooms', { user_ids, name }),
  listRoomMessages: (roomId: Id, after = 0) =>
    call<ServiceRecord[]>('GET', `/messages/rooms/${roomId}/messages?after=${after}`),
  sendRoomMessage: (roomId: Id, body: string) =>
    call<ServiceRecord>('POST', `/messages/rooms/${roomId}/messages`, { body }),
  markRoomRead: (roomId: Id, last_id: number) => call('POST', `/messages/rooms/${roomId}/read`, { last_id }),
  leaveRoom: (roomId: Id) => call('POST', `/messages/rooms/${roomId}/leave`),
  shareToRoom: (roomId: Id, generation_id: number) =>
    call('POST', `/messages/rooms/${roomId}/share`, { generation_id }),
  saveMessageAttachment: (messageId: Id) => call('POST', `/messages/${messageId}/save`),
};

export const maintenanceApi = {
  getUpcomingMaintenance: () => call<ServiceRecord | ServiceRecord[] | null>('GET', '/maintenance/upcoming'),
  scheduleMaintenance: (scheduled_at: string, message: string) =>
    call('POST', '/maintenance', { scheduled_at, message: message || null }),
  setMaintenanceStatus: (id: Id, status: string) =>
    call('PUT', `/maintenance/${id}/status?status=${encodeURIComponent(status)}`),
  cancelMaintenance: (id: Id) => call('DELETE', `/maintenance/${id}`),
};

const TICKETS = '/chat/support/admin/tickets';

export const supportApi = {
  listTickets: (status = '') =>
    call<ServiceRecord[]>('GET', `${TICKETS}?status=${encodeURIComponent(status)}`),
  replyTicket: (ticketId: Id, reply: string) => call('POST', `${TICKETS}/${ticketId}/reply`, { reply }),
  deleteTicket: (ticketId: Id) => call('DELETE', `${TICKETS}/${ticketId}`),
};

export const socialApi = {
  youtubeEnabled: () => call<{ enabled: boolean }>('GET', '/social/youtube/enabled'),
  collectYoutube: (query: string, max_comments = 30) =>
    call<{ text: string }>('POST', '/social/youtube', { query, max_comments }),
};
