import type { Context } from 'hono';
import type { ZodType } from 'zod';
import { checked, refuse } from '../base/refusal.ts';
import type { Database } from '../store/database.ts';
import type { Account } from './accounts.ts';
import { callerOf } from './sessions.ts';

interface Call<Me> {
  readonly http: Context;
  readonly me: Me;
  param(name: string): string;
  /** The number in the path, or one that no record has. */
  readonly id: number;
  query<Value>(schema: ZodType<Value>): Value;
  body<Value>(schema: ZodType<Value>): Value;
}

/** Gives the JSON body of a success (nothing is `{}`) or a whole response, or throws a Refusal. */
type Handler<Me> = (call: Call<Me>) => unknown;

/** The method and the path below /api: "GET /auth/me". */
type Address = `${'GET' | 'POST' | 'PUT' | 'PATCH' | 'DELETE'} /${string}`;

/** There is no way to make a route without saying who may call it. */
export interface Route {
  readonly address: Address;
  answer(db: Database, http: Context): Promise<unknown>;
}

export const isWrite = (http: Context): boolean => !['GET', 'HEAD'].includes(http.req.method);

const openTo =
  <Me>(admit: (caller: Account | undefined) => Me) =>
  (address: Address, handler: Handler<Me>): Route => ({
    address,
    async answer(db, http) {
      function admitted(): Me {
        const caller = callerOf(db, http);
        const me = admit(caller);
        if (caller?.viewer && isWrite(http) && address !== 'POST /auth/logout')
          refuse(403, '보기 전용이라 만들거나 바꿀 수 없어요.');
        return me;
      }
      admitted();
      // A form of another site cannot carry this content type.
      const isJson = /^application\/json\b/i.test(http.req.header('Content-Type') ?? '');
      const sent: unknown =
        isWrite(http) && (await (isJson ? http.req.json() : http.req.formData()).catch(() => undefined));
      // Asked again: the account may have gone while the body arrived. A form stays at hand for the handler.
      const me = admitted();
      const param = (name: string) => http.req.param(name) ?? '';
      return handler({
        http,
        me,
        param,
        id: /^\d{1,15}$/.test(param('id')) ? Number(param('id')) : 0,
        // The client sends every key, also those that it has no value for.
        query: (schema) =>
          checked(schema, Object.fromEntries(Object.entries(http.req.query()).filter(([, value]) => value))),
        body: (schema) => (isJson ? checked(schema, sent) : refuse(415, 'JSON 요청만 받아요.')),
      });
    },
  });

export const requireAccount = (caller: Account | undefined): Account =>
  caller ?? refuse(401, '로그인이 필요해요.');

export const anyone = openTo(() => undefined);
export const signedIn = openTo(requireAccount);
export const operator = openTo((caller) => {
  const me = requireAccount(caller);
  return me.role === 'admin' ? me : refuse(403, '관리자만 할 수 있어요.');
});
