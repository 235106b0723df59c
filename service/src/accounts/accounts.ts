/*
 * Shapes and stores the people who may sign in. The schemas trim and bound what a request sends,
 * and the functions after them read or insert rows of `accounts`. A failed rule throws through
 * `refuse`, so code after `accountNamed` or `addAccount` always has an account in hand, while
 * `findAccount` leaves a missing one to its caller.
 */
import { z } from 'zod';
import type { User } from '../base/records.ts';
import { refuse } from '../base/refusal.ts';
import { cut } from '../base/text.ts';
import type { Database } from '../store/database.ts';

const FIRST_CREDITS = 1000;

/** Records belong to the number, not to the name: a name made anew inherits nothing. */
export interface Account extends Required<User> {
  readonly id: number;
  readonly password: string;
}

export const Password = z.string().min(8, '비밀번호는 8자 이상이어야 해요.').max(1000);
export const Nickname = z
  .string()
  .default('')
  .transform((name) => cut(name.trim(), 20));
export const Email = z
  .string()
  .trim()
  .max(254)
  .regex(/^([^\s@]+@[^\s@]+)?$/, '이메일 주소를 확인해 주세요.');

/**
 * Letters and digits of any script fit, but a name of dots alone such as `..` does not.
 */
export const NewAccount = z.object({
  user_id: z
    .string()
    .trim()
    .regex(/^(?!\.+$)[\p{L}\p{N}._@-]{2,40}$/u, '아이디는 글자·숫자 2~40자로 지어 주세요.'),
  password: Password,
  nickname: Nickname,
});

export const userOf = ({ user_id, nickname, role, email }: Account): User => ({
  user_id,
  nickname,
  role,
  email,
});

export const findAccount = (db: Database, userId: string) =>
  db.get<Account>('SELECT * FROM accounts WHERE user_id = ?', userId);

export const accountNamed = (db: Database, userId: string): Account =>
  findAccount(db, userId) ?? refuse(404, '그런 아이디가 없어요.');

export const hasAccounts = (db: Database): boolean => Boolean(db.get('SELECT 1 FROM accounts LIMIT 1'));

/**
 * `owner` may keep its own address, so saving it unchanged is no conflict. Many accounts can have
 * no email, which is why an empty one is not looked up.
 */
export function refuseTakenEmail(db: Database, email: string, owner = 0): void {
  if (email && db.get('SELECT 1 FROM accounts WHERE email = ? AND id != ?', email, owner))
    refuse(409, '이미 쓰고 있는 이메일이에요.');
}

/** `password` is the hash. */
export function addAccount(db: Database, account: Omit<Account, 'id'>): Account {
  if (findAccount(db, account.user_id)) refuse(409, '이미 쓰고 있는 아이디예요.');
  refuseTakenEmail(db, account.email);
  return { ...account, id: db.insert('accounts', { ...account, credits: FIRST_CREDITS }) };
}
