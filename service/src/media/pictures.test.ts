/*
 * Checks that a failure to start a picture process is reported as 503, not as the 400 of a damaged
 * picture.
 */
import { expect, onTestFinished, test } from 'vitest';
import { picture } from '../../testing/media.ts';
import { readPicture } from './pictures.ts';

test('a sound picture that no process can work on is not called damaged', async () => {
  const bytes = await picture(8, 8).png().toBuffer();
  const node = process.execPath;
  onTestFinished(() => {
    process.execPath = node;
  });
  // Workers are forked from this path, so a new one can't start.
  process.execPath = '/nowhere';
  await expect(readPicture(bytes)).rejects.toMatchObject({ status: 503 });
  process.execPath = node;
  expect(await readPicture(bytes)).toMatchObject({ width: 8, height: 8 });
});
