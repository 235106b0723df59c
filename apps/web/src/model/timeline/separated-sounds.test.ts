import { expect, test } from 'vitest';
import { film, read, row, scene, sound, soundRow } from '../../../testing/timeline.ts';
import type { TrackElement } from '../elements/types.ts';
import { mapSceneElements } from '../project/scene-tracks.ts';
import type { SceneTracks } from '../project/types.ts';
import { TICKS_PER_SECOND as SECOND } from '../time/media-time.ts';
import { takeSoundsAlong } from './separated-sounds.ts';

/** Of one recording: its id, where it starts, how long it is, and where in the recording it begins. */
type Take = readonly [id: string, start: number, length: number, from: number];

const fields = (from: number) =>
  ({ mediaId: 'recording', sourceType: 'upload', trimStart: from * SECOND }) as const;
const filmOf = ([id, start, length, from]: Take) => film(id, start, start + length, fields(from));
const soundOf = ([id, start, length, from]: Take) => ({
  ...sound(id, start, start + length),
  ...fields(from),
});

const dragOf = (before: SceneTracks, dragged: string, starts: Record<string, number>): SceneTracks => {
  const startOf = ({ id, startTime }: TrackElement) => (starts[id] ?? startTime / SECOND) * SECOND;
  const after = mapSceneElements({
    tracks: before,
    update: (one) => ({ ...one, startTime: startOf(one) }),
  });
  return takeSoundsAlong({ before, after, dragged: new Set([dragged]), isInserted: true });
};

test('a drag that moves other films takes their sounds along', () => {
  const films: Take[] = [
    ['A', 0, 4, 0],
    ['B', 4, 4, 10],
    ['C', 8, 4, 20],
  ];
  const sounds: Take[] = [
    ['a', 0, 4, 0],
    ['b', 4, 4, 10],
    ['c', 8.25, 4, 20], // fitted to the lips
  ];
  const hear = (voiceStart: number, starts: Record<string, number>, dragged = 'B') => {
    const voice = sound('voice', voiceStart, voiceStart + 1);
    const before = scene(row('main', ...films.map(filmOf)), {
      audio: [soundRow('s', ...sounds.map(soundOf), voice)],
    });
    return read(dragOf(before, dragged, starts)).filter((clip) => clip.startsWith('s:'));
  };
  expect(hear(13, { B: 0, A: 4, C: 8 })).toEqual(['s:b 0–4', 's:a 4–8', 's:c 8.25–12.25', 's:voice 13–14']);
  const asBefore = (voice: string) => ['s:a 0–4', 's:b 4–8', 's:c 8.25–12.25', `s:voice ${voice}`];
  expect(hear(30, { A: 0, B: 12, C: 8 })).toEqual(asBefore('30–31')); // alone
  expect(hear(13, { B: 0, A: 4, C: 12 })).toEqual(asBefore('13–14')); // no room
});

test('a sound that runs on under several parts of its film goes with the first', () => {
  const parts: Take[] = [
    ['A', 0, 10, 0],
    ['B', 10, 20, 10],
    ['C', 30, 5, 60],
  ];
  const before = scene(row('main', ...parts.map(filmOf)), {
    audio: [soundRow('s', soundOf(['whole', 0, 30, 0]))],
  });
  expect(read(dragOf(before, 'C', { A: 0, C: 10, B: 15 }))).toContain('s:whole 0–30');
  expect(read(dragOf(before, 'C', { C: 0, A: 5, B: 15 }))).toContain('s:whole 5–35');
});

test('a copy of a film that lies over it does not hold its sound back', () => {
  const films: Take[] = [
    ['A', 0, 4, 0],
    ['B', 4, 6, 10],
  ];
  const before = scene(row('main', ...films.map(filmOf)), {
    overlay: [row('copies', filmOf(['larger', 5, 3, 11]))],
    audio: [soundRow('s', soundOf(['a', 0, 4, 0]), soundOf(['b', 4, 6, 10]))],
  });
  expect(read(dragOf(before, 'B', { B: 0, A: 6 }))).toEqual([
    'copies:larger 5–8',
    'main:B 0–6',
    'main:A 6–10',
    's:b 0–6',
    's:a 6–10',
  ]);
});

test('later sounds stay with their films, though one that reaches into the next film has no room to follow', () => {
  const films: Take[] = [
    ['A', 0, 4, 0],
    ['B', 4, 4, 10],
    ['C', 8, 4, 20],
    ['D', 12, 4, 30],
  ];
  const sounds: Take[] = [
    ['a', 0, 5, 0],
    ['c', 8, 4, 20],
    ['d', 12, 4, 30],
  ];
  const before = scene(row('main', ...films.map(filmOf)), { audio: [soundRow('s', ...sounds.map(soundOf))] });
  // Ripple editing has taken C and D back already.
  const after = dragOf(before, 'B', { B: 0, A: 4, a: 4, c: 12, d: 16 });
  expect(read(after).slice(4)).toEqual(['s:a 0–5', 's:c 8–12', 's:d 12–16']);
});
