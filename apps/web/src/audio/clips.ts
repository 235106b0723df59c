import { canElementHaveAudio } from '../model/elements/kinds.ts';
import { doesElementHaveEnabledAudio } from '../model/elements/source-audio.ts';
import type { AudioElement, Retime, TrackElement, VideoElement } from '../model/elements/types.ts';
import { getDisplayTracks } from '../model/project/scene-tracks.ts';
import { canTrackHaveAudio } from '../model/project/tracks.ts';
import type { MediaAsset, SceneTracks } from '../model/project/types.ts';
import { TICKS_PER_SECOND } from '../model/time/media-time.ts';
import { applyAudioTransitions, buildAudioTransitionWindows } from '../model/transitions/audio.ts';
import type { TransitionRamp } from '../model/transitions/types.ts';
import { isElementMuted, resolveEffectiveAudioGain } from './gain.ts';
import { openSound, type SoundSource, soundOfBuffer } from './sound-source.ts';

/** A clip as it sounds, widened by its transitions. Times in seconds. */
export interface AudioClip {
  readonly timelineElement: AudioElement | VideoElement;
  readonly id: string;
  /** Clips with the same one play the same source. */
  readonly sourceKey: unknown;
  /** Null when the source holds no sound; fails when it can't be read. */
  readonly open: () => Promise<SoundSource | null>;
  readonly startTime: number;
  readonly duration: number;
  readonly trimStart: number;
  readonly trimEnd: number;
  /** Linear gain at the clip's start, the track's mute included. */
  readonly volume: number;
  readonly muted: boolean;
  readonly retime?: Retime;
  readonly reversed?: boolean;
  readonly gainRamp?: TransitionRamp;
}

/** Whether two lists sound alike, whatever else was changed about their clips. */
export function soundAlike(a: readonly AudioClip[], b: readonly AudioClip[]): boolean {
  const [heardA, heardB] = [a.flatMap(whatIsHeard), b.flatMap(whatIsHeard)];
  return heardA.length === heardB.length && heardA.every((value, index) => value === heardB[index]);
}

const whatIsHeard = (clip: AudioClip): unknown[] => [
  ...[clip.id, clip.sourceKey, clip.startTime, clip.duration, clip.trimStart, clip.reversed],
  ...[clip.muted, clip.volume, clip.timelineElement.animations?.volume],
  ...[clip.retime?.rate, clip.retime?.maintainPitch],
  ...(clip.gainRamp?.segments ?? []).flatMap(({ start, end, curve }) => [start, end, curve]),
];

interface Scene {
  readonly tracks: SceneTracks;
  readonly mediaAssets: readonly MediaAsset[];
}

/** Every clip that can sound, muted ones included, in display order. */
export function collectAudioClips({ tracks, mediaAssets }: Scene): readonly AudioClip[] {
  const assets = new Map(mediaAssets.map((asset) => [asset.id, asset]));
  const clips = getDisplayTracks({ tracks }).flatMap((track) => {
    const trackMuted = canTrackHaveAudio(track) && track.muted;
    return (track.elements as readonly TrackElement[]).filter(canElementHaveAudio).flatMap((element) => {
      const source = sourceOf(element, assets);
      return source ? buildClip(element, trackMuted, source) : [];
    });
  });
  return applyAudioTransitions({ clips, windows: buildAudioTransitionWindows({ tracks }) });
}

export const timelineHasAudio = (scene: Scene): boolean =>
  collectAudioClips(scene).some(({ muted, duration }) => !muted && duration > 0);

type Source = Pick<AudioClip, 'sourceKey' | 'open'>;

function sourceOf(
  element: AudioElement | VideoElement,
  assets: ReadonlyMap<string, MediaAsset>,
): Source | null {
  if (element.type === 'audio' && element.sourceType === 'library') {
    const { id, buffer, sourceUrl } = element;
    const open = async () => (buffer ? soundOfBuffer(buffer) : openSound(await fetchLibrarySound(sourceUrl)));
    return { sourceKey: id, open };
  }
  const asset = assets.get(element.mediaId);
  // A film whose file is gone may have had sound: it is missed like any other.
  const mediaAsset = asset ?? { hasAudio: true };
  if (!doesElementHaveEnabledAudio({ element, mediaAsset }) || asset?.type === 'image') return null;
  const open = async () => {
    if (!asset) throw new Error('The media file is missing');
    return openSound(asset.file, asset.firstTimestamp);
  };
  return { sourceKey: asset?.file ?? element.mediaId, open };
}

function buildClip(element: AudioElement | VideoElement, trackMuted: boolean, source: Source): AudioClip {
  const seconds = (ticks: number) => ticks / TICKS_PER_SECOND;
  return {
    ...source,
    timelineElement: element,
    id: element.id,
    startTime: seconds(element.startTime),
    duration: seconds(element.duration),
    trimStart: seconds(element.trimStart),
    trimEnd: seconds(element.trimEnd),
    volume: resolveEffectiveAudioGain({ element, trackMuted, localTime: 0 }),
    muted: trackMuted || isElementMuted({ element }),
    retime: element.retime,
    reversed: element.reversed,
  };
}

const librarySounds = new Map<string, Promise<Blob>>();

/** Fetched once per page: the clips of a playing timeline are collected again after every edit. */
function fetchLibrarySound(url: string): Promise<Blob> {
  const known = librarySounds.get(url);
  if (known) return known;
  const fetching = fetch(url).then((response) => {
    if (!response.ok) throw new Error(`Library audio fetch failed: ${response.status}`);
    return response.blob();
  });
  librarySounds.set(url, fetching);
  fetching.catch(() => librarySounds.delete(url));
  return fetching;
}
