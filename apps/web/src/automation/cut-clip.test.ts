import { expect, test } from 'vitest';
import { clip, editorWith, seconds, spansOf } from '../../testing/editor.ts';
import { key } from '../../testing/keyframes.ts';
import { getChannelValueAtTime } from '../model/animation/channels.ts';
import type { LeafChannel } from '../model/animation/types.ts';
import type { TrackElement } from '../model/elements/types.ts';
import { buildEmptyTrack } from '../model/project/tracks.ts';
import { buildKeptPieces, RemoveSilenceCommand } from './cut-clip.ts';

const keptRanges = [
  { start: 1, end: 2 },
  { start: 4, end: 5 },
  { start: 5, end: 7 },
];

test.for([
  {
    reversed: false,
    trims: [
      [3, 16],
      [9, 10],
      [11, 6],
    ],
  },
  {
    reversed: true,
    trims: [
      [17, 2],
      [11, 8],
      [7, 10],
    ],
  },
])('pieces play what their ranges played; reversed: $reversed', ({ reversed, trims }) => {
  const more = { reversed, trimStart: seconds(1), retime: { rate: 2, maintainPitch: false } };
  const transitionOut = { type: 'fade', duration: 1 };
  const pieces = buildKeptPieces({
    element: clip('a', { from: 0, to: 10 }, { ...more, transitionOut }),
    keptRanges,
  });
  expect(pieces.map(({ trimStart, trimEnd }) => [trimStart, trimEnd])).toEqual(
    trims.map((pair) => pair.map(seconds)),
  );
  expect(pieces.map(({ id }) => id === 'a')).toEqual([true, false, false]);
  expect(pieces.map((piece) => 'transitionOut' in piece)).toEqual([false, false, true]);
});

test('each piece goes on with the keyframes where its range lay', () => {
  const animations = { opacity: { keys: [key(0, 0), key(seconds(10), 10)] } };
  const pieces = buildKeptPieces({ element: clip('a', { from: 3, to: 13 }, { animations }), keptRanges });
  const valueAt = (piece: TrackElement, time: number) =>
    getChannelValueAtTime({ channel: piece.animations?.opacity as LeafChannel, time, fallbackValue: -1 });
  expect(pieces.map((piece) => [valueAt(piece, 0), valueAt(piece, piece.duration)])).toEqual(
    keptRanges.map(({ start, end }) => [expect.closeTo(start), expect.closeTo(end)]),
  );
});

test('fades stay at both ends of what is left', () => {
  const fades = [key(0, 0, { id: 'tavo-anim-in-1-fade' }), key(seconds(1), 1, { id: 'tavo-anim-in-2-fade' })];
  const ends = [
    key(seconds(9), 1, { id: 'tavo-anim-out-1-fade' }),
    key(seconds(10), 0, { id: 'tavo-anim-out-2-fade' }),
  ];
  const animations = { opacity: { keys: [...fades, ...ends] } };
  const element = clip('a', { from: 3, to: 13 }, { animations });
  const pieces = buildKeptPieces({ element, keptRanges });
  const valueAt = (piece: TrackElement | undefined, time: number) =>
    getChannelValueAtTime({ channel: piece?.animations?.opacity as LeafChannel, time, fallbackValue: 1 });
  expect([0, 0.5, 1].map((time) => valueAt(pieces[0], seconds(time)))).toEqual([0, 0.5, 1]);
  expect([0, 1, 1.5, 2].map((time) => valueAt(pieces[2], seconds(time)))).toEqual([1, 1, 0.5, 0]);
  const [short] = buildKeptPieces({ element, keptRanges: [{ start: 4, end: 5 }] });
  expect([0, 0.5, 1].map((time) => valueAt(short, seconds(time)))).toEqual([0, 1, 0]);
});

test('pieces of ranges that touch fill the clip to the tick, at any speed', () => {
  const element = clip('a', { from: 0, to: 10 }, { retime: { rate: 1.37, maintainPitch: false } });
  const ranges = Array.from({ length: 70 }, (_, index) => ({ start: index / 7, end: (index + 1) / 7 }));
  const pieces = buildKeptPieces({ element, keptRanges: ranges });
  expect(pieces.reduce((sum, { duration }) => sum + duration, 0)).toBe(seconds(10));
  expect(pieces.flatMap(({ startTime, trimStart }) => [startTime, trimStart]).every(Number.isInteger)).toBe(
    true,
  );
});

test.for([false, true])('later clips follow once, by the time removed; ripple editing: %s', async (isOn) => {
  const { editor } = await editorWith(clip('a', { from: 0, to: 10 }), clip('b', { from: 20, to: 21 }));
  editor.command.isRippleEnabled = isOn;
  const { tracks } = editor.scenes.getActiveScene();
  editor.command.execute({
    command: new RemoveSilenceCommand({ trackId: tracks.main.id, elementId: 'a', keptRanges }),
  });
  expect(spansOf(editor)).toEqual([
    [0, 1],
    [1, 2],
    [2, 4],
    [14, 15],
  ]);
  editor.command.undo();
  expect(editor.scenes.getActiveScene().tracks).toBe(tracks);
});

