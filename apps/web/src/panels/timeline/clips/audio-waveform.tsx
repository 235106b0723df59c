import { useEffect, useLayoutEffect, useMemo, useRef, useState } from 'react';
import { buildWaveformGainSamples } from '../../../audio/gain.ts';
import type { WaveformSummary } from '../../../audio/waveform.ts';
import { type WaveformSource, waveformCache } from '../../../audio/waveform-cache.ts';
import { useGestureView } from '../../../lib/gesture-controller.ts';
import type { RetimableElement } from '../../../model/elements/types.ts';
import { mediaTimeToSeconds } from '../../../model/time/media-time.ts';
import { getTimelinePixelsPerSecond } from '../../../model/timeline/geometry.ts';
import { useTimeline } from '../timeline-context.ts';
import { BAR_STEP_PX, type Bar, buildWaveformBars, type WaveformClip } from './waveform-bars.ts';

const WAVEFORM_GAIN_SAMPLE_COUNT = 200;
const OVERLOAD_COLOR = 'rgba(255, 110, 20, 0.9)';

/** Empty until the sound has been read, and where it can't be. */
function useWaveformSummary({
  sourceKey,
  audioBuffer,
  sourceFile,
  audioUrl,
  firstTimestamp,
}: WaveformSource): WaveformSummary | null {
  const [summary, setSummary] = useState<WaveformSummary | null>(null);
  useEffect(() => {
    let isCurrent = true;
    setSummary(null);
    waveformCache.getSourceSummary({ sourceKey, audioBuffer, sourceFile, audioUrl, firstTimestamp }).then(
      (found) => isCurrent && setSummary(found),
      () => {}, // the clip works without it, and the next request tries again
    );
    return () => {
      isCurrent = false;
    };
  }, [sourceKey, audioBuffer, sourceFile, audioUrl, firstTimestamp]);
  return summary;
}

interface AudioWaveformProps {
  element: RetimableElement;
  source: WaveformSource;
  color: string;
  height: number;
}

/** The clip's sound as bars, at the volume at which it plays. Only what is in view is drawn. */
export function AudioWaveform({ element, source, color, height }: AudioWaveformProps) {
  const { stage, zoom, move } = useTimeline();
  const canvas = useRef<HTMLCanvasElement>(null);
  const summary = useWaveformSummary(source);
  const pixelsPerSecond = useGestureView(zoom, () => getTimelinePixelsPerSecond(zoom));
  const clip = useWaveformClip(element);

  const { id, startTime } = element;

  useLayoutEffect(() => {
    if (!summary) return;
    const width = clip.clipDurationSec * pixelsPerSecond;
    let drawn = '';
    const draw = () => {
      // Whole bars, so that they stay the same while one scrolls.
      const start = mediaTimeToSeconds({ time: move.startOf(id) ?? startTime }) * pixelsPerSecond;
      const left = Math.floor(Math.max(0, stage.scrollLeft - start) / BAR_STEP_PX) * BAR_STEP_PX;
      const right = Math.min(width, stage.scrollLeft + stage.width - start);
      if (!canvas.current || drawn === `${left} ${right}`) return;
      drawn = `${left} ${right}`;
      const bars = right > left ? buildWaveformBars({ summary, clip, left, right, pixelsPerSecond }) : [];
      drawBars(canvas.current, { bars, left, height, color });
    };
    draw();
    const stops = [stage.changes.subscribe(draw), move.subscribe(draw)];
    return () => {
      for (const stop of stops) stop();
    };
  }, [summary, clip, pixelsPerSecond, height, color, stage, move, id, startTime]);

  return <canvas ref={canvas} className="absolute bottom-0 block" width={0} />;
}

function useWaveformClip(element: RetimableElement): WaveformClip {
  const { duration, trimStart, retime, reversed, params, animations } = element;
  const gainSamples = useMemo(
    () =>
      buildWaveformGainSamples({
        element: { duration, params, animations },
        count: WAVEFORM_GAIN_SAMPLE_COUNT,
      }),
    [duration, params, animations],
  );
  return useMemo(
    () => ({
      clipDurationSec: mediaTimeToSeconds({ time: duration }),
      sourceStartSec: mediaTimeToSeconds({ time: trimStart }),
      retime,
      reversed,
      gainSamples,
    }),
    [duration, trimStart, retime, reversed, gainSamples],
  );
}

interface Drawing {
  readonly bars: readonly Bar[];
  readonly left: number;
  readonly height: number;
  readonly color: string;
}

function drawBars(canvas: HTMLCanvasElement, { bars, left, height, color }: Drawing): void {
  const ratio = window.devicePixelRatio || 1;
  const width = bars.length * BAR_STEP_PX;
  canvas.width = Math.ceil(width * ratio);
  canvas.height = Math.round(height * ratio);
  Object.assign(canvas.style, { left: `${left}px`, width: `${width}px`, height: `${height}px` });
  const context = canvas.getContext('2d');
  if (!context) return;
  for (const [index, { fraction, isOverloaded }] of bars.entries()) {
    if (fraction === 0) continue;
    const x = Math.round(index * BAR_STEP_PX * ratio);
    const thickness = Math.max(1, Math.round((index * BAR_STEP_PX + 1) * ratio) - x);
    const top = Math.round((height - Math.max(1, fraction * height)) * ratio);
    context.fillStyle = color;
    context.fillRect(x, top, thickness, canvas.height - top);
    if (!isOverloaded) continue;
    context.fillStyle = OVERLOAD_COLOR;
    context.fillRect(x, top, thickness, Math.max(1, Math.round(ratio)));
  }
}
