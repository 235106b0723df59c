import { buildGraphicPreviewUrl } from '../graphics/preview.ts';
import { graphicsRegistry, registerDefaultGraphics } from '../graphics/registry.ts';
import type { GraphicDefinition } from '../graphics/types.ts';
import { pageStickers } from './paging.ts';
import { buildStickerId, parseStickerId } from './sticker-id.ts';
import type { StickerProvider } from './types.ts';

const id = 'shapes';

type Shape = Parameters<typeof buildGraphicPreviewUrl>[0];

const RECTANGLE: Shape = { definitionId: 'rectangle' };

/** Stored stickers name these; they are never listed. */
const PRESETS = new Map<string, Shape>([
  ['square', RECTANGLE],
  ['circle', { definitionId: 'ellipse' }],
  ['triangle', { definitionId: 'polygon', params: { sides: 3 } }],
  ['hexagon', { definitionId: 'polygon', params: { sides: 6 } }],
  ['diamond', { definitionId: 'polygon', params: { sides: 4 } }],
]);

function listGraphics(): GraphicDefinition[] {
  registerDefaultGraphics();
  return graphicsRegistry.getAll();
}

function findShape(stickerId: string): Shape | undefined {
  try {
    const key = parseStickerId({ stickerId }).providerValue;
    return listGraphics().some((graphic) => graphic.id === key) ? { definitionId: key } : PRESETS.get(key);
  } catch {
    return undefined;
  }
}

/** The graphics as pictures. What names no shape shows the rectangle. */
export const shapesProvider: StickerProvider = {
  id,
  ...pageStickers({
    find: async (query) => {
      const holdsQuery = (text: string) => text.toLowerCase().includes(query.trim().toLowerCase());
      return listGraphics().filter(({ name, keywords }) => [name, ...keywords].some(holdsQuery));
    },
    toItem: ({ id: definitionId, name }) => ({
      id: buildStickerId({ providerId: id, providerValue: definitionId }),
      provider: id,
      name,
      previewUrl: buildGraphicPreviewUrl({ definitionId }),
      metadata: { definitionId, params: {} },
    }),
  }),
  resolveUrl: ({ stickerId }) => buildGraphicPreviewUrl(findShape(stickerId) ?? RECTANGLE),
};
