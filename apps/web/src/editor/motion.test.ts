import { describe, expect, it } from 'vitest';
import { clip, editorWith, seconds, spansOf } from '../../testing/editor.ts';
import { key } from '../../testing/keyframes.ts';
import type { FadeSide } from '../model/animation/audio-fades.ts';
import { appliedPresets } from '../model/animation/preset-keys.ts';
import { getElementKeyframes } from '../model/animation/queries.ts';
import { SPLIT_LAYOUTS, type SplitLayout } from '../model/elements/split-layouts.ts';
import type { VideoElement } from '../model/elements/types.ts';
import { getTextTemplate, type TextTemplate } from '../model/text/templates.ts';
import type { EdgeSide } from '../model/timeline/edge-fades.ts';
import { findFreezeTarget } from '../model/timeline/freeze.ts';
import { findDefaultTransitionTarget, pickDefaultTransitionTarget } from '../model/transitions/targets.ts';
import { applyEffectToClip } from './apply-effect.ts';
import type { Command } from './command.ts';
import { RemoveAnimationPresetCommand } from './commands/animation-presets.ts';
import { ApplyAudioFadeCommand, RemoveAudioFadeCommand } from './commands/audio-fades.ts';
import { ApplySplitLayoutCommand, FreezeFrameCommand, ToggleReverseCommand } from './commands/clip-tools.ts';
import { SetClipTransitionCommand } from './commands/transitions.ts';
import { applyEdgeFade, removeEdgeFade } from './edge-fades.ts';
import { insertTextTemplate } from './text-templates.ts';

const DISSOLVE = { type: 'dissolve', duration: seconds(1) };

async function open(...clips: VideoElement[]) {
  const { editor } = await editorWith(...clips);
  const tracks = () => editor.scenes.getActiveScene().tracks;
  const ref = (elementId: string) => ({ trackId: tracks().main.id, elementId });
  const get = (id: string) => editor.timeline.getElementByRef(ref(id)) as VideoElement;
  const run = (command: Command) => editor.command.execute({ command });
  return {
    editor,
    tracks,
    ref,
    get,
    run,
    /** As [ticks, value]. */
    keys: (id: string, path = 'opacity') =>
      getElementKeyframes(get(id))
        .filter(({ propertyPath }) => propertyPath === path)
        .map(({ time, value }) => [time, value]),
    preset: (id: string, presetId: string, spanSeconds?: number) =>
      applyEffectToClip({ editor, ...ref(id), effectType: `anim:${presetId}`, spanSeconds }),
    fade: (id: string, side: EdgeSide, span?: number) => applyEdgeFade({ editor, ...ref(id), side, span }),
    unfade: (id: string, side: EdgeSide) => removeEdgeFade({ editor, ...ref(id), side }),
    fadeSound: (side: FadeSide, length: number) =>
      run(new ApplyAudioFadeCommand({ ...ref('A'), side, duration: seconds(length) })),
    unfadeSound: (side: FadeSide) => run(new RemoveAudioFadeCommand({ ...ref('A'), side })),
  };
}