const sound = (mediaId: string, span: { from: number; to: number }) => {
  const { hidden: _, ...rest } = clip(mediaId, span);
  return { ...rest, mediaId, type: 'audio', sourceType: 'upload' } as const;
};
const soundTrack = (...elements: ReturnType<typeof sound>[]) => ({
  ...buildEmptyTrack({ id: crypto.randomUUID(), type: 'audio' }),
  elements,
});
const captionTrack = (...spans: [from: number, to: number][]) => ({
  ...buildEmptyTrack({ id: 'captions', type: 'text' }),
  elements: spans.map(([from, to]) => {
    const { mediaId: _, ...text } = clip(`${from}`, { from, to });
    return { ...text, type: 'text', name: `Caption ${from}` } as const;
  }),
});

test('what goes with a film loses the same moments; music stays', async () => {
  const silent = { isSourceAudioEnabled: false };
  const next = { from: 10, to: 12 };
  const { editor } = await editorWith(clip('a', { from: 0, to: 10 }, silent), clip('b', next, silent));
  const { tracks } = editor.scenes.getActiveScene();
  const captions = captionTrack([1.5, 4.5], [5, 6], [8, 9], [12, 13]);
  const music = soundTrack(sound('song', { from: 0, to: 12 }));
  const audio = [
    soundTrack(sound('film', { from: 0, to: 10 })),
    soundTrack(sound('song', { from: 0, to: 10 }), sound('film', next)),
    music,
  ];
  const scene = { ...tracks, overlay: [captions], audio };
  editor.timeline.updateTracks(scene);
  const kept = [
    { start: 1, end: 2 },
    { start: 4, end: 7 },
  ];
  const ref = { trackId: tracks.main.id, elementId: 'a' };
  editor.command.execute({ command: new RemoveSilenceCommand({ ...ref, keptRanges: kept }) });
  const after = editor.scenes.getActiveScene().tracks;
  const shown = ({ elements }: { readonly elements: readonly TrackElement[] }) =>
    elements.map(({ startTime, duration, trimStart }) =>
      [startTime, startTime + duration, trimStart].map((time) => time / seconds(1)),
    );
  const pieces = [
    [0, 1, 1],
    [1, 4, 4],
  ];
  expect(shown(after.main)).toEqual([...pieces, [4, 6, 0]]);
  expect(after.overlay.map(shown)).toEqual([
    [
      [0.5, 1.5, 0],
      [2, 3, 0],
      [6, 7, 0],
    ],
  ]);
  expect(after.audio.slice(0, 2).map(shown)).toEqual([
    pieces,
    [
      [0, 4, 0],
      [4, 6, 0],
    ],
  ]);
  expect(after.audio[2]).toBe(music);
  editor.command.undo();
  expect(editor.scenes.getActiveScene().tracks).toBe(scene);
});

test('captions go with a voice that is heard under all of them, and stay for one in between or an insert', async () => {
  const { editor } = await editorWith(clip('a', { from: 0, to: 30 }));
  const { tracks } = editor.scenes.getActiveScene();
  const captions = captionTrack([1, 2], [12, 13], [19, 20], [25, 26]);
  const startsAfterCutting = (to: number, type: 'audio' | 'video') => {
    const span = { from: 10, to };
    const voices = soundTrack(...(type === 'audio' ? [sound('talk', span)] : []));
    const inserts = {
      ...buildEmptyTrack({ id: 'inserts', type: 'video' }),
      elements: type === 'video' ? [clip('talk', span)] : [],
    };
    editor.timeline.updateTracks({ ...tracks, overlay: [captions, inserts], audio: [voices] });
    const keptRanges = [
      { start: 0, end: 5 },
      { start: 8, end: to - 10 },
    ];
    const ref = { trackId: type === 'audio' ? voices.id : inserts.id, elementId: 'talk' };
    editor.command.execute({ command: new RemoveSilenceCommand({ ...ref, keptRanges }) });
    const [after] = editor.scenes.getActiveScene().tracks.overlay;
    return after?.elements.map(({ startTime }) => startTime / seconds(1));
  };
  expect(startsAfterCutting(30, 'audio')).toEqual([1, 12, 16, 22]);
  expect(startsAfterCutting(20, 'audio')).toEqual([1, 12, 19, 25]);
  expect(startsAfterCutting(30, 'video')).toEqual([1, 12, 19, 25]);
});

test.for([-0.2, 0.2])('sounds moved by %f s to fit the lips keep to their films', async (later) => {
  const silent = { isSourceAudioEnabled: false };
  const [first, second] = [
    { from: 2, to: 10 },
    { from: 10, to: 20 },
  ];
  const { editor } = await editorWith(clip('a', first, silent), clip('b', second, silent));
  const { tracks } = editor.scenes.getActiveScene();
  const sounds = [first, second].map(({ from, to }, index) => ({
    ...sound('film', { from: from + later, to: to + later }),
    id: `${index}`,
  }));
  editor.timeline.updateTracks({ ...tracks, audio: [soundTrack(...sounds)] });
  const ref = { trackId: tracks.main.id, elementId: 'a' };
  const kept = [{ start: 0, end: 7 }];
  editor.command.execute({ command: new RemoveSilenceCommand({ ...ref, keptRanges: kept }) });
  const { main, audio } = editor.scenes.getActiveScene().tracks;
  /** The time at which the file would have begun. */
  const beginOf = (element?: TrackElement) => element && (element.startTime - element.trimStart) / seconds(1);
  expect(beginOf(main.elements[1])).toBe(9);
  expect(beginOf(audio[0]?.elements.at(-1))).toBeCloseTo(9 + later);
});
