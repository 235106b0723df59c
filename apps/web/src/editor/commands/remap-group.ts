import type { TrackElement } from '../../model/elements/types.ts';

/** Copies and cut-off pieces of one group form a new group of their own: one map serves a whole command. */
export function remapGroupId<Element extends Pick<TrackElement, 'groupId'>>(input: {
  element: Element;
  remap: Map<string, string>;
  nextId: () => string;
}): Element {
  const { element, remap, nextId } = input;
  if (!element.groupId) return element;
  const groupId = remap.get(element.groupId) ?? nextId();
  remap.set(element.groupId, groupId);
  return { ...element, groupId };
}
