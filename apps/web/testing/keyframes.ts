import type { ScalarKeyframe } from '../src/model/animation/types.ts';

/** A keyframe from which the value runs straight to the next. */
export const key = (time: number, value: number, rest: Partial<ScalarKeyframe> = {}): ScalarKeyframe => ({
  id: `${time}`,
  time,
  value,
  segmentToNext: 'linear',
  tangentMode: 'flat',
  ...rest,
});
