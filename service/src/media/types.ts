/*
 * Ties file extensions to media types in both directions through one table, and reads data URLs.
 * Serving goes from extension to type; `extensionOf` goes the other way and accepts the aliases
 * too.
 */
import type { NewFile } from '../store/files.ts';

/** What a conversion made. The note is for its user. */
export interface Outcome {
  readonly files: readonly NewFile[];
  readonly note?: string;
}

/** What a library holds, by extension; the first type of each is the one it is served with. */
const TYPES: Readonly<Record<string, readonly string[]>> = {
  png: ['image/png'],
  jpg: ['image/jpeg', 'image/jpg'],
  webp: ['image/webp'],
  gif: ['image/gif'],
  avif: ['image/avif'],
  bmp: ['image/bmp'],
  jp2: ['image/jp2'],
  mp4: ['video/mp4', 'video/x-m4v'],
  webm: ['video/webm'],
  mov: ['video/quicktime'],
  mkv: ['video/x-matroska', 'video/matroska'],
  mp3: ['audio/mpeg', 'audio/mp3'],
  wav: ['audio/wav', 'audio/x-wav', 'audio/wave'],
  ogg: ['audio/ogg'],
  m4a: ['audio/mp4', 'audio/x-m4a'],
  aac: ['audio/aac', 'audio/vnd.dlna.adts'],
  weba: ['audio/webm'],
  flac: ['audio/flac', 'audio/x-flac'],
  pdf: ['application/pdf'],
  zip: ['application/zip'],
  txt: ['text/plain; charset=utf-8'],
};

export const typeOf = (extension: string): string => TYPES[extension]?.[0] ?? 'application/octet-stream';

/**
 * Matches the whole string: "audio/mp3" gives "mp3", but a bare "text/plain" gives undefined, as
 * the table holds it with its charset.
 */
export const extensionOf = (type: string): string | undefined =>
  Object.keys(TYPES).find((extension) => TYPES[extension]?.includes(type));

export const modalityOf = (extension: string): string =>
  /^(image|video|audio)\//.exec(typeOf(extension))?.[1] ?? 'document';

/**
 * Takes only base64 data, and drops parameters between type and "base64". Without a comma the head
 * is empty, so nothing matches and the result is undefined.
 */
export function parseDataUrl(text: string): { type: string; bytes: Buffer } | undefined {
  const comma = text.indexOf(',');
  const type = /^data:([^;]+);(?:.*;)?base64$/i.exec(text.slice(0, Math.max(comma, 0)))?.[1]?.toLowerCase();
  return type ? { type, bytes: Buffer.from(text.slice(comma + 1), 'base64') } : undefined;
}
