import { clampRetimeRate, shouldMaintainPitch } from '../model/elements/retime.ts';
import type { AudioClip } from './clips.ts';
import { buildAudioGainAutomation, hasAnimatedVolume } from './gain.ts';
import { Resampler, type StereoBlock } from './resampler.ts';
import type { SoundChunk, SoundSource } from './sound-source.ts';
import { TempoChanger } from './tempo.ts';

/** Enough source on both sides of a clip to interpolate its first and last samples. */
const MARGIN_SECONDS = 0.01;

/** More than a changer of tempo holds back. */
const SILENCE_SECONDS = 0.5;

/** Where a moment of the timeline lies in a mix. Clips that touch there meet without a gap or an overlap. */
export const frameAt = (seconds: number, sampleRate: number): number => Math.round(seconds * sampleRate);

export const framesOf = ({ startTime, duration }: AudioClip, sampleRate: number): number =>
  frameAt(startTime + duration, sampleRate) - frameAt(startTime, sampleRate);

/** A mono block stays one: both sides are the same array. */
function mapSides(
  { frame, left, right }: StereoBlock,
  change: (side: Float32Array) => Float32Array,
): StereoBlock {
  const changed = change(left);
  return { frame, left: changed, right: right === left ? changed : change(right) };
}

function afterSilence(length: number, samples: Float32Array): Float32Array {
  const padded = new Float32Array(length + samples.length);
  padded.set(samples, length);
  return padded;
}

/** A span of a source. Its end is followed by silence: at their own pitch, clips give their last sound only after more. */
export async function* readForVoices(
  source: SoundSource,
  span: { readonly from: number; readonly to: number },
): AsyncGenerator<SoundChunk> {
  let end = Number.POSITIVE_INFINITY;
  for await (const chunk of source.read(span)) {
    end = chunk.firstFrame + chunk.left.length;
    yield chunk;
  }
  const missing = Math.min(span.to * source.sampleRate - end, SILENCE_SECONDS * source.sampleRate);
  if (missing <= 0) return;
  const [left, right] = [new Float32Array(missing), new Float32Array(missing)];
  yield { firstFrame: end, channels: [left, right], left, right };
}

/**
 * Turns the sound of a source into the sound of one clip: cut, at its speed and direction, at its volume.
 * Playback and export both hear clips through it.
 */
export class ClipVoice {
  /** The part of the source that the clip needs, in seconds. */
  readonly span: { readonly from: number; readonly to: number };
  readonly #clip: AudioClip;
  readonly #sourceRate: number;
  readonly #length: number;
  readonly #from: number;
  readonly #resampler: Resampler;
  readonly #tempo: TempoChanger | null;
  readonly #hasFixedGain: boolean;
  #stretched = 0;

  /** `from` is the first frame wanted. A reversed clip can only be had whole. */
  constructor(input: { clip: AudioClip; sampleRate: number; sourceRate: number; from?: number }) {
    const { clip, sampleRate, sourceRate, from = 0 } = input;
    const rate = clampRetimeRate({ rate: clip.retime?.rate ?? 1 });
    const maintainPitch = clip.retime?.maintainPitch ?? false;
    this.#clip = clip;
    this.#sourceRate = sourceRate;
    this.#length = framesOf(clip, sampleRate);
    this.#from = from;
    this.#hasFixedGain = !clip.gainRamp && !hasAnimatedVolume({ element: clip.timelineElement });
    const isStretched = rate !== 1 && shouldMaintainPitch({ rate, maintainPitch });
    this.#tempo = isStretched ? new TempoChanger({ sampleRate, rate }) : null;
    const { lead, lookahead } = this.#tempo ?? { lead: 0, lookahead: 0 };
    const sourceAt = (frame: number) => clip.trimStart + (frame / sampleRate) * rate;
    this.#resampler = isStretched
      ? new Resampler({ start: (sourceAt(from) - lead) * sourceRate, step: sourceRate / sampleRate })
      : new Resampler({ start: clip.trimStart * sourceRate, step: (rate * sourceRate) / sampleRate, from });
    this.span = {
      from: sourceAt(from) - lead - MARGIN_SECONDS,
      to: sourceAt(this.#length) + lookahead + MARGIN_SECONDS,
    };
  }

  /** What the clip gains from the source's next chunk; frames count from the clip's start. */
  push(chunk: SoundChunk): StereoBlock | null {
    const { firstFrame, left } = chunk;
    const { from, to } = this.span;
    if (firstFrame + left.length < from * this.#sourceRate || firstFrame > to * this.#sourceRate) return null;
    const block = this.#tempo ? this.#stretch(chunk, this.#tempo) : this.#resampler.push(chunk, this.#length);
    return block && this.#withGain(this.#clip.reversed ? this.#reverse(block) : block);
  }

  #stretch(chunk: SoundChunk, tempo: TempoChanger): StereoBlock | null {
    const next = this.#resampler.push(chunk, Number.POSITIVE_INFINITY);
    if (!next) return null;
    // Where the source has nothing, silence keeps the rest at its place.
    const gap = next.frame - this.#stretched;
    this.#stretched = next.frame + next.left.length;
    const block = tempo.push(gap === 0 ? next : mapSides(next, (side) => afterSilence(gap, side)));
    if (!block) return null;
    const frame = this.#from + block.frame;
    const count = this.#length - frame;
    return count > 0 ? mapSides({ ...block, frame }, (side) => side.subarray(0, count)) : null;
  }

  /** The source is read forwards, so a reversed clip is heard from its end to its start. */
  #reverse(block: StereoBlock): StereoBlock {
    const frame = this.#length - block.frame - block.left.length;
    return mapSides({ ...block, frame }, (side) => side.toReversed());
  }

  #withGain(block: StereoBlock): StereoBlock {
    const { volume } = this.#clip;
    if (this.#hasFixedGain) {
      return volume === 1 ? block : mapSides(block, (side) => side.map((sample) => sample * volume));
    }
    const gains = this.#gainsOf(block.frame, block.left.length);
    return mapSides(block, (side) => side.map((sample, index) => sample * (gains[index] as number)));
  }

  #gainsOf(frame: number, count: number): Float32Array {
    // However its frames were rounded, the last one ends with the clip: a moment later no transition would hold it down.
    const frameSeconds = this.#clip.duration / this.#length;
    const points = buildAudioGainAutomation({
      element: this.#clip.timelineElement,
      fromLocalTime: frame * frameSeconds,
      toLocalTime: (frame + count) * frameSeconds,
      gainRamp: this.#clip.gainRamp,
    });
    const gains = new Float32Array(count);
    const indexOf = (localTime: number) => Math.round(localTime / frameSeconds) - frame;
    for (const [index, to] of points.entries()) {
      const from = points[index - 1];
      if (!from) continue;
      const [first, last] = [indexOf(from.localTime), indexOf(to.localTime)];
      const slope = (to.gain - from.gain) / (last - first);
      for (let at = first; at < last; at++) gains[at] = from.gain + slope * (at - first);
    }
    return gains;
  }
}
