import { expect, it } from 'vitest';
import { RenderQueue } from './render-queue.ts';

it('lets one render at a time have the canvas; the preview skips, and hears who left', async () => {
  const queue = new RenderQueue();
  const events: string[] = [];
  queue.onFinished((user) => events.push(`${user} left`));
  const work = (name: string) => async () => {
    events.push(`${name} starts`);
    await new Promise((resolve) => setTimeout(resolve, 1));
    events.push(`${name} ends`);
    if (name === 'export') throw new Error('failed');
  };
  const failing = queue.run('export', work('export'));
  const waiting = queue.run('snapshot', work('snapshot'));
  expect(queue.runIfIdle('preview', work('preview'))).toBeNull();
  await expect(failing).rejects.toThrow('failed');
  await waiting;
  expect(events).toEqual([
    ...['export starts', 'export ends', 'export left'],
    ...['snapshot starts', 'snapshot ends', 'snapshot left'],
  ]);
  expect(queue.isBusy).toBe(false);
  await expect(queue.runIfIdle('preview', async () => 'drawn')).resolves.toBe('drawn');
});
