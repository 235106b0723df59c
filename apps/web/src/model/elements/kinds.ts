/** What the kinds of clips can do. */
import type {
  AudioElement,
  ElementType,
  MaskableElement,
  RetimableElement,
  TrackElement,
  VideoElement,
  VisualElement,
} from './types.ts';

/** Drawn clips: they can be hidden and carry clip effects. */
export const VISUAL_ELEMENT_TYPES: readonly ElementType[] = ['video', 'image', 'text', 'sticker', 'graphic'];
export const MASKABLE_ELEMENT_TYPES: readonly ElementType[] = ['video', 'image', 'graphic'];
export const RETIMABLE_ELEMENT_TYPES: readonly ElementType[] = ['video', 'audio'];

/** Clips on a track and clips that are only being built. */
type Kind = { readonly type: ElementType };

export const isVisualElement = <Element extends Kind>(
  element: Element,
): element is Extract<Element, { type: VisualElement['type'] }> =>
  VISUAL_ELEMENT_TYPES.includes(element.type);

export const isMaskableElement = <Element extends Kind>(
  element: Element,
): element is Extract<Element, { type: MaskableElement['type'] }> =>
  MASKABLE_ELEMENT_TYPES.includes(element.type);

export const isRetimableElement = <Element extends Kind>(
  element: Element,
): element is Extract<Element, { type: RetimableElement['type'] }> =>
  RETIMABLE_ELEMENT_TYPES.includes(element.type);

export const canElementBeHidden = isVisualElement;

/** A film that stands still on one of its frames: its source doesn't limit how long it lasts. */
export const isStillFrame = (element: TrackElement): boolean =>
  element.type === 'video' && element.freezeSourceTime !== undefined;

export const isMovingFilm = (element: TrackElement): boolean =>
  element.type === 'video' && !isStillFrame(element);

export const isReversibleElement = (element: TrackElement): boolean =>
  element.type === 'audio' || isMovingFilm(element);

export const canElementHaveAudio = <Element extends Kind>(
  element: Element,
): element is Extract<Element, { type: (AudioElement | VideoElement)['type'] }> =>
  element.type === 'audio' || element.type === 'video';

export const hasMediaId = <Element extends Kind>(
  element: Element,
): element is Extract<Element, { mediaId: string }> => 'mediaId' in element;

export const hasElementEffects = ({ element }: { element: TrackElement }): boolean =>
  isVisualElement(element) && (element.effects?.length ?? 0) > 0;
