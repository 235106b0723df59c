import type { MediaTime } from '../time/types.ts';

/** The way from a clip into the next clip of its track. */
export interface ElementTransition {
  readonly type: string;
  readonly duration: MediaTime;
}