describe('presets', () => {
  it.each([
    [
      'zoom-out',
      1,
      'transform.scaleX',
      [
        [240000, 1],
        [360000, 1.4],
      ],
    ],
    [
      'zoom-out',
      1,
      'opacity',
      [
        [240000, 1],
        [360000, 0],
      ],
    ],
    [
      'fade-in',
      undefined,
      'opacity',
      [
        [0, 0],
        [60000, 1],
      ],
    ],
    [
      'slide-in-left',
      9,
      'transform.positionX',
      [
        [0, -960],
        [360000, 0],
      ],
    ],
    [
      'shake',
      1,
      'transform.rotate',
      [
        [0, 0],
        [90000, 3],
        [180000, 0],
        [270000, -3],
        [360000, 0],
      ],
    ],
    ['fade-in', 0, 'opacity', [[0, 1]]],
  ])('%s over %s s keys %s', async (presetId, span, path, expected) => {
    const { preset, keys } = await open(clip('B', { from: 5, to: 8 }));
    preset('B', presetId, span);
    expect(keys('B', path)).toEqual(expected);
  });

  it("start and end at the clip's own values, and go along when those change", async () => {
    const own = { opacity: 0, 'transform.positionX': 600, 'transform.scaleX': 0.2083 };
    const { editor, ref, get, preset, keys } = await open(clip('A', { from: 0, to: 5 }, { params: own }));
    const values = () =>
      Object.keys(own).map((path) => keys('A', path).map(([, value]) => +Number(value).toFixed(5)));
    for (const id of ['zoom-in', 'slide-out-right']) preset('A', id);
    expect(values()).toEqual([
      [0, 0],
      [600, 1560],
      [0.12498, 0.2083],
    ]);
    const moved = { ...get('A').params, 'transform.positionX': -100, opacity: 0.5 };
    editor.timeline.previewElements({ updates: [{ elementId: 'A', updates: { params: moved } }] });
    editor.timeline.commitPreview();
    expect(values()).toEqual([
      [0, 0.5],
      [-100, 860],
      [0.12498, 0.2083],
    ]);
    const [start, end] = getElementKeyframes(get('A')).filter(
      ({ propertyPath }) => propertyPath === 'opacity',
    );
    const patch = { segmentToNext: 'bezier', rightHandle: { dt: 100, dv: 0.25 } } as const;
    const curve = { ...ref('A'), propertyPath: 'opacity', componentKey: 'value', patch };
    editor.timeline.updateKeyframeCurves({ keyframes: [{ ...curve, keyframeId: start?.id ?? '' }] });
    for (const opacity of [0, 1])
      editor.timeline.updateElements({ updates: [{ ...ref('A'), patch: { params: { opacity } } }] });
    expect(get('A').animations?.opacity?.keys).toMatchObject([
      { value: 0, rightHandle: { dt: 100, dv: 0.5 } },
      { id: end?.id, value: 1 },
    ]);
  });

  it('lead a ticker across the whole canvas, wherever its text stands', async () => {
    const params = { 'transform.positionX': 600 };
    const { preset, keys } = await open(clip('A', { from: 0, to: 5 }, { params }));
    preset('A', 'ticker-crawl');
    expect(keys('A', 'transform.positionX').map(([, value]) => value)).toEqual([1728, -1728]);
  });

  it('stay whole beside a loop that is chosen after them, and so does the loop when they go', async () => {
    const { ref, run, preset, keys } = await open(clip('A', { from: 0, to: 4 }));
    const angles = () => keys('A', 'transform.rotate').map(([, value]) => value);
    for (const id of ['spin-in', 'spin-out', 'shake']) preset('A', id);
    expect(angles()).toEqual([-180, 0, 0, 3, 0, -3, 0, 0, 180]);
    for (const kind of ['in', 'out'] as const) run(new RemoveAnimationPresetCommand({ ...ref('A'), kind }));
    expect(angles()).toEqual([0, 3, 0, -3, 0]);
    preset('A', 'spin-in', 4);
    preset('A', 'shake');
    expect(angles()).toEqual([-180, 3, 0, -3, 0]);
  });

  it('replaces the preset of its kind and no other', async () => {
    const { editor, ref, get, preset } = await open(clip('A', { from: 0, to: 5 }));
    for (const id of ['zoom-in', 'zoom-out']) preset('A', id);
    editor.timeline.addClipEffect({ ...ref('A'), effectType: 'anim:slide-in-left' });
    expect(preset('A', 'unknown')).toBe(false);
    expect(Object.fromEntries(appliedPresets({ element: get('A') }))).toEqual({
      in: 'slide-in-left',
      out: 'zoom-out',
    });
    expect(getElementKeyframes(get('A'))[0]?.id).toBe('tavo-anim-out-0-zoom-out');
  });

  it('keeps exits of picture and sound at the end of a clip whose speed changes', async () => {
    const { editor, ref, fade, fadeSound, keys } = await open(clip('A', { from: 0, to: 4 }));
    fade('A', 'tail');
    fadeSound('out', 1);
    for (const [rate, end] of [
      [0.5, 8],
      [2, 2],
    ] as const) {
      editor.timeline.updateElementRetime({ ...ref('A'), retime: { rate, maintainPitch: false } });
      const times = [seconds(end - 1), seconds(end)];
      expect(keys('A').map(([time]) => time)).toEqual(times);
      expect(keys('A', 'volume').map(([time]) => time)).toEqual(times);
    }
  });

  it('shortens fades with a clip that has no room for them, and keeps them whole', async () => {
    const { editor, ref, fade, keys } = await open(clip('A', { from: 0, to: 4 }));
    const setRate = (rate: number) =>
      editor.timeline.updateElementRetime({ ...ref('A'), retime: { rate, maintainPitch: false } });
    fade('A', 'head');
    for (const rate of [5, 1]) {
      setRate(rate);
      expect(keys('A')).toEqual([
        [0, 0],
        [seconds(0.8), 1],
      ]);
    }
    fade('A', 'tail');
    setRate(5);
    expect(keys('A')).toEqual([
      [0, 0],
      [seconds(0.4), 1],
      [seconds(0.8), 0],
    ]);
  });
});

