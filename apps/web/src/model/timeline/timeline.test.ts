import { describe, expect, test } from 'vitest';
import { key } from '../../../testing/keyframes.ts';
import type { TextElement } from '../elements/types.ts';
import { buildEmptyTrack } from '../project/tracks.ts';
import {
  getBookmarksActiveAtTime,
  moveBookmarkInArray,
  removeBookmarkFromArray,
  toggleBookmarkInArray,
  updateBookmarkInArray,
} from './bookmarks.ts';
import { getMouseTimeFromClientX, timelineTimeToPixels, timelineTimeToSnappedPixels } from './geometry.ts';
import { formatRulerLabel, getRulerConfig, shouldShowLabel } from './ruler.ts';
import {
  getAnimationKeyframeSnapPointsForTimeline,
  getElementEdgeSnapPoints,
  getTimelineSnapThresholdInTicks,
  resolveTimelineSnap,
} from './snapping.ts';
import { getTimelinePaddingPx, getTimelineZoomMin, sliderToZoom, zoomToSlider } from './zoom.ts';

const SECOND = 120_000;
const fps = (numerator: number, denominator = 1) => ({ numerator, denominator });

describe('geometry', () => {
  test('time and pixels', () => {
    expect(timelineTimeToPixels({ time: SECOND, zoomLevel: 0.02 })).toBe(1);
    const line = { time: 24_720, zoomLevel: 1 }; // 10.3 pixels
    expect(
      [2, 0].map((devicePixelRatio) => timelineTimeToSnappedPixels({ ...line, devicePixelRatio })),
    ).toEqual([10.5, 10]);
    const pointer = { containerRect: { left: 100 }, zoomLevel: 1, scrollLeft: 50 };
    expect(getMouseTimeFromClientX({ ...pointer, clientX: 100 })).toBe(SECOND);
    expect(getMouseTimeFromClientX({ ...pointer, clientX: 0 })).toBe(0);
  });

  test('the farthest zoom, and the room after the last clip', () => {
    expect(getTimelineZoomMin({ duration: SECOND / 5, containerWidth: 1000 })).toBe(2.5);
    expect(getTimelineZoomMin({ duration: 3600 * SECOND })).toBe(0.02);
    const padding = (zoomLevel: number) =>
      getTimelinePaddingPx({ containerWidth: 1000, zoomLevel, minZoom: 1 });
    expect(padding(1)).toBeCloseTo(750);
    expect(padding(100)).toBeCloseTo(150);
  });

  test('the slider undoes itself and ends at the limits', () => {
    for (const sliderPosition of [0, 0.3, 1]) {
      const zoomLevel = sliderToZoom({ sliderPosition, minZoom: 0.5 });
      expect(zoomToSlider({ zoomLevel, minZoom: 0.5 })).toBeCloseTo(sliderPosition);
    }
    expect(zoomToSlider({ zoomLevel: 0.1, minZoom: 0.5 })).toBe(0);
    expect(sliderToZoom({ sliderPosition: 1.5, minZoom: 0.5 })).toBeCloseTo(100);
  });
});

describe('the ruler', () => {
  test.each([
    [30, 1, 3, 0.5],
    [30, 10, 10 / 30, 2 / 30],
    [30, 100, 2 / 30, 1 / 30],
    [30, 0.02, 120, 30],
    [24, 1, 3, 1],
  ])('at %i fps and zoom %f', (rate, zoomLevel, labelIntervalSeconds, tickIntervalSeconds) => {
    expect(getRulerConfig({ zoomLevel, fps: fps(rate) })).toEqual({
      labelIntervalSeconds,
      tickIntervalSeconds,
    });
  });

  test.each([
    [3725, '1:02:05'],
    [65, '01:05'],
    [2.5, '12f'],
    [0.99995, '00:01'],
  ])('%f seconds read %s', (timeInSeconds, label) => {
    expect(formatRulerLabel({ timeInSeconds, fps: fps(24) })).toBe(label);
  });

  test('a label is not lost to rounding', () => {
    expect(shouldShowLabel({ time: 0.3, labelIntervalSeconds: 0.1 })).toBe(true);
    expect(shouldShowLabel({ time: 0.35, labelIntervalSeconds: 0.1 })).toBe(false);
  });
});

