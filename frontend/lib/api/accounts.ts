import type { CreditBalance, CreditPricing, CreditReportRow, NewUser, User } from './records.ts';
import { call } from './request.ts';

export const authApi = {
  me: () => call<User>('GET', '/auth/me'),
  login: (user_id: string, password: string) => call<User>('POST', '/auth/login', { user_id, password }),
  getGoogleClientId: () => call<{ client_id?: string }>('GET', '/auth/google-client-id'),
  loginWithGoogle: (credential: string) => call<User>('POST', '/auth/google', { credential }),
  signupWithGoogle: (credential: string, code: string, nickname: string) =>
    call<User>('POST', '/auth/google-signup', { credential, code, nickname }),
  requestPasswordReset: (account: string) =>
    call<{ message?: string }>('POST', '/auth/reset/request', { account }, { credentials: 'omit' }),
  confirmPasswordReset: (token: string, new_password: string) =>
    call('POST', '/auth/reset/confirm', { token, new_password }, { credentials: 'omit' }),
  logout: () => call('POST', '/auth/logout'),
  signupOpen: () => call<{ open: boolean }>('GET', '/auth/signup-open'),
  signup: (user_id: string, password: string, nickname: string, code: string) =>
    call<User>('POST', '/auth/signup', { user_id, password, nickname, code }),
  needsBootstrap: () => call<{ needs_bootstrap: boolean }>('GET', '/auth/needs-bootstrap'),
  bootstrapAdmin: (user_id: string, password: string, nickname = '') =>
    call<User>('POST', '/auth/bootstrap', { user_id, password, nickname }),
};

export const usersApi = {
  listUsers: () => call<User[]>('GET', '/users'),
  createUser: (user: NewUser) => call('POST', '/users', user),
  deleteUser: (userId: string) => call('DELETE', `/users/${encodeURIComponent(userId)}`),
  setNickname: (nickname: string) => call('PUT', '/users/me/nickname', { nickname }),
};

export const settingsApi = {
  putSetting: (key: string, value: unknown) => call('PUT', '/settings', { key, value: String(value) }),
};

export const creditsApi = {
  getCreditBalance: () => call<CreditBalance>('GET', '/credits/balance'),
  adjustCredits: (user_id: string, amount: number) => call('POST', '/credits/adjust', { user_id, amount }),
  getCreditReport: (days = 30) => call<CreditReportRow[]>('GET', `/credits/report/raw?days=${days}`),
  bulkAdjustCredits: (amount: number) => call('POST', '/credits/bulk-adjust', { amount }),
  getCreditPricing: () => call<CreditPricing>('GET', '/credits/pricing'),
  refreshExchangeRate: () => call('POST', '/credits/exchange-refresh'),
};