describe('a fade that is removed leaves the clip visible', () => {
  it('on the half of a cut clip', async () => {
    const { editor, ref, get, fade, unfade } = await open(clip('A', { from: 0, to: 5 }));
    fade('A', 'head');
    const [right] = editor.timeline.splitElements({ elements: [ref('A')], splitTime: seconds(3) });
    const id = right?.elementId ?? '';
    fade(id, 'head');
    unfade(id, 'head');
    expect(get(id)).not.toHaveProperty('animations');
  });

  it.each([
    ['before its exit', 'fade-out', 4, 'left', 'opacity', [3, 4]],
    ['within its exit', 'fade-out', 9.5, 'left', 'opacity', [8.5, 9.5]],
    ['after its entrance', 'fade-in', 4, 'right', 'opacity', [0, 1]],
    ['within its entrance', 'fade-in', 0.5, 'right', 'opacity', [0, 1]],
    ['within its loop', 'pulse', 4, 'left', 'transform.scaleX', [0, 2.5, 4]],
    ['while it rolls', 'credits-roll', 4, 'left', 'transform.positionY', [0, 4]],
    ['while it crawls', 'ticker-crawl', 4, 'right', 'transform.positionX', [0, 6]],
  ] as const)(
    'on the side of a cut that is kept, %s',
    async (_, presetId, splitTime, retainSide, path, times) => {
      const { editor, tracks, ref, get, run, keys, preset } = await open(clip('A', { from: 0, to: 10 }));
      preset('A', presetId, 1);
      editor.timeline.splitElements({ elements: [ref('A')], splitTime: seconds(splitTime), retainSide });
      const id = tracks().main.elements[0]?.id ?? '';
      expect(keys(id, path).map(([time]) => time)).toEqual(times.map(seconds));
      for (const kind of ['in', 'out', 'loop'] as const) {
        run(new RemoveAnimationPresetCommand({ ...ref(id), kind }));
      }
      expect(get(id)).not.toHaveProperty('animations');
    },
  );

  it.each([
    ['shows its own value', { volume: -20.3 }],
    ['is heard and seen again only then', { volume: -60, opacity: 0 }],
  ])('on each part of a clip that was cut between them, where the clip %s', async (_, params) => {
    const { editor, tracks, ref, keys, fade, fadeSound } = await open(
      clip('A', { from: 0, to: 10 }, { params }),
    );
    for (const side of ['head', 'tail'] as const) fade('A', side);
    for (const side of ['in', 'out'] as const) fadeSound(side, 1);
    for (const at of [1, 6]) {
      const elements = tracks().main.elements.map(({ id }) => ref(id));
      editor.timeline.splitElements({ elements, splitTime: seconds(at) });
    }
    const parts = tracks().main.elements.map(({ id }) => id);
    const patch = { params: { volume: -20.3, opacity: 1 } };
    editor.timeline.updateElements({ updates: parts.map((id) => ({ ...ref(id), patch })) });
    expect(parts.map((id) => keys(id).map(([, value]) => value))).toEqual([[0, 1], [], [1, 0]]);
    expect(parts.map((id) => keys(id, 'volume').map(([, value]) => Math.round(Number(value))))).toEqual([
      [-60, -20],
      [],
      [-20, -60],
    ]);
  });

  it('on a copy', async () => {
    const { editor, tracks, ref, get, fade } = await open(clip('A', { from: 0, to: 5 }));
    fade('A', 'tail');
    const [copy] = editor.timeline.duplicateElements({ elements: [ref('A')] });
    if (copy) removeEdgeFade({ editor, ...copy, side: 'tail' });
    expect(tracks().overlay[0]?.elements[0]).not.toHaveProperty('animations');
    expect(get('A')).toHaveProperty('animations');
  });

  it('where a transition takes its place on a cut edge', async () => {
    const { editor, ref, get, run, fade } = await open(
      clip('A', { from: 0, to: 10 }),
      clip('B', { from: 20, to: 25 }),
    );
    fade('A', 'tail');
    editor.timeline.splitElements({ elements: [ref('A')], splitTime: seconds(9.7), retainSide: 'left' });
    editor.timeline.updateElements({ updates: [{ ...ref('B'), patch: { startTime: seconds(9.7) } }] });
    run(new SetClipTransitionCommand({ ...ref('A'), transition: DISSOLVE }));
    expect(get('A')).not.toHaveProperty('animations');
  });

  it('where two fades meet', async () => {
    const { fade, unfade, keys } = await open(clip('A', { from: 0, to: 2 }));
    fade('A', 'head');
    fade('A', 'tail');
    unfade('A', 'head');
    expect(keys('A')).toEqual([
      [120001, 1],
      [240000, 0],
    ]);
  });

  it('where it has replaced the last key of the other', async () => {
    const { fade, unfade, keys } = await open(clip('A', { from: 0, to: 1 }));
    fade('A', 'head');
    fade('A', 'tail', seconds(0.5));
    unfade('A', 'tail');
    expect(keys('A')).toEqual([]);
  });
});