describe('snapping', () => {
  const clip = (id: string, startTime: number): TextElement => ({
    id,
    type: 'text',
    name: id,
    startTime,
    duration: 2 * SECOND,
    trimStart: 0,
    trimEnd: 0,
    params: {},
    animations: {
      opacity: { keys: [key(SECOND, 1)] },
    },
  });
  const tracks = {
    overlay: [
      { ...buildEmptyTrack({ id: 't', type: 'text' }), elements: [clip('a', 0), clip('b', 4 * SECOND)] },
    ],
    main: buildEmptyTrack({ id: 'main', type: 'video' }),
    audio: [],
  };

  test('clips that are left out have neither edges nor keyframes', () => {
    const source = { tracks, excludeElementIds: new Set(['a']) };
    const ref = { elementId: 'b', trackId: 't' };
    expect(getElementEdgeSnapPoints(source)).toEqual([
      { time: 4 * SECOND, type: 'element-start', ...ref },
      { time: 6 * SECOND, type: 'element-end', ...ref },
    ]);
    expect(getAnimationKeyframeSnapPointsForTimeline(source)).toEqual([
      { time: 5 * SECOND, type: 'keyframe', ...ref },
    ]);
  });

  test('the nearest point within reach wins, the first of equals', () => {
    const snapPoints = [9, 11, 10.4].map((time) => ({ time: time * 1000, type: 'bookmark' as const }));
    const snap = (targetTime: number, maxSnapDistance: number) =>
      resolveTimelineSnap({ targetTime, snapPoints, maxSnapDistance }).snappedTime;
    expect(snap(10_000, 1000)).toBe(10_400);
    expect(snap(10_000, 300)).toBe(10_000);
    expect(snap(8000, 1000)).toBe(9000);
    expect(getTimelineSnapThresholdInTicks({ zoomLevel: 1 })).toBe(24_000);
  });
});

describe('markers', () => {
  const marks = (...times: number[]) => times.map((time) => ({ time }));
  const rate = { fps: fps(30) };

  test('toggling keeps the order and takes a marker away with its note', () => {
    const added = toggleBookmarkInArray({ bookmarks: marks(4000, 12_000), frameTime: 8000, ...rate });
    expect(added).toEqual(marks(4000, 8000, 12_000));
    const bookmarks = [{ time: 8000, note: 'here' }];
    expect(toggleBookmarkInArray({ bookmarks, frameTime: 8000, ...rate })).toEqual([]);
  });

  test('a marker from another frame rate is still found', () => {
    const bookmarks = marks(4004); // frame 1 at 29.97
    expect(removeBookmarkFromArray({ bookmarks, frameTime: 4000, ...rate })).toEqual([]);
  });

  test('of two markers on a frame only the first changes', () => {
    const moved = moveBookmarkInArray({
      bookmarks: marks(4000, 12_000),
      fromTime: 4000,
      toTime: 12_000,
      ...rate,
    });
    expect(moved).toEqual(marks(12_000, 12_000));
    const noted = updateBookmarkInArray({
      bookmarks: moved,
      frameTime: 12_000,
      updates: { note: 'a' },
      ...rate,
    });
    expect(noted).toEqual([{ time: 12_000, note: 'a' }, { time: 12_000 }]);
    expect(updateBookmarkInArray({ bookmarks: moved, frameTime: 0, updates: {}, ...rate })).toBe(moved);
  });

  test('a span is active to its very end, a point only on its frame', () => {
    const bookmarks = [{ time: 4000, duration: 8000 }, { time: 4000 }];
    const active = (time: number) => getBookmarksActiveAtTime({ bookmarks, time }).length;
    expect([3999, 4000, 4001, 12_000, 12_001].map(active)).toEqual([0, 2, 1, 1, 0]);
  });
});
