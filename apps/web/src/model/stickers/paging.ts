import type { Paging, StickerItem, StickerProvider } from './types.ts';

/** A provider's search and list, from what finds its stickers; an empty query finds all. */
export function pageStickers<Found>(source: {
  find: (query: string) => Promise<readonly Found[]>;
  toItem: (found: Found) => StickerItem;
  /** Of a search that names none. */
  searchLimit?: number;
}): Pick<StickerProvider, 'search' | 'browse'> {
  const { find, toItem, searchLimit } = source;
  const cut = (all: readonly Found[], { limit = all.length, page = 1 }: Paging) => {
    const size = Math.max(1, limit);
    const end = Math.max(1, page) * size;
    return { items: all.slice(end - size, end).map(toItem), hasMore: end < all.length };
  };
  return {
    search: async ({ query, options: { limit = searchLimit } }) => {
      const all = await find(query);
      return { ...cut(all, { limit }), total: all.length };
    },
    browse: async ({ options }) => ({
      sections: [{ id: 'all', ...cut(await find(''), options), layout: 'grid' }],
    }),
  };
}
