import { execFileSync } from 'node:child_process';
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import sharp from 'sharp';
import { test } from 'vitest';
import { isInstalled } from '../src/base/programs.ts';
import { words } from '../src/media/ffmpeg.ts';
import { scratchFolder } from './service.ts';

/** Set-up installs them only where it can. */
export const withPrograms = test.runIf(
  (['ffmpeg', 'qpdf', 'pdftoppm', 'heif-convert'] as const).every(isInstalled),
);

export const picture = (width: number, height: number, background = '#f00') =>
  sharp({ create: { width, height, channels: 4, background } });

export const pictureUrl = async (width: number, height: number, background?: string) =>
  `data:image/png;base64,${(await picture(width, height, background).png().toBuffer()).toString('base64')}`;

/** What a program writes to the file `name`, which stands last among its arguments. */
export function madeBy(command: string, name: string, files: Record<string, Uint8Array> = {}): Buffer {
  const cwd = scratchFolder();
  const [program = '', ...args] = words(command);
  for (const [file, bytes] of Object.entries(files)) writeFileSync(join(cwd, file), bytes);
  execFileSync(program, [...args, name], { cwd, stdio: 'pipe' });
  return readFileSync(join(cwd, name));
}

export const film = (name: string, { size = '64x48', seconds = 1, sound = true } = {}) =>
  madeBy(`ffmpeg -f lavfi -i testsrc=s=${size}:r=24${sound ? ' -f lavfi -i sine' : ''} -t ${seconds}`, name);

/** 64 × 32, red on the left and blue on the right. Not every system can write the format. */
export const HEIC = Buffer.from(
  'AAAAHGZ0eXBoZWljAAAAAG1pZjFoZWljbWlhZgAAAaxtZXRhAAAAAAAAACFoZGxyAAAAAAAAAABwaWN0AAAAAAAAAAAAAAAAAAAAAA5waXRtAAAAAAACAAAAEGlkYXQAAAAAAEAAIAAAADhpbG9jAQAAAERAAAIAAQAAAAAAAAHQAAEAAAAAAAAAdgACAAEAAAAAAAAAAQAAAAAAAAAIAAAAOGlpbmYAAAAAAAIAAAAVaW5mZQIAAAEAAQAAaHZjMQAAAAAVaW5mZQIAAAAAAgAAZ3JpZAAAAADXaXBycAAAALVpcGNvAAAAdWh2Y0MBBAgAAAAAAAAAAAAe8AD8/fr6AAAPAyAAAQAXQAEMAf//BAgAAAMAnbgAAAMAAB66AkAhAAEAKkIBAQQIAAADAJ24AAADAAAeoCCBBNlurkprm4EBAwIAAAMAAgAAAwACECIAAQAGRAHBc8CJAAAAFGlzcGUAAAAAAAAAQAAAAEAAAAAUaXNwZQAAAAAAAABAAAAAIAAAABBwaXhpAAAAAAMKCgoAAAAaaXBtYQAAAAAAAAACAAECgQIAAgIDhAAAABppcmVmAAAAAAAAAA5kaW1nAAIAAQABAAAAfm1kYXQAAAByKAGvC2D60p9H//E19++VIOv1f1HvbI+6Sv6EsoHp4SuSydX2AoYO3lkndES1uVKAYvQGT8OGcPPxp/o5U2N8izXJW9QUmRCjnTb14r0xGf5k07z4r6Ljbxl7Roj3qkUnqWHYjklVPlvCvQGHeQm3Wpuw',
  'base64',
);

export function probe(bytes: Uint8Array) {
  const file = join(scratchFolder(), 'probed');
  writeFileSync(file, bytes);
  const { streams, format } = JSON.parse(
    execFileSync('ffprobe', ['-v', 'error', '-show_streams', '-show_format', '-of', 'json', file], {
      encoding: 'utf8',
    }),
  );
  return {
    codecs: streams.map((stream: { codec_name: string }) => stream.codec_name),
    size: [streams[0].width, streams[0].height],
    seconds: Math.round(format.duration),
    title: format.tags?.title,
  };
}

const inHex = (text: string) => Buffer.from(text, 'utf16le').swap16().toString('hex');

/**
 * A page for each text, in standard fonts that aren't embedded; its crop box hides a rim. An empty text gives a page with
 * a picture and no letter, as a scanner does.
 */
export function pdf(...pages: string[]): Buffer {
  const stream = (content: string, entries = '') =>
    `<<${entries}/Length ${content.length}>>stream\n${content}\nendstream`;
  const shown = (text: string) => (/[가-힣]/.test(text) ? `/K 12 Tf <${inHex(text)}>` : `/F 12 Tf (${text})`);
  const objects = [
    '<</Type/Catalog/Pages 2 0 R>>',
    `<</Type/Pages/Count ${pages.length}/Kids[${pages.map((_, page) => `${7 + 2 * page} 0 R`).join(' ')}]>>`,
    '<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>',
    stream('abcd', '/Subtype/Image/Width 2/Height 2/ColorSpace/DeviceGray/BitsPerComponent 8'),
    '<</Type/Font/Subtype/Type0/BaseFont/HYSMyeongJo-Medium/Encoding/UniKS-UCS2-H/DescendantFonts[6 0 R]>>',
    '<</Type/Font/Subtype/CIDFontType0/BaseFont/HYSMyeongJo-Medium/CIDSystemInfo<</Registry(Adobe)/Ordering(Korea1)/Supplement 1>>>>',
    ...pages.flatMap((text, page) => [
      `<</Type/Page/Parent 2 0 R/MediaBox[-50 -50 450 150]/CropBox[0 0 400 100]/Contents ${8 + 2 * page} 0 R/Resources<</Font<</F 3 0 R/K 5 0 R>>/XObject<</I 4 0 R>>>>>>`,
      stream(text ? `BT 10 50 Td ${shown(text)} Tj ET` : '400 0 0 100 0 0 cm /I Do'),
    ]),
  ];
  let text = '%PDF-1.4\n';
  let table = `xref\n0 ${objects.length + 1}\n0000000000 65535 f \n`;
  for (const [index, object] of objects.entries()) {
    table += `${String(text.length).padStart(10, '0')} 00000 n \n`;
    text += `${index + 1} 0 obj\n${object}\nendobj\n`;
  }
  return Buffer.from(
    `${text}${table}trailer\n<</Size ${objects.length + 1}/Root 1 0 R>>\nstartxref\n${text.length}\n%%EOF\n`,
  );
}

export function formOf(files: Record<string, Uint8Array>, format?: string): FormData {
  const form = new FormData();
  for (const [name, bytes] of Object.entries(files))
    form.append('file', new File([new Uint8Array(bytes)], name));
  if (format) form.append('format', format);
  return form;
}
