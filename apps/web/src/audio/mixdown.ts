import { groupBy } from '../lib/group-by.ts';
import { joinSpans } from '../lib/spans.ts';
import type { MediaAsset, SceneTracks } from '../model/project/types.ts';
import { TICKS_PER_SECOND } from '../model/time/media-time.ts';
import type { MediaTime } from '../model/time/types.ts';
import { ClipVoice, frameAt, readForVoices } from './clip-voice.ts';
import { type AudioClip, collectAudioClips } from './clips.ts';
import { applyAudioMasteringToBuffer } from './mastering.ts';

const DEFAULT_SAMPLE_RATE = 44100;
/** Sources decoded at the same time: enough to keep all cores busy, few enough to keep memory flat. */
const PARALLEL_SOURCES = 4;

interface MixdownInput {
  readonly tracks: SceneTracks;
  readonly mediaAssets: readonly MediaAsset[];
  readonly duration: MediaTime;
  readonly sampleRate?: number;
  /** Ends the work early; the promise then fails with the signal's reason. */
  readonly signal?: AbortSignal;
}

export interface Mixdown {
  /** Null when nothing can be heard. */
  readonly buffer: AudioBuffer | null;
  /** Names of the clips whose sound could not be read. */
  readonly missingSounds: readonly string[];
}

/** The whole timeline in stereo, or null when nothing can be heard. Fails if that is because nothing could be read. */
export async function createTimelineAudioBuffer(input: MixdownInput): Promise<AudioBuffer | null> {
  const { buffer, missingSounds } = await mixTimeline(input);
  if (!buffer && missingSounds.length > 0) throw new Error('소리를 읽지 못했어요');
  return buffer;
}

/** Every source is decoded once, and only where clips use it. */
export async function mixTimeline(input: MixdownInput): Promise<Mixdown> {
  const { duration, sampleRate = DEFAULT_SAMPLE_RATE, signal } = input;
  const clips = collectAudioClips(input).filter((clip) => !clip.muted && clip.duration > 0);
  const sources = [...groupBy(clips, ({ sourceKey }) => sourceKey).values()];
  if (sources.length === 0) return { buffer: null, missingSounds: [] };
  const mix = createMix(Math.ceil((duration / TICKS_PER_SECOND) * sampleRate), sampleRate);
  const missing: AudioClip[] = [];
  let isAudible = false;
  const work = async () => {
    for (let users = sources.pop(); users; users = sources.pop()) {
      signal?.throwIfAborted();
      try {
        isAudible = (await mixSource({ clips: users, mix, signal })) || isAudible;
      } catch (error) {
        if (signal?.aborted) throw error;
        console.warn(`No sound from "${users[0]?.timelineElement.name}":`, error);
        missing.push(...users);
      }
    }
  };
  await Promise.all(Array.from({ length: PARALLEL_SOURCES }, work));
  const missingSounds = [...new Set(missing.map(({ timelineElement }) => timelineElement.name))];
  return {
    buffer: isAudible ? await applyAudioMasteringToBuffer({ audioBuffer: mix }) : null,
    missingSounds,
  };
}

/** Browsers refuse more than 2 GB a channel, which is 3 hours and 22 minutes. */
function createMix(length: number, sampleRate: number): AudioBuffer {
  try {
    return new AudioBuffer({ numberOfChannels: 2, length: Math.max(1, length), sampleRate });
  } catch (cause) {
    throw new Error('소리를 한 번에 담기에는 너무 길어요. 나누거나 소리를 빼 주세요.', { cause });
  }
}

/** Adds to the mix whatever the clips play of the one source they share; false when it holds no sound. */
export async function mixSource(input: {
  clips: readonly AudioClip[];
  mix: AudioBuffer;
  signal?: AbortSignal;
}): Promise<boolean> {
  const { clips, mix, signal } = input;
  const source = await clips[0]?.open();
  if (!source) return false;
  const { sampleRate } = mix;
  try {
    const voices = clips.map((clip) => ({
      voice: new ClipVoice({ clip, sampleRate, sourceRate: source.sampleRate }),
      start: frameAt(clip.startTime, sampleRate),
    }));
    for (const span of joinSpans(voices.map(({ voice }) => voice.span))) {
      for await (const chunk of readForVoices(source, span)) {
        signal?.throwIfAborted();
        for (const { voice, start } of voices) {
          const block = voice.push(chunk);
          if (!block) continue;
          addTo(mix.getChannelData(0), block.left, start + block.frame);
          addTo(mix.getChannelData(1), block.right, start + block.frame);
        }
      }
    }
  } finally {
    source.close();
  }
  return true;
}

function addTo(mix: Float32Array, samples: Float32Array, start: number): void {
  const first = Math.max(0, -start);
  const end = Math.min(samples.length, mix.length - start);
  for (let index = first; index < end; index++) {
    mix[start + index] = (mix[start + index] as number) + (samples[index] as number);
  }
}
