import type { ZodType } from 'zod';

type Status = 400 | 401 | 402 | 403 | 404 | 405 | 409 | 413 | 415 | 429 | 500 | 503;

/** What the service will not or cannot do, in one sentence for the caller. */
export class Refusal extends Error {
  readonly status: Status;
  constructor(status: Status, detail: string) {
    super(detail);
    this.status = status;
  }
}

export function refuse(status: Status, detail: string): never {
  throw new Refusal(status, detail);
}

/** Any failure as a refusal. One that nobody foresaw goes to the log, and the caller learns nothing of it. */
export function refusalOf(error: unknown): Refusal {
  if (error instanceof Refusal) return error;
  console.error(error);
  return new Refusal(500, '서버에 문제가 생겼어요.');
}

/** The value in its checked form. A rule without a sentence of its own names the field. */
export function checked<Value>(schema: ZodType<Value>, value: unknown): Value {
  const result = schema.safeParse(value, {
    error: ({ path }) =>
      path?.length ? `'${path.join('.')}' 값이 올바르지 않아요.` : '요청을 읽을 수 없어요.',
  });
  return result.success ? result.data : refuse(400, result.error.issues[0]?.message ?? '');
}