it('fades a sound anew from its own volume, and takes both keys away', async () => {
  const { get, keys, fadeSound, unfadeSound } = await open(
    clip('A', { from: 0, to: 4 }, { params: { volume: 6 } }),
  );
  fadeSound('in', 0.5);
  fadeSound('in', 2);
  fadeSound('out', 2);
  expect(keys('A', 'volume')).toEqual([
    [0, -60],
    [240000, 6],
    [240001, 6],
    [480000, -60],
  ]);
  unfadeSound('in');
  expect(keys('A', 'volume')).toEqual([
    [240001, 6],
    [480000, -60],
  ]);
  unfadeSound('out');
  expect([get('A').animations, get('A').params]).toEqual([undefined, { volume: 6 }]);
});

it.each([0.5, 2])('turns a faded sound down and up as a whole, unless it has a key at %d s', async (at) => {
  const { editor, ref, keys, fadeSound } = await open(clip('A', { from: 0, to: 4 }));
  const turn = (volume: number) => {
    editor.timeline.updateElements({ updates: [{ ...ref('A'), patch: { params: { volume } } }] });
    return keys('A', 'volume').map(([, value]) => Math.round(Number(value)));
  };
  fadeSound('in', 1);
  fadeSound('out', 1);
  expect([-60, -20].map(turn)).toEqual([
    [-60, -60, -60, -60],
    [-60, -20, -20, -60],
  ]);
  const own = { ...ref('A'), propertyPath: 'volume', time: seconds(at), value: -5 };
  editor.timeline.upsertKeyframes({ keyframes: [own] });
  expect(turn(0).toSorted((a, b) => a - b)).toEqual([-60, -60, -20, -20, -5]);
});

describe('transitions', () => {
  const three = () =>
    open(clip('A', { from: 0, to: 5 }), clip('B', { from: 5, to: 8 }), clip('C', { from: 9, to: 10 }));

  it('take the place of the exit and the entrance at their cut, and a fade takes theirs', async () => {
    const { editor, ref, get, run, preset, fade } = await three();
    const kinds = () => ['A', 'B'].map((id) => [...appliedPresets({ element: get(id) }).keys()]);
    for (const id of ['A', 'B']) for (const presetId of ['zoom-in', 'zoom-out']) preset(id, presetId);
    run(new SetClipTransitionCommand({ ...ref('A'), transition: DISSOLVE }));
    expect(kinds()).toEqual([['in'], ['out']]);
    fade('B', 'head');
    expect(get('A')).not.toHaveProperty('transitionOut');
    editor.command.undo();
    expect([get('A').transitionOut, kinds()]).toEqual([DISSOLVE, [['in'], ['out']]]);
  });

  it('go to the first cut of the selection, on the other side where the preferred one has none', async () => {
    const { tracks, ref } = await three();
    const pick = (...ids: string[]) =>
      pickDefaultTransitionTarget({ tracks: tracks(), selection: ids.map(ref) });
    expect([pick().kind, pick('C').kind]).toEqual(['no-selection', 'no-boundary']);
    expect(pick('C', 'B')).toMatchObject({
      kind: 'ok',
      target: { side: 'before', boundary: { outgoing: { id: 'A' } } },
    });
    const target = findDefaultTransitionTarget({
      track: tracks().main,
      elementId: 'A',
      preferredSide: 'before',
    });
    expect(target?.side).toBe('after');
  });
});

