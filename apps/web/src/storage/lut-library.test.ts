/*
 * Tests how look-up tables are imported, listed and resolved, against an in-memory IndexedDB.
 * Every test starts with an empty database, and each `openWindow` loads a new copy of the library
 * module. Copies within one test therefore share what is stored but not what is in memory, as two
 * windows or a reload would.
 */
import { IDBFactory } from 'fake-indexeddb';
import { beforeEach, expect, it, vi } from 'vitest';
import { INVERTING_CUBE as text } from '../../testing/luts.ts';

beforeEach(() => void vi.stubGlobal('indexedDB', new IDBFactory()));

async function openWindow() {
  vi.resetModules();
  const library = await import('./lut-library.ts');
  await library.preloadLuts();
  return library;
}

it('keeps a text once, and has it after a reload', async () => {
  const { importLut, lutLabel } = await openWindow();
  const first = await importLut({ name: 'Warm.day.CUBE', text });
  expect(await importLut({ name: 'other.cube', text })).toEqual({ ...first, reused: true });
  // The added line break makes this another text, so it is stored as well. Nothing stands before
  // the dot, so its name becomes "LUT".
  await importLut({ name: '.cube', text: `${text}\n` });
  expect([first.ref, '', 'lib:gone'].map((ref) => lutLabel(ref))).toEqual(['Warm.day', '없음', '(없는 LUT)']);

  const later = await openWindow();
  expect(later.listLuts()).toMatchObject([{ name: 'LUT' }, { name: 'Warm.day', size3d: 2 }]);
  expect(later.resolveLut(first.ref)?.cube?.size).toBe(2);
});

it('learns of a table that another window stored', async () => {
  // Both windows load before the import, so `here` can learn of the table only from the database.
  const [here, there] = [await openWindow(), await openWindow()];
  const { ref } = await there.importLut({ name: 'theirs.cube', text });
  const listener = vi.fn();
  here.subscribeLuts(listener);
  expect(await here.importLut({ name: 'mine.cube', text })).toMatchObject({ ref, reused: true });
  expect(here.lutLabel(ref)).toBe('theirs');
  expect(listener).toHaveBeenCalledOnce();
});

it('stores nothing of a wrong or broken file', async () => {
  const { importLut } = await openWindow();
  await expect(importLut({ name: 'notes.txt', text })).rejects.toThrow('.cube 또는 .3dl 파일이어야 해요');
  await expect(importLut({ name: 'a.cube', text: 'LUT_3D_SIZE 2' })).rejects.toThrow('expected 8 table rows');
  expect((await openWindow()).listLuts()).toEqual([]);
});
