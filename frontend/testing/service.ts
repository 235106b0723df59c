import { vi } from 'vitest';

interface Call {
  readonly path: string;
  readonly body: unknown;
}

/** What the service answers, by "METHOD /path" without query; a number is a failure with that status. */
export type Answers = Readonly<Record<string, (call: Call) => unknown>>;

/** Stands in for the service until the test ends; gives what was asked, as "METHOD /path" and its body. */
export function serve(answers: Answers): { readonly asked: [string, unknown][] } {
  const asked: [string, unknown][] = [];
  vi.spyOn(window, 'fetch').mockImplementation(async (input, { method = 'GET', body } = {}) => {
    const path = String(input).replace(/^\/api/, '');
    const name = `${method} ${path.replace(/\?.*/, '')}`;
    const call = { path, body: typeof body === 'string' ? JSON.parse(body) : body };
    asked.push([name, call.body]);
    const answer = (await answers[name]?.(call)) ?? 404;
    if (answer instanceof Response) return answer;
    if (typeof answer === 'number') return Response.json({ detail: `Status ${answer}` }, { status: answer });
    return Response.json(answer);
  });
  return { asked };
}

/** An answer that comes when the test gives it. */
export const later = () => Promise.withResolvers<unknown>();
