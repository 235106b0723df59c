/** The look-up tables that were imported into this profile. They are parsed once a page, and never removed. */
import { lutFormatFromPath, parseLut } from '../model/color/lut/parse.ts';
import type { LutFormat, ParsedLut } from '../model/color/lut/types.ts';
import { IndexedDBAdapter } from './indexed-db.ts';

interface LutLibraryEntry {
  readonly id: string;
  readonly name: string;
  readonly format: LutFormat;
  readonly text: string;
  readonly size3d?: number;
  readonly size1d?: number;
  readonly title: string;
}

type ListedLut = Omit<LutLibraryEntry, 'text'>;

const store = new IndexedDBAdapter<LutLibraryEntry>({ dbName: 'tavo-luts', storeName: 'luts' });
/** By reference. */
const loaded = new Map<string, { readonly entry: ListedLut; readonly lut: ParsedLut }>();
const listeners = new Set<() => void>();
let listed: readonly ListedLut[] = [];
let loading: Promise<void> | null = null;

/** How a grade names a table. */
export const lutRefOf = ({ id }: { id: string }): string => `lib:${id}`;

function remember({ text: _text, ...entry }: LutLibraryEntry, lut: ParsedLut): void {
  loaded.set(lutRefOf(entry), { entry, lut });
}

function notify(): void {
  listed = [...loaded.values()].map(({ entry }) => entry).sort((a, b) => a.name.localeCompare(b.name));
  for (const listener of listeners) listener();
}

async function load(): Promise<void> {
  for (const entry of await store.getAll()) {
    try {
      remember(entry, parseLut(entry.text, entry.format));
    } catch {
      // Grades that name it show it as missing.
    }
  }
  notify();
}

export function preloadLuts(): Promise<void> {
  if (typeof indexedDB !== 'undefined') loading ??= load();
  return loading ?? Promise.resolve();
}

/** A text that is stored already, under whatever name, is not stored again. */
export async function importLut(input: {
  name: string;
  text: string;
}): Promise<{ id: string; ref: string; reused: boolean }> {
  const { name, text } = input;
  await preloadLuts();
  const format = lutFormatFromPath(name);
  if (!format) throw new Error('.cube 또는 .3dl 파일이어야 해요');
  const lut = parseLut(text, format);
  const stored = (await store.getAll()).find((entry) => entry.text === text);
  const entry = stored ?? {
    id: `lut${Date.now().toString(36)}${Math.random().toString(36).slice(2, 6)}`,
    name: name.slice(0, name.lastIndexOf('.')) || 'LUT',
    format,
    text,
    size3d: lut.cube?.size,
    size1d: lut.shaper?.size,
    title: lut.title,
  };
  if (!stored) await store.set({ key: entry.id, value: entry });
  const ref = lutRefOf(entry);
  // Another window may have stored it since this one loaded the library.
  if (!loaded.has(ref)) {
    remember(entry, lut);
    notify();
  }
  return { id: entry.id, ref, reused: stored !== undefined };
}

/** By name; the same list until the library changes. */
export const listLuts = (): readonly ListedLut[] => listed;

export const resolveLut = (ref: string): ParsedLut | undefined => loaded.get(ref)?.lut;

export const lutLabel = (ref?: string): string =>
  ref ? (loaded.get(ref)?.entry.name ?? '(없는 LUT)') : '없음';

export function subscribeLuts(listener: () => void): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}
