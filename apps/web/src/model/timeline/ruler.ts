/** How far apart the ruler's marks stand, and what is written at them. */
import { twoDigits } from '../../lib/numbers.ts';
import { frameRateToFloat } from '../time/frame-rate.ts';
import type { FrameRate } from '../time/types.ts';
import { getTimelinePixelsPerSecond } from './geometry.ts';

const LABELS = { minSpacingPx: 120, frameSteps: [2, 3, 5, 10, 15] };
const TICKS = { minSpacingPx: 18, frameSteps: [1, 2, 3, 5, 10, 15] };
const SECOND_STEPS = [1, 2, 3, 5, 10, 15, 30, 60, 120, 300, 600, 900, 1800, 3600];
const WIDEST_STEP = 60;
const TOLERANCE = 0.0001;

export interface RulerConfig {
  readonly labelIntervalSeconds: number;
  readonly tickIntervalSeconds: number;
}

export function getRulerConfig({ zoomLevel, fps }: { zoomLevel: number; fps: FrameRate }): RulerConfig {
  const rate = frameRateToFloat(fps);
  const pixelsPerSecond = getTimelinePixelsPerSecond({ zoomLevel });
  /** The first step that leaves enough room and suits the labels. */
  const findStep = (
    { minSpacingPx, frameSteps }: typeof LABELS,
    suits: { frames: (frames: number) => boolean; seconds: (seconds: number) => boolean },
  ) => {
    const isWide = (seconds: number) => pixelsPerSecond * seconds >= minSpacingPx;
    const frames = frameSteps.find((step) => isWide(step / rate) && suits.frames(step));
    return frames ? frames / rate : SECOND_STEPS.find((step) => isWide(step) && suits.seconds(step));
  };
  const any = { frames: () => true, seconds: () => true };

  const labelIntervalSeconds = findStep(LABELS, any) ?? WIDEST_STEP;
  const candidate = findStep(TICKS, any) ?? WIDEST_STEP;
  const labelFrames = Math.round(labelIntervalSeconds * rate);
  if (labelFrames % Math.round(candidate * rate) === 0) {
    return { labelIntervalSeconds, tickIntervalSeconds: candidate };
  }
  const dividing = {
    frames: (frames: number) => labelFrames % frames === 0,
    seconds: (seconds: number) => {
      const share = labelIntervalSeconds / seconds;
      return Math.abs(share - Math.round(share)) <= TOLERANCE;
    },
  };
  return { labelIntervalSeconds, tickIntervalSeconds: findStep(TICKS, dividing) ?? labelIntervalSeconds };
}

export function shouldShowLabel(input: { time: number; labelIntervalSeconds: number }): boolean {
  const rest = input.time % input.labelIntervalSeconds;
  return rest < TOLERANCE || rest > input.labelIntervalSeconds - TOLERANCE;
}

/** "01:30" on whole seconds, between them the number of the frame: "12f". */
export function formatRulerLabel({ timeInSeconds, fps }: { timeInSeconds: number; fps: FrameRate }): string {
  const fraction = timeInSeconds % 1;
  if (fraction >= TOLERANCE && fraction <= 1 - TOLERANCE) {
    return `${Math.round(fraction * frameRateToFloat(fps))}f`;
  }
  const total = Math.round(timeInSeconds);
  const hours = Math.floor(total / 3600);
  const clock = `${twoDigits(Math.floor((total % 3600) / 60))}:${twoDigits(total % 60)}`;
  return hours > 0 ? `${hours}:${clock}` : clock;
}
