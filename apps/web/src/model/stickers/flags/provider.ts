/*
 * Offers country flags as stickers, to search, to browse and to turn from an id into an image
 * address. The country table is imported at the first search or listing; resolving an address does
 * not need it.
 */
import { withBasePath } from '../../../lib/base-path.ts';
import { pageStickers } from '../paging.ts';
import { buildStickerId, parseStickerId } from '../sticker-id.ts';
import type { StickerProvider } from '../types.ts';
import type { Country } from './countries.ts';

const id = 'flags';

const flagUrl = (code: string) => withBasePath(`/flags/${encodeURIComponent(code.toLowerCase())}.svg`);

let table: Promise<typeof import('./countries.ts') | null> | undefined;

/** A table that can't be loaded is an empty one. */
async function find(query: string): Promise<readonly Country[]> {
  // The promise is kept, not its result, so calls made during the load share one import.
  table ??= import('./countries.ts').catch(() => null);
  return (await table)?.findCountries(query) ?? [];
}

const pages = pageStickers({
  find,
  searchLimit: 100,
  toItem: ({ code, name, region, languages, flag_colors }) => ({
    id: buildStickerId({ providerId: id, providerValue: code }),
    provider: id,
    name,
    previewUrl: flagUrl(code),
    metadata: { code, region, languages, flagColors: flag_colors },
  }),
});

export const flagsProvider: StickerProvider = {
  id,
  search: pages.search,
  // Without a limit all flags are one page, whichever is asked for.
  browse: ({ options }) => pages.browse({ options: options.limit === undefined ? {} : options }),
  // The id carries the country code, which is all that the address is made from.
  resolveUrl: (input) => flagUrl(parseStickerId(input).providerValue),
};
