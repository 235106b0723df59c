import { Stretch } from '@soundtouchjs/core';
import type { StereoBlock } from './resampler.ts';

/** Plays a stream of samples faster or slower at its own pitch. */
export class TempoChanger {
  /**
   * Seconds of source to feed in front. Slowed-down sound is laid out in windows that run at full speed, so on
   * average it is ahead of its time by half a window.
   */
  readonly lead: number;
  /** Seconds of source that must follow before the last sample comes out. */
  readonly lookahead: number;
  readonly #stretch: Stretch;
  #next = 0;

  constructor({ sampleRate, rate }: { sampleRate: number; rate: number }) {
    this.#stretch = new Stretch({ sampleRate, createBuffers: true });
    this.#stretch.tempo = rate;
    const { sequenceMs, seekWindowMs, overlapMs, inputChunkSize } = this.#stretch;
    this.lead = rate < 1 ? ((1 - rate) * (sequenceMs - overlapMs) + seekWindowMs) / 2000 : 0;
    this.lookahead = inputChunkSize / sampleRate;
  }

  /** Frames of the result count from its start. */
  push({ left, right }: Pick<StereoBlock, 'left' | 'right'>): StereoBlock | null {
    const { inputBuffer, outputBuffer } = this.#stretch;
    if (!inputBuffer || !outputBuffer) throw new Error('The stretcher was made without buffers');
    const interleaved = new Float32Array(2 * left.length);
    for (let index = 0; index < left.length; index++) {
      interleaved[2 * index] = left[index] as number;
      interleaved[2 * index + 1] = right[index] as number;
    }
    inputBuffer.putSamples(interleaved, 0, left.length);
    this.#stretch.process();
    const count = outputBuffer.frameCount;
    if (count === 0) return null;
    const stretched = new Float32Array(2 * count);
    outputBuffer.extract(stretched, 0, count);
    outputBuffer.receive(count);
    const frame = this.#next;
    this.#next += count;
    const side = (offset: 0 | 1) =>
      Float32Array.from({ length: count }, (_, index) => stretched[2 * index + offset] as number);
    return { frame, left: side(0), right: side(1) };
  }
}
