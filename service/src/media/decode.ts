import { readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { ProgramFailure, runProgram, type Workplace } from '../base/programs.ts';
import { ffmpeg, words } from './ffmpeg.ts';
import { sharp } from './sharp.ts';

/** Pictures that ffmpeg reads and sharp doesn't, by their first bytes. */
const FFMPEG_READERS: readonly (readonly [start: string, reader: string])[] = [
  ['BM', 'bmp_pipe'],
  ['\0\0\x01\0', 'ico'],
  ['\0\0\0\x0cjP  ', 'j2k_pipe'],
];

async function fromHeic(input: string, place: Workplace): Promise<Buffer> {
  await runProgram('heif-convert', [input, `${input}.png`], place);
  // The pictures of a burst are numbered.
  return readFile(join(place.folder, `${input}.png`)).catch(() =>
    readFile(join(place.folder, `${input}-1.png`)),
  );
}

async function decoderOf(bytes: Uint8Array) {
  const head = Buffer.from(bytes.subarray(0, 8)).toString('latin1');
  const reader = FFMPEG_READERS.find(([start]) => head.startsWith(start))?.[1];
  if (reader)
    return (input: string, place: Workplace) =>
      ffmpeg(words(`-f ${reader} -i ${input} -frames:v 1 -compression_level 1`), `${input}.png`, place);
  // Of a telephone's photo, sharp reads only the head.
  const { compression } = await sharp(bytes)
    .metadata()
    .catch(() => ({ compression: undefined }));
  return compression === 'hevc' ? fromHeic : undefined;
}

let decodings = 0;

/** The picture in a format that sharp reads. What no program can help comes back as it is. */
export async function decoded(bytes: Uint8Array, place: Workplace): Promise<Uint8Array> {
  const decode = await decoderOf(bytes);
  if (!decode) return bytes;
  const input = `picture${decodings++}`;
  await writeFile(join(place.folder, input), bytes);
  return decode(input, place).catch((error) =>
    error instanceof ProgramFailure ? bytes : Promise.reject(error),
  );
}