describe('a freeze', () => {
  it.each([false, true])(
    'makes room for its still in one step, with ripple editing %s',
    async (isRippleEnabled) => {
      const film = clip(
        'A',
        { from: 2, to: 12 },
        {
          transitionOut: DISSOLVE,
          animations: { opacity: { keys: [key(seconds(9), 1), key(seconds(10), 0)] } },
        },
      );
      const { editor, tracks, ref, run, keys } = await open(film, clip('B', { from: 12, to: 13 }));
      const before = tracks();
      editor.command.isRippleEnabled = isRippleEnabled;
      run(new FreezeFrameCommand({ ...ref('A'), playheadTime: seconds(5) }));
      expect(spansOf(editor)).toEqual([
        [2, 5],
        [5, 8],
        [8, 15],
        [15, 16],
      ]);
      const pieces = tracks().main.elements;
      expect(pieces.map(({ name, transitionOut }) => [name, transitionOut])).toEqual([
        ['A', undefined],
        ['A (정지)', undefined],
        ['A', DISSOLVE],
        ['B', undefined],
      ]);
      expect(keys(pieces[2]?.id ?? '')).toEqual([
        [seconds(6), 1],
        [seconds(7), 0],
      ]);
      editor.command.undo();
      expect(tracks()).toBe(before);
    },
  );

  it.each([
    [{}, seconds(4), [1, 4]],
    [{ retime: { rate: 2, maintainPitch: false } }, seconds(7), [1, 7]],
    [{ reversed: true }, seconds(7.998), [8, 1]],
  ])('of %j stands on the frame at the playhead', async (fields, frame, trimStarts) => {
    const { tracks, ref, run } = await open(
      clip('A', { from: 0, to: 10 }, { trimStart: seconds(1), ...fields }),
    );
    run(new FreezeFrameCommand({ ...ref('A'), playheadTime: seconds(3) }));
    const [first, still, rest] = tracks().main.elements;
    expect(still).toMatchObject({ freezeSourceTime: frame, isSourceAudioEnabled: false });
    expect([first?.trimStart, rest?.trimStart]).toEqual(trimStarts.map(seconds));
    const targetAt = (time: number) =>
      findFreezeTarget({ tracks: tracks(), selection: [], playheadTime: seconds(time) });
    expect([0, 1, 4].map(targetAt)).toEqual([null, ref('A'), null]);
  });
});

it('a still looks as the film does at the playhead', async () => {
  const growing = { keys: [key(0, 0.25), key(seconds(4), 0.75)] };
  const blur = { id: 'b', type: 'blur', enabled: true, params: { intensity: 5 } };
  const film = clip(
    'A',
    { from: 1, to: 11 },
    {
      params: { opacity: 0.8, 'transform.scaleY': 0.5 },
      effects: [blur],
      animations: { 'transform.scaleX': growing, 'effects.b.params.intensity': growing, 'crop.top': growing },
    },
  );
  const { tracks, ref, run } = await open(film);
  run(new FreezeFrameCommand({ ...ref('A'), playheadTime: seconds(3) }));
  const still = tracks().main.elements[1] as VideoElement;
  expect(still.params).toEqual({ opacity: 0.8, 'transform.scaleX': 0.5, 'transform.scaleY': 0.5 });
  expect(still.effects).toEqual([{ ...blur, params: { intensity: 0.5 } }]);
  expect(still).not.toHaveProperty('animations');
});

it('reverses a clip, and leaves no trace when it is turned back', async () => {
  const { ref, get, run } = await open(clip('A', { from: 0, to: 1 }));
  run(new ToggleReverseCommand(ref('A')));
  expect(get('A').reversed).toBe(true);
  run(new ToggleReverseCommand(ref('A')));
  expect(get('A')).not.toHaveProperty('reversed');
});

it('lays clips out in the order of their selection, as many as there are cells', async () => {
  const { ref, get, run } = await open(
    ...['A', 'B', 'C'].map((id, from) => clip(id, { from, to: from + 1 })),
  );
  const layout = SPLIT_LAYOUTS.find(({ id }) => id === 'pip') as SplitLayout;
  run(
    new ApplySplitLayoutCommand({
      refs: ['C', 'A', 'B'].map(ref),
      layout,
      canvasWidth: 1920,
      canvasHeight: 1080,
    }),
  );
  expect(['A', 'B', 'C'].map((id) => Object.values(get(id).params))).toEqual([
    [614.4, 345.6, 0.3, 0.3],
    [],
    [0, 0, 1, 1],
  ]);
});

it('adds a moving title in two steps: its text, then its movement', async () => {
  const { editor, tracks } = await open();
  const title = () => tracks().overlay[0]?.elements[0];
  insertTextTemplate({
    editor,
    template: getTextTemplate({ id: 'ticker' }) as TextTemplate,
    startTime: seconds(3),
  });
  expect(title()).toMatchObject({
    startTime: seconds(3),
    duration: seconds(10),
    params: { 'transform.positionY': 475 },
    animations: { 'transform.positionX': { keys: [{ value: 1728 }, { time: seconds(10), value: -1728 }] } },
  });
  editor.command.undo();
  expect(title()).not.toHaveProperty('animations');
  editor.command.undo();
  expect(title()).toBeUndefined();
});
