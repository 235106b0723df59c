import { generateUUID } from '../../lib/uuid.ts';
import { splitAnimationsAtTime } from '../animation/split.ts';
import type { MediaTime } from '../time/types.ts';
import { getTrimsOfPart } from './source-span.ts';
import type { TrackElement } from './types.ts';

/** Two pieces that together show what the clip showed. The left one keeps its id. */
export function splitElement<Element extends TrackElement>(
  element: Element,
  splitTime: MediaTime,
): { left: Element; right: Element } {
  const { duration } = element;
  const cut = splitTime - element.startTime;
  const { leftAnimations, rightAnimations } = splitAnimationsAtTime({
    animations: element.animations,
    element,
    splitTime: cut,
  });
  const left = {
    ...element,
    ...getTrimsOfPart({ element, from: 0, to: cut }),
    name: `${element.name} (left)`,
    duration: cut,
    animations: leftAnimations,
  };
  const right = {
    ...element,
    ...getTrimsOfPart({ element, from: cut, to: duration }),
    id: generateUUID(),
    name: `${element.name} (right)`,
    startTime: splitTime,
    duration: duration - cut,
    animations: rightAnimations,
  };
  return { left, right };
}
