import { afterEach, expect, test, vi } from 'vitest';
import { soundFile, toneBuffer } from '../../testing/media.ts';
import { openSound } from './sound-source.ts';

afterEach(() => vi.unstubAllGlobals());

test('a worker that cannot be loaded fails those who wait for it, and the next one may work', async () => {
  const file = await soundFile(toneBuffer({ frequencies: [440] }));
  vi.stubGlobal(
    'Worker',
    class extends Worker {
      constructor() {
        super('data:text/javascript,import "./gone.js"', { type: 'module' });
      }
    },
  );
  const results = await Promise.allSettled([openSound(file), openSound(file)]);
  expect(results.map(({ status }) => status)).toEqual(['rejected', 'rejected']);
  vi.unstubAllGlobals();
  expect(await openSound(file)).toMatchObject({ sampleRate: 48000 });
});

/** Forty silent frames of MP3, mono at 48 kHz, in a WAV file. */
function mp3InWav(): Blob {
  const frame = new Uint8Array(384);
  frame.set([0xff, 0xfb, 0x94, 0xc0]);
  const size = 40 * frame.length;
  const format = [Uint16Array.of(0x55, 1), Uint32Array.of(48000, 16000), Uint16Array.of(1, 0)];
  const head = ['RIFF', Uint32Array.of(36 + size), 'WAVEfmt ', Uint32Array.of(16), ...format];
  return new Blob([...head, 'data', Uint32Array.of(size), ...Array(40).fill(frame)]);
}

test('what only the platform can decode is heard too', async () => {
  const sound = await openSound(mp3InWav());
  const chunks = await Array.fromAsync(sound?.read({ from: 0, to: 10 }) ?? []);
  expect(chunks.reduce((sum, { left }) => sum + left.length, 0) / 48000).toBeCloseTo(0.96, 1);
});
