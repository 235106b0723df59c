import { canElementHaveAudio } from '../elements/kinds.ts';
import type { TrackElement } from '../elements/types.ts';
import type { SceneTracks } from '../project/types.ts';
import { TICKS_PER_SECOND } from '../time/media-time.ts';
import type { TransitionRamp, TransitionWindow } from './types.ts';
import { extendedNodeWindow, resolveTrackTransitions } from './windows.ts';

/** By element id: how far each clip of a scene sounds beyond its own span. */
export function buildAudioTransitionWindows(input: { tracks: SceneTracks }): Map<string, TransitionWindow> {
  const { overlay, main, audio } = input.tracks;
  return new Map(
    [...overlay, main, ...audio].flatMap((track) => {
      const elements = (track.elements as readonly TrackElement[]).filter(canElementHaveAudio);
      return [...resolveTrackTransitions({ elements, channel: 'audio' })];
    }),
  );
}

/** What playback and mixdown know of a clip; times in seconds. */
interface AudioClip {
  readonly timelineElement: TrackElement;
  readonly startTime: number;
  readonly duration: number;
  readonly trimStart: number;
  readonly trimEnd: number;
  /** Its times count in ticks from the clip's start. */
  readonly gainRamp?: TransitionRamp;
}

/** Widens every clip that takes part in a transition; the others stay the same records. */
export function applyAudioTransitions<Clip extends AudioClip>(input: {
  clips: readonly Clip[];
  windows: ReadonlyMap<string, TransitionWindow>;
}): readonly (Clip & Pick<AudioClip, 'gainRamp'>)[] {
  const { clips, windows } = input;
  if (windows.size === 0) return clips;
  return clips.map((clip) => {
    const element = clip.timelineElement;
    const window = windows.get(element.id);
    if (!window || !canElementHaveAudio(element)) return clip;
    const span = extendedNodeWindow({ element, window });
    return {
      ...clip,
      startTime: span.timeOffset / TICKS_PER_SECOND,
      duration: span.duration / TICKS_PER_SECOND,
      trimStart: Math.max(0, span.trimStart) / TICKS_PER_SECOND,
      trimEnd: Math.max(0, span.trimEnd) / TICKS_PER_SECOND,
      gainRamp: span.ramp,
    };
  });
}
