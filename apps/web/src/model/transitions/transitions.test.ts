import { describe, expect, it } from 'vitest';
import type { VideoElement } from '../elements/types.ts';
import type { SceneTracks } from '../project/types.ts';
import { applyAudioTransitions, buildAudioTransitionWindows } from './audio.ts';
import { getTransitionDefinition, listTransitionDefinitions } from './definitions.ts';
import { evalOpacityRamp, evalTransitionGeometry, NEUTRAL_TRANSITION_GEOMETRY } from './evaluate.ts';
import type { TransitionWindow } from './types.ts';
import { extendedNodeWindow, listTransitionBoundaries, resolveTrackTransitions } from './windows.ts';

const SECOND = 120000;

const clip = (id: string, from: number, to: number, more: Partial<VideoElement> = {}): VideoElement => ({
  type: 'video',
  id,
  name: id,
  mediaId: 'media',
  hidden: false,
  params: {},
  startTime: from * SECOND,
  duration: Math.round((to - from) * SECOND),
  trimStart: 2 * SECOND,
  trimEnd: 2 * SECOND,
  ...more,
});
const into = (type: string, seconds = 1) => ({ transitionOut: { type, duration: seconds * SECOND } });
const untrimmed = { trimStart: 0, trimEnd: 0 };

/** Where a clip is drawn or heard on the timeline, in seconds. */
const spanOf = (element: VideoElement, windows: ReadonlyMap<string, TransitionWindow>) => {
  const { timeOffset, duration } = extendedNodeWindow({ element, window: windows.get(element.id) });
  return [timeOffset / SECOND, (timeOffset + duration) / SECOND];
};

describe('two clips that touch', () => {
  const a = clip('a', 0, 4, into('dissolve'));
  const b = clip('b', 4, 8);

  it('overlap around the cut, half mixed at the cut itself', () => {
    const picture = resolveTrackTransitions({ elements: [b, a] });
    expect(spanOf(a, picture)).toEqual([0, 4.5]);
    expect(spanOf(b, picture)).toEqual([3.5, 8]);
    const factorAtCut = (element: VideoElement, windows: ReadonlyMap<string, TransitionWindow>) => {
      const { ramp, timeOffset } = extendedNodeWindow({ element, window: windows.get(element.id) });
      return evalOpacityRamp({ ramp, localTime: 4 * SECOND - timeOffset });
    };
    expect(factorAtCut(a, picture)).toBe(1);
    expect(factorAtCut(b, picture)).toBe(0.5);
    const sound = resolveTrackTransitions({ elements: [a, b], channel: 'audio' });
    expect(factorAtCut(a, sound)).toBeCloseTo(Math.SQRT1_2);
    expect(factorAtCut(b, sound)).toBeCloseTo(Math.SQRT1_2);
  });

  it.each([
    ['a gap of one tick', a, { ...b, startTime: b.startTime + 1 }],
    ['an unknown type', clip('a', 0, 4, into('unknown')), b],
    ['less than half a tick', { ...a, transitionOut: { type: 'dissolve', duration: 1 } }, b],
  ])('stay cut hard with %s', (_name, first, second) => {
    expect(resolveTrackTransitions({ elements: [first, second] }).size).toBe(0);
  });

  it('never overlap by more than the shorter clip', () => {
    const short = clip('b', 4, 4.6);
    expect(spanOf(a, resolveTrackTransitions({ elements: [a, short] }))).toEqual([0, 4.3]);
    expect(listTransitionBoundaries({ elements: [a, short] })).toMatchObject([
      {
        time: 4 * SECOND,
        maxDuration: 0.6 * SECOND,
        maxWithoutRepeat: 0.6 * SECOND,
        current: a.transitionOut,
      },
    ]);
  });

  it('take the source that the picture needs, also when a clip runs backwards', () => {
    const trimsOf = (element: VideoElement) => {
      const windows = resolveTrackTransitions({ elements: [a, element] });
      const { trimStart, trimEnd } = extendedNodeWindow({ element, window: windows.get(element.id) });
      return [trimStart / SECOND, trimEnd / SECOND];
    };
    expect(trimsOf(b)).toEqual([1.5, 2]);
    expect(trimsOf({ ...b, reversed: true })).toEqual([2, 1.5]);
    expect(trimsOf({ ...b, retime: { rate: 2, maintainPitch: false } })).toEqual([1, 2]);
    expect(trimsOf({ ...b, ...untrimmed })).toEqual([-0.5, 0]);
  });
});

