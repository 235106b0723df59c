import { mkdtempSync, writeFileSync } from 'node:fs';
import { connect } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { text } from 'node:stream/consumers';
import { expect, test } from 'vitest';
import { becomeSingleInstance } from './single-instance.ts';

test('of many starts at once, one runs and hears the arguments of all others', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'tavo-'));
  writeFileSync(join(folder, 'instance'), 'left by a crash');
  const heard: string[] = [];
  const starts = Array.from({ length: 12 }, (_, number) => [`tavolabs://studio/${number}`]);
  const owners = await Promise.all(
    starts.map((argv) => becomeSingleInstance(folder, argv, ([link = '']) => heard.push(link) > 0)),
  );
  expect(owners.filter(Boolean)).toHaveLength(1);
  const others = starts.flat().filter((_, number) => !owners[number]);
  await expect.poll(() => heard.toSorted()).toEqual(others.toSorted());

  const otherProfile = mkdtempSync(join(tmpdir(), 'tavo-'));
  expect(await becomeSingleInstance(otherProfile, [], () => true)).toBe(true);
});

test('a start that is ended before it has said all leaves the running one alone', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'tavo-'));
  const heard: string[][] = [];
  await becomeSingleInstance(folder, [], (argv) => heard.push(argv) > 0);
  for (const message of ['', '["tavolabs://stu']) {
    expect(await text(connect(join(folder, 'instance')).end(message))).toBe('');
  }
  expect(await becomeSingleInstance(folder, ['x'], () => true)).toBe(false);
  expect(heard).toEqual([['x']]);
});

test('a start that the running one does not take asks again', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'tavo-'));
  const heard: string[][] = [];
  await becomeSingleInstance(folder, [], (argv) => heard.push(argv) > 2);
  expect(await becomeSingleInstance(folder, ['x'], () => true)).toBe(false);
  expect(heard).toEqual([['x'], ['x'], ['x']]);
});
