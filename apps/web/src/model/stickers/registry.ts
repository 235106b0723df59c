import { DefinitionRegistry } from '../params/definition-registry.ts';
import { flagsProvider } from './flags/provider.ts';
import { shapesProvider } from './shapes.ts';
import { parseStickerId } from './sticker-id.ts';
import type { StickerProvider } from './types.ts';

/** Width and height of a sticker whose picture has no known size. */
export const STICKER_INTRINSIC_SIZE_FALLBACK = 200;

export const stickersRegistry = new DefinitionRegistry<StickerProvider>('sticker provider');

/** Keeps the place of a collection that has no stickers yet. */
export const logosProvider: StickerProvider = {
  id: 'logos',
  search: async () => ({ items: [], total: 0, hasMore: false }),
  browse: async () => ({ sections: [] }),
  resolveUrl: ({ stickerId }) => stickerId,
};

const DEFAULT_PROVIDERS: readonly StickerProvider[] = [logosProvider, flagsProvider, shapesProvider];

/** Adds what is missing; safe to call again. */
export function registerDefaultStickerProviders({
  providersToRegister = DEFAULT_PROVIDERS,
}: {
  providersToRegister?: readonly StickerProvider[];
} = {}): void {
  for (const definition of providersToRegister) {
    const key = definition.id;
    if (!stickersRegistry.has(key)) stickersRegistry.register({ key, definition });
  }
}

/** The address of a sticker's picture. */
export function resolveStickerId(input: {
  stickerId: string;
  options: { width: number; height: number };
}): string {
  registerDefaultStickerProviders();
  const { providerId } = parseStickerId(input);
  return stickersRegistry.get(providerId).resolveUrl(input);
}