describe('sound in a transition', () => {
  const tracksWith = (...elements: VideoElement[]): SceneTracks => ({
    overlay: [],
    main: { id: 'main', name: '', type: 'video', hidden: false, muted: false, elements },
    audio: [],
  });

  it.each([
    ['both sides', {}, {}, [0, 4.5], [3.5, 8]],
    ['mostly the incoming side', { trimEnd: 0.2 * SECOND }, {}, [0, 4.2], [3.2, 8]],
    ['the outgoing side alone', {}, { trimStart: 0 }, [0, 5], [4, 8]],
    ['the head of a reversed clip', { reversed: true, trimEnd: 0 }, {}, [0, 4.5], [3.5, 8]],
    ['no side', untrimmed, untrimmed, [0, 4], [4, 8]],
  ])('uses the spare media of %s', (_name, first, second, firstSpan, secondSpan) => {
    const a = clip('a', 0, 4, { ...into('dissolve'), ...first });
    const b = clip('b', 4, 8, second);
    const windows = buildAudioTransitionWindows({ tracks: tracksWith(a, b) });
    expect(spanOf(a, windows)).toEqual(firstSpan);
    expect(spanOf(b, windows)).toEqual(secondSpan);
  });

  it('widens the clips that take part and leaves the others alone', () => {
    const a = clip('a', 0, 4, into('dissolve'));
    const c = clip('c', 9, 12);
    const record = (element: VideoElement) => ({
      timelineElement: element,
      startTime: element.startTime / SECOND,
      duration: element.duration / SECOND,
      trimStart: 2,
      trimEnd: 2,
      volume: 1,
    });
    const clips = [record(a), record(c)];
    expect(applyAudioTransitions({ clips, windows: new Map() })).toBe(clips);
    const windows = buildAudioTransitionWindows({ tracks: tracksWith(a, clip('b', 4, 8), c) });
    const widened = applyAudioTransitions({ clips, windows });
    expect(widened[0]).toMatchObject({ startTime: 0, duration: 4.5, trimStart: 2, trimEnd: 1.5, volume: 1 });
    expect(widened[0]?.gainRamp?.segments).toHaveLength(1);
    expect(widened[1]).toBe(clips[1]);
  });
});

describe('what a transition does to the picture', () => {
  const at = (type: string, progress: number, role: 'incoming' | 'outgoing') => {
    const definition = getTransitionDefinition({ type });
    if (!definition) throw new Error(type);
    const segments = [{ start: 0, end: 100, role, definition }];
    return evalTransitionGeometry({ geometry: { segments }, localTime: progress * 100 });
  };

  it('lists fifteen, the dissolve first', () => {
    const types = listTransitionDefinitions().map(({ type }) => type);
    expect([types.length, types[0], types.at(-1)]).toEqual([15, 'dissolve', 'wipe-bottom-top']);
  });

  it.each([
    ['slide-left', 0, 'incoming', { offsetX: 1, offsetY: 0 }],
    ['slide-right', 0.5, 'outgoing', { offsetX: 0.5 }],
    ['slide-right', 0.5, 'incoming', { offsetX: -0.5 }],
    ['slide-up', 0, 'incoming', { offsetX: 0, offsetY: 1 }],
    ['zoom', 0, 'incoming', { scale: 0.7 }],
    ['blur-dissolve', 0.25, 'outgoing', { blur: 0.25 }],
    ['blur-dissolve', 0.25, 'incoming', { blur: 0.75 }],
    ['dip-to-white', 0.25, 'outgoing', { dip: { color: '#ffffff', amount: 0.5 } }],
    ['dip-to-white', 0.75, 'incoming', { dip: { color: '#ffffff', amount: 0.5 } }],
    ['additive-dissolve', 0.5, 'incoming', { blendMode: 'plus-lighter' }],
    [
      'wipe-left-right',
      0.25,
      'incoming',
      { wipe: { centerX: -0.25, centerY: 0, rotation: 0, inverted: true } },
    ],
    ['wipe-bottom-top', 0, 'incoming', { wipe: { centerX: 0, centerY: 0.5, rotation: 90, inverted: false } }],
    ['wipe-bottom-top', 0, 'outgoing', { wipe: undefined }],
  ] as const)('%s at %d, %s', (type, progress, role, expected) => {
    expect(at(type, progress, role)).toMatchObject(expected);
  });

  it('is neutral outside the transition, and the very neutral record without any', () => {
    expect(evalTransitionGeometry({ localTime: 0 })).toBe(NEUTRAL_TRANSITION_GEOMETRY);
    expect(at('zoom', 1, 'incoming')).toEqual(NEUTRAL_TRANSITION_GEOMETRY);
  });
});
