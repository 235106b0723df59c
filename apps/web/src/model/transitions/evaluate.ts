import type { MediaTime } from '../time/types.ts';
import type { TransitionGeometry, TransitionGeometryTrack, TransitionRamp } from './types.ts';

/** Recognised by identity: the clip has no geometry at all. */
export const NEUTRAL_TRANSITION_GEOMETRY: TransitionGeometry = { offsetX: 0, offsetY: 0, scale: 1, blur: 0 };

const contains = ({ start, end }: { start: MediaTime; end: MediaTime }, time: MediaTime) =>
  start <= time && time < end;

/** The factor on opacity or gain at a time of the widened clip. */
export function evalOpacityRamp({
  ramp,
  localTime,
}: {
  ramp?: TransitionRamp;
  localTime: MediaTime;
}): number {
  let factor = 1;
  for (const segment of ramp?.segments ?? []) {
    if (!contains(segment, localTime)) continue;
    factor *= segment.curve((localTime - segment.start) / (segment.end - segment.start));
  }
  return factor;
}

export function evalTransitionGeometry(input: {
  geometry?: TransitionGeometryTrack;
  localTime: MediaTime;
}): TransitionGeometry {
  const { geometry, localTime } = input;
  if (!geometry) return NEUTRAL_TRANSITION_GEOMETRY;
  let result = { ...NEUTRAL_TRANSITION_GEOMETRY };
  for (const segment of geometry.segments) {
    if (!contains(segment, localTime)) continue;
    const { definition, role, start, end } = segment;
    const at = { progress: (localTime - start) / (end - start), role };
    const offset = definition.offset?.(at);
    const dip = definition.dip?.(at);
    const isStrongerDip = dip !== undefined && dip.amount > (result.dip?.amount ?? 0);
    result = {
      offsetX: result.offsetX + (offset?.x ?? 0),
      offsetY: result.offsetY + (offset?.y ?? 0),
      scale: result.scale * (definition.scale?.(at) ?? 1),
      wipe: definition.wipe?.(at) ?? result.wipe,
      blur: Math.max(result.blur, Math.min(1, definition.blur?.(at) ?? 0)),
      blendMode: definition.blendMode?.(at) ?? result.blendMode,
      dip: isStrongerDip ? dip : result.dip,
      cover: definition.covers ? segment : result.cover,
    };
  }
  return result;
}
