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

const films = [filmOf(['A', 0, 4, 0]), filmOf(['B', 4, 4, 10]), filmOf(['C', 8, 4, 20])];
const [a, b, c] = [soundOf(['a', 0, 4, 0]), soundOf(['b', 4, 4, 10]), soundOf(['c', 8, 4, 20])];

/** The sounds after a drag that has put clips at these starts, with those that made way for it or closed a gap. */
function hear(before: SceneTracks, dragged: readonly string[], starts: Record<string, number>) {
  const startOf = ({ id, startTime }: TrackElement) => (starts[id] ?? startTime / SECOND) * SECOND;
  const after = mapSceneElements({
    tracks: before,
    update: (one) => ({ ...one, startTime: startOf(one) }),
  });
  const settled = takeSoundsAlong({ before, after, dragged: new Set(dragged), isInserted: true });
  return read(settled).flatMap((clip) => (clip.startsWith('s:') ? clip.slice(2) : []));
}

test('a drag that moves other films takes their sounds along', () => {
  const fitted = soundOf(['c', 8.25, 4, 20]); // to the lips
  const withVoice = (start: number) =>
    scene(row('main', ...films), {
      audio: [soundRow('s', a, b, fitted, sound('voice', start, start + 1))],
    });
  const asBefore = ['a 0–4', 'b 4–8', 'c 8.25–12.25'];
  expect(hear(withVoice(13), ['B'], { B: 0, A: 4 })).toEqual([
    'b 0–4',
    'a 4–8',
    'c 8.25–12.25',
    'voice 13–14',
  ]);
  expect(hear(withVoice(30), ['B'], { B: 12 })).toEqual([...asBefore, 'voice 30–31']); // alone
  expect(hear(withVoice(13), ['B'], { B: 0, A: 4, C: 12 })).toEqual([...asBefore, 'voice 13–14']); // no room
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
  expect(hear(before, ['C'], { A: 0, C: 10, B: 15 })).toEqual(['whole 0–30']);
  expect(hear(before, ['C'], { C: 0, A: 5, B: 15 })).toEqual(['whole 5–35']);
});

test('a voice stays where it is when the sound before it is dragged away with its film', () => {
  const before = scene(row('main', ...films), { audio: [soundRow('s', c, sound('voice', 13, 14))] });
  // Ripple editing has closed the gap on their track.
  expect(hear(before, ['C', 'c'], { C: 0, A: 4, B: 8, c: 0, voice: 5 })).toEqual(['c 0–4', 'voice 13–14']);
});

test('a copy of a film that lies over it does not hold its sound back', () => {
  const before = scene(row('main', ...films), {
    overlay: [row('copies', filmOf(['larger', 4, 3, 10]))],
    audio: [soundRow('s', a, b, c)],
  });
  expect(hear(before, ['B'], { B: 0, A: 4 })).toEqual(['b 0–4', 'a 4–8', 'c 8–12']);
});

test('later sounds stay with their films, though one that reaches into the next film has no room to follow', () => {
  const longer = soundOf(['a', 0, 5, 0]);
  const d = soundOf(['d', 12, 4, 30]);
  const before = scene(row('main', ...films, filmOf(['D', 12, 4, 30])), {
    audio: [soundRow('s', longer, c, d)],
  });
  // The sounds had all made way; then ripple editing has taken back C and D.
  const starts = { B: 0, A: 4, a: 4, c: 12, d: 16 };
  expect(hear(before, ['B'], starts)).toEqual(['a 0–5', 'c 8–12', 'd 12–16']);
});
