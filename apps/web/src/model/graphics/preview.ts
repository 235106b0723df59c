import type { ElementParams } from '../params/types.ts';
import { DEFAULT_GRAPHIC_SOURCE_SIZE, getGraphicDefinition } from './registry.ts';

const previewUrls = new Map<string, string>();

/** Stands in where nothing can be drawn: the shape's name on a pale square. */
function placeholderUrl(name: string, size: number): string {
  const svg = [
    `<svg xmlns="http://www.w3.org/2000/svg" width="${size}" height="${size}" viewBox="0 0 ${size} ${size}">`,
    `<rect width="${size}" height="${size}" rx="${0.2 * size}" fill="white" fill-opacity="0.08"/>`,
    '<text x="50%" y="50%" dominant-baseline="middle" text-anchor="middle" fill="white" ',
    `font-size="${Math.max(12, 0.15 * size)}" font-family="sans-serif">${name}</text></svg>`,
  ].join('');
  return `data:image/svg+xml;charset=utf-8,${encodeURIComponent(svg)}`;
}

/** A picture of a shape on a transparent square; the same picture is drawn once. */
export function buildGraphicPreviewUrl(input: {
  definitionId: string;
  params?: ElementParams;
  size?: number;
}): string {
  const { definitionId, params = {}, size = DEFAULT_GRAPHIC_SOURCE_SIZE } = input;
  const definition = getGraphicDefinition({ definitionId });
  // Only the shape's own values: a clip that is moved about looks the same everywhere.
  const resolvedParams = Object.fromEntries(
    definition.params.map(({ key, default: fallback }) => [key, params[key] ?? fallback]),
  );
  const key = JSON.stringify({ definitionId, resolvedParams, size });
  const known = previewUrls.get(key);
  if (known) return known;
  if (typeof document === 'undefined') return placeholderUrl(definition.name, size);
  const canvas = Object.assign(document.createElement('canvas'), { width: size, height: size });
  const ctx = canvas.getContext('2d');
  if (!ctx) return placeholderUrl(definition.name, size);
  definition.render({ ctx, params: resolvedParams, width: size, height: size });
  const url = canvas.toDataURL('image/png');
  previewUrls.set(key, url);
  return url;
}
