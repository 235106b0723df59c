import { MEGABYTE } from '../../lib/base/files.ts';

const MEDIA_NAME_PATTERNS = {
  image: /\.(png|jpe?g|webp|gif)$/i,
  video: /\.(mp4|mov|webm)$/i,
  audio: /\.(mp3|wav|m4a)$/i,
};

/** "image", "video", "audio", or "file" for any other name. */
export const kindOfName = (name: string): string =>
  Object.entries(MEDIA_NAME_PATTERNS).find(([, pattern]) => pattern.test(name))?.[0] ?? 'file';

/** By type or by name, as many files come with no type or a generic one. */
export function acceptsFile(accept: string, name: string, type: string): boolean {
  const entries = accept
    .toLowerCase()
    .split(',')
    .map((entry) => entry.trim())
    .filter(Boolean);
  return entries.some((entry) => {
    if (entry.startsWith('.')) return name.toLowerCase().endsWith(entry);
    const prefix = entry.replace('*', '');
    return type.toLowerCase().startsWith(prefix) || prefix === `${kindOfName(name)}/`;
  });
}

export const acceptedModalities = (accept: string): string[] => [
  ...Object.keys(MEDIA_NAME_PATTERNS).filter((kind) => accept.includes(`${kind}/`)),
  ...(/\.(pdf|txt|zip)/.test(accept) ? ['document'] : []),
];

export const formatFileSize = (bytes: number): string =>
  bytes > MEGABYTE ? `${(bytes / MEGABYTE).toFixed(1)}MB` : `${Math.max(1, Math.round(bytes / 1024))}KB`;

export const isAddress = (text: string): boolean => /^(https?:|\/(?!\/))/.test(text);

/** Still percent-encoded. */
export const lastSegment = (address: string): string =>
  address
    .replace(/[?#].*/s, '')
    .split('/')
    .at(-1) ?? '';

export function pendingName(address: string): string {
  const segment = lastSegment(address) || '파일';
  try {
    return decodeURIComponent(segment).slice(0, 60);
  } catch {
    return segment.slice(0, 60);
  }
}
