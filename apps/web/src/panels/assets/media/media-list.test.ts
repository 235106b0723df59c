/*
 * Checks the pure functions behind the media list with three small assets that differ in name,
 * type, length and file size. Each sort key therefore has one expected order, and the sequence
 * tests can work out the offsets by hand.
 */
import { expect, test } from 'vitest';
import { asset, seconds } from '../../../../testing/editor.ts';
import { buildElementFromAsset } from '../../../model/elements/builders.ts';
import type { MediaAsset, MediaType } from '../../../model/project/types.ts';
import { formatDuration, groupByType, idsToAdd, sequenceSelected, sortAssets } from './media-list.ts';

/**
 * The name is also the id, and the file holds as many one-byte letters as size says, so file.size
 * is real.
 */
const make = (name: string, type: MediaType, duration?: number, size = 0) =>
  asset({ id: name, name, type, duration, file: new File(['x'.repeat(size)], name) });

const film = make('c.mp4', 'video', 10, 3);
/**
 * The capital B would come before "a" if case counted. Without a duration the picture sorts as 0,
 * hence last when the longest come first.
 */
const picture = make('B.png', 'image', undefined, 9);
const sound = make('a.mp3', 'audio', 4, 1);
const listed = [film, picture, sound];

test.each([
  ['name', 'asc', ['a.mp3', 'B.png', 'c.mp4']],
  ['type', 'asc', ['a.mp3', 'B.png', 'c.mp4']],
  ['duration', 'desc', ['c.mp4', 'a.mp3', 'B.png']],
  ['size', 'asc', ['a.mp3', 'c.mp4', 'B.png']],
] as const)('by %s, %s', (key, order, expected) => {
  expect(sortAssets(listed, { key, order }).map(({ name }) => name)).toEqual(expected);
});

test('names in Hangul are in order, however a system writes them', () => {
  // Taken apart, "바다" starts with a code point far below those of whole syllables and would come
  // before "가을" if compared as it is.
  const photos = ['하늘', '바다'.normalize('NFD'), '가을'].map((name) => make(name, 'image'));
  const sorted = sortAssets(photos, { key: 'name', order: 'asc' });
  // Sorting returns the names unchanged, so they are put together here before the comparison.
  expect(sorted.map(({ name }) => name.normalize())).toEqual(['가을', '바다', '하늘']);
});

test('equal assets keep their order both ways', () => {
  // Both lack a duration and so compare as equal; sorting upwards and then reversing would swap
  // them.
  const twins = [make('1', 'image'), make('2', 'image')];
  expect(sortAssets(twins, { key: 'duration', order: 'desc' })).toEqual(twins);
});

test('sections stand in a fixed order, and only for what is there', () => {
  // The sound is passed first, yet video leads, and no empty section for pictures appears.
  expect(groupByType([sound, film]).map(({ type }) => type)).toEqual(['video', 'audio']);
});

test('several assets follow one another without gap or overlap', () => {
  const sequence = sequenceSelected({
    orderedAssets: listed,
    selectedIds: ['a.mp3', 'c.mp4', 'B.png', 'gone'],
  });
  // The order is that of the list, not of the selection, and the unknown id is skipped. The film
  // takes 10 seconds and the picture, having no length, gets 5, so the sound starts at 15.
  expect(sequence.map(({ offset }) => offset)).toEqual([0, seconds(10), seconds(15)]);

  // With fifty clips of an awkward length, even a tiny rounding difference per clip would add up.
  const odd = Array.from({ length: 50 }, (_, index) => make(String(index), 'video', 1.0000049));
  // The length a real clip gets is the measure: the third clip must begin at exactly twice that
  // length.
  const { duration } = buildElementFromAsset({ asset: odd[0] as MediaAsset, startTime: 0 });
  const clips = sequenceSelected({ orderedAssets: odd, selectedIds: odd.map(({ id }) => id) });
  expect(clips.map(({ offset }) => offset)).toEqual(odd.map((_, index) => index * duration));
});

test('a command on one of several selected assets means all, on another one only that', () => {
  const selectedIds = ['a', 'b'];
  expect(idsToAdd({ clickedId: 'b', selectedIds })).toEqual(['a', 'b']);
  expect(idsToAdd({ clickedId: 'c', selectedIds })).toEqual(['c']);
});

test('lengths in minutes and seconds', () => {
  // 75.4 is cut to 75, which is 1 minute and 15 seconds. Zero and a missing length both give an
  // empty text.
  expect([75.4, 5, 0, undefined].map(formatDuration)).toEqual(['1:15', '0:05', '', '']);
});
