/**
 * sharp, at work in processes of its own. In the service's, a few large pictures would take all of Node's threads, so
 * that files and passwords wait; and a drawing that takes for ever could not be ended.
 */
import { type ChildProcess, fork } from 'node:child_process';
import type sharpItself from 'sharp';
import type { Sharp } from 'sharp';
import { refuse } from '../base/refusal.ts';
import { MINUTE } from '../base/time.ts';
import { takingTurns } from '../base/turns.ts';

const TIME_LIMIT = 5 * MINUTE;

type Step = readonly [method: string, args: readonly unknown[]];
type Reply = { readonly result: unknown } | { readonly error: string };

const inTurn = takingTurns(4);
const idle: ChildProcess[] = [];

function startWorker(): ChildProcess {
  const worker = fork(new URL('./picture-worker.js', import.meta.url), { serialization: 'advanced' });
  // It ends with this process, and must not keep it from ending.
  worker.unref();
  worker.channel?.unref();
  return worker;
}

async function carryOut(steps: readonly Step[]): Promise<unknown> {
  const rested = idle.pop();
  const worker = rested?.connected ? rested : startWorker();
  const timer = setTimeout(() => worker.kill('SIGKILL'), TIME_LIMIT);
  try {
    const reply = await new Promise<Reply | undefined>((resolve) => {
      const giveUp = () => resolve(undefined);
      worker.once('message', resolve).once('error', giveUp).once('exit', giveUp);
      worker.send(steps, (error) => error && giveUp());
    });
    if (!reply) return refuse(503, '이미지가 너무 크거나 복잡해서 작업을 멈췄어요.');
    idle.push(worker);
    if ('error' in reply) throw new Error(reply.error);
    return reply.result;
  } finally {
    clearTimeout(timer);
    worker.removeAllListeners();
  }
}

/** Notes the calls down until one asks for a result. */
const noted = (steps: readonly Step[]): Sharp =>
  new Proxy({} as Sharp, {
    get(_, method: string) {
      // Or an async function could not return it.
      if (method === 'then') return undefined;
      return (...args: unknown[]) => {
        const further: Step[] = [...steps, [method, args]];
        const isLast = method === 'metadata' || method === 'toBuffer';
        return isLast ? inTurn(() => carryOut(further)) : noted(further);
      };
    },
  });

export const sharp = ((...args: unknown[]) => noted([['', args]])) as typeof sharpItself;
