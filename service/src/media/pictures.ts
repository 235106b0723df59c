import { createRequire } from 'node:module';
import type { OverlayOptions, Sharp, SharpOptions } from 'sharp';
import { Refusal, refuse } from '../base/refusal.ts';
import type { NewFile } from '../store/files.ts';
import { sharp } from './sharp.ts';
import type { Outcome } from './types.ts';

export interface Size {
  readonly width: number;
  readonly height: number;
}

/** A picture that could be read, with its size as it stands upright. */
export interface Picture extends Size {
  readonly bytes: Uint8Array;
}

const FONT = createRequire(import.meta.url).resolve('pretendard/dist/public/static/Pretendard-SemiBold.otf');

function refusePicture(error: unknown): never {
  if (error instanceof Refusal) throw error;
  return refuse(
    400,
    /too large|pixel limit/.test(String(error))
      ? '이미지가 너무 커서 변환할 수 없어요.'
      : '이미지를 읽을 수 없어요 — 손상됐거나 지원하지 않는 형식이에요.',
  );
}

/** Cameras write files with small faults that every viewer forgives. */
export const upright = (bytes: Uint8Array, options: SharpOptions = {}): Sharp =>
  sharp(bytes, { autoOrient: true, failOn: 'error', ...options });

export async function readPicture(bytes: Uint8Array): Promise<Picture> {
  try {
    // The head alone says nothing of a file that was cut short.
    await upright(bytes).resize(8, 8).raw().toBuffer();
    return { bytes, ...(await upright(bytes).metadata()).autoOrient };
  } catch (error) {
    return refusePicture(error);
  }
}

const ENCODERS = {
  jpg: (picture: Sharp) => picture.flatten({ background: '#fff' }).jpeg({ quality: 92 }),
  png: (picture: Sharp) => picture.png(),
  webp: (picture: Sharp) => picture.webp({ quality: 85 }),
};

export type PictureFormat = keyof typeof ENCODERS;

/** Of a moving PNG, sharp reads the first picture and knows of no other. The chunk that tells stands before it. */
function isMovingPng(bytes: Uint8Array): boolean {
  const chunks = Buffer.from(bytes.buffer, bytes.byteOffset, bytes.length);
  return chunks.subarray(0, chunks.indexOf('IDAT')).includes('acTL');
}

/** A scan's pages become a picture each. What moves goes on moving only as WebP. */
export async function convertPicture(bytes: Uint8Array, format: PictureFormat): Promise<Outcome> {
  const convert = async (options: SharpOptions): Promise<NewFile> => ({
    extension: format,
    bytes: await ENCODERS[format](upright(bytes, options)).toBuffer(),
  });
  try {
    const { pages = 1, delay, format: sent } = await upright(bytes).metadata();
    const moves = pages > 1 && delay !== undefined;
    if (moves && format === 'webp') return { files: [await convert({ animated: true })] };
    if (moves || (sent === 'png' && isMovingPng(bytes)))
      return { files: [await convert({})], note: '움직이는 이미지라 첫 장면만 담았어요' };
    const files: NewFile[] = [];
    for (let page = 0; page < pages; page++) files.push(await convert({ page }));
    return { files, ...(pages > 1 && { note: `${pages}쪽` }) };
  } catch (error) {
    return refusePicture(error);
  }
}

/** White letters on a dark plate, at most `width` wide. Nothing for a text without a letter that the font has. */
export async function plate(
  text: string,
  letterSize: number,
  width: number,
): Promise<(Size & OverlayOptions) | undefined> {
  const markup = text
    .replace(/[\p{C}\p{Extended_Pictographic}\p{Emoji_Modifier}\p{Regional_Indicator}\p{M}\s]+/gu, ' ')
    .trim()
    // Word joiners, or Korean would break between any two syllables.
    .replace(/(?<=[가-힣])(?=[가-힣])/g, '\u2060')
    .replace(/[&<>]/g, (sign) => `&#${sign.charCodeAt(0)};`);
  if (!/[\p{L}\p{N}]/u.test(markup)) return undefined;
  const margin = Math.round(letterSize * 0.6);
  const { data, info } = await sharp({
    text: {
      text: `<span foreground="white">${markup}</span>`,
      font: `Pretendard SemiBold ${letterSize}`,
      fontfile: FONT,
      width: width - 2 * margin,
      align: 'centre',
      wrap: 'word-char',
      spacing: Math.round(letterSize * 0.3),
      rgba: true,
    },
  })
    .raw()
    .toBuffer({ resolveWithObject: true });
  const size = { width: info.width + 2 * margin, height: info.height + 2 * margin };
  const ground = `<svg width="${size.width}" height="${size.height}"><rect width="100%" height="100%" rx="${margin}" fill-opacity="0.5"/></svg>`;
  const input = await sharp(Buffer.from(ground))
    .composite([{ input: data, raw: { width: info.width, height: info.height, channels: 4 } }])
    .raw()
    .toBuffer();
  return { ...size, input, raw: { ...size, channels: 4 } };
}
