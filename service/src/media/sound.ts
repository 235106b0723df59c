/*
 * Converts sound files that a caller sent, and makes simple melodies from nothing. A sent file is
 * first inspected to its end, then transcoded; a melody goes from `tones` as raw samples to
 * `toMp3`. Both sides of that path share `RATE` and the sample format in `RAW_SOUND`, so these
 * must change together.
 */
import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Workplace } from '../base/programs.ts';
import { ffmpeg, inspect, transcode, words } from './ffmpeg.ts';
import type { Outcome } from './types.ts';

const RATE = 24_000;

/** How ffmpeg reads what `tones` gives. */
export const RAW_SOUND = `-f s16le -ar ${RATE} -ac 1`;

/** A gap in the sound becomes a silence, so that what follows keeps its time. */
export const IN_STEP = '-af aresample=async=1';

const ENCODERS = {
  mp3: '-c:a libmp3lame -q:a 2',
  wav: '-c:a pcm_s16le',
  m4a: '-c:a aac -b:a 160k -movflags +faststart',
};

export type SoundFormat = keyof typeof ENCODERS;

export async function convertSound(input: string, format: SoundFormat, place: Workplace): Promise<Outcome> {
  const { note } = await inspect(input, place);
  const bytes = await transcode(
    `-i ${input} -map 0:a:0 ${IN_STEP} ${ENCODERS[format]}`,
    `out.${format}`,
    '이 파일에는 소리가 없어요.',
    place,
  );
  return { files: [{ bytes, extension: format }], note };
}

/** One plucked tone after the other, in hertz; 0 is a rest. */
export function tones(pitches: readonly number[], secondsEach: number): Buffer {
  // Samples per tone, two bytes each: half a second gives 12,000 samples in 24,000 bytes.
  const length = Math.round(secondsEach * RATE);
  const made = new Map<number, Buffer>();
  for (const pitch of new Set(pitches)) {
    const tone = Buffer.alloc(length * 2);
    for (let at = 0; at < length; at++) {
      // Rises over 120 samples (5 ms) and then fades towards zero, so that neighbouring tones join
      // without a click.
      const loudness = Math.min(1, at / 120) * (1 - at / length);
      tone.writeInt16LE(Math.round(12_000 * loudness * Math.sin((2 * Math.PI * pitch * at) / RATE)), at * 2);
    }
    made.set(pitch, tone);
  }
  return Buffer.concat(pitches.flatMap((pitch) => made.get(pitch) ?? []));
}

/**
 * The title is passed as an argument of its own, since `words` would split it at its blanks.
 */
export async function toMp3(sound: Buffer, title: string, place: Workplace): Promise<Buffer> {
  await writeFile(join(place.folder, 'sound.pcm'), sound);
  return ffmpeg(
    [...words(`${RAW_SOUND} -i sound.pcm -c:a libmp3lame -q:a 5`), '-metadata', `title=${title}`],
    'out.mp3',
    place,
  );
}
