import type { SoundChunk } from './sound-source.ts';

/** Samples on each side of a position that shape the sound there. */
const RADIUS = 8;
/** Positions between two samples that have weights of their own. */
const PHASES = 1024;

export interface StereoBlock {
  readonly frame: number;
  readonly left: Float32Array;
  readonly right: Float32Array;
}

/**
 * Reads a source at even steps, however its chunks are cut:
 *
 *     source   |---- chunk ----|---- chunk ----|
 *     frames      0   1   2   3   4   5   6  …
 *                 ^ start, then every `step` source samples
 */
export class Resampler {
  readonly #start: number;
  readonly #step: number;
  readonly #radius: number;
  readonly #kernel: Float32Array | null;
  #next: number;
  /** The end of the former chunk, which the next positions still need. */
  #tail = { end: Number.NaN, left: new Float32Array(), right: new Float32Array() };

  /** `start` and `step` count in source samples; `from` is the first frame wanted. */
  constructor({ start, step, from = 0 }: { start: number; step: number; from?: number }) {
    // At the source's own speed whole samples are copied: shifting by a part of one would only dull them.
    const isCopy = step === 1;
    this.#start = isCopy ? Math.round(start) : start;
    this.#step = step;
    this.#radius = isCopy ? 0 : Math.ceil(RADIUS * Math.max(1, step));
    this.#kernel = isCopy ? null : buildKernel(this.#radius, Math.min(1, 1 / step));
    this.#next = from;
  }

  /** The frames that this chunk completes, at most up to the frame `to`. */
  push(chunk: SoundChunk, to: number): StereoBlock | null {
    const { first, left, right } = this.#withTail(chunk);
    const radius = this.#radius;
    // What the source does not have is silent: its frames are passed over.
    const earliest = Math.ceil((first + Math.max(0, radius - 1) - this.#start) / this.#step);
    const frame = Math.max(this.#next, earliest);
    const lastPosition = first + left.length - 1 - radius;
    const end = Math.min(to, Math.floor((lastPosition - this.#start) / this.#step) + 1);
    if (end <= frame) return null;
    this.#next = end;
    const position = this.#start + frame * this.#step - first;
    const read = (samples: Float32Array) => this.#read(samples, position, end - frame);
    const leftFrames = read(left);
    return { frame, left: leftFrames, right: right === left ? leftFrames : read(right) };
  }

  #withTail(chunk: SoundChunk): { first: number; left: Float32Array; right: Float32Array } {
    const { firstFrame, left, right } = chunk;
    const size = 2 * this.#radius;
    if (size === 0) return { first: firstFrame, left, right };
    const isNext = this.#tail.end === firstFrame;
    const join = (tail: Float32Array, samples: Float32Array) => {
      const joined = new Float32Array(size + samples.length);
      if (isNext) joined.set(tail, size - tail.length);
      joined.set(samples, size);
      return joined;
    };
    const joinedLeft = join(this.#tail.left, left);
    const joinedRight = right === left ? joinedLeft : join(this.#tail.right, right);
    this.#tail = {
      end: firstFrame + left.length,
      left: joinedLeft.subarray(-size),
      right: joinedRight.subarray(-size),
    };
    return { first: firstFrame - size, left: joinedLeft, right: joinedRight };
  }

  #read(samples: Float32Array, position: number, count: number): Float32Array {
    const kernel = this.#kernel;
    if (!kernel) return samples.subarray(position, position + count);
    const radius = this.#radius;
    const frames = new Float32Array(count);
    for (let index = 0; index < count; index++) {
      const at = position + index * this.#step;
      const whole = Math.floor(at);
      const weights = Math.floor((at - whole) * PHASES) * 2 * radius;
      const first = whole - radius + 1;
      let value = 0;
      for (let tap = 0; tap < 2 * radius; tap++) {
        value += (kernel[weights + tap] as number) * (samples[first + tap] as number);
      }
      frames[index] = value;
    }
    return frames;
  }
}

const kernels = new Map<string, Float32Array>();
/** A speed that is dragged while the film plays passes through hundreds. */
const MANY_KERNELS = 16;

/** For each phase the weights of the samples around it: a sinc under a Blackman window, of sum 1. */
function buildKernel(radius: number, cutoff: number): Float32Array {
  const key = `${radius}:${cutoff}`;
  const known = kernels.get(key);
  if (known) return known;
  const kernel = new Float32Array(PHASES * 2 * radius);
  for (let phase = 0; phase < PHASES; phase++) {
    const weights = kernel.subarray(phase * 2 * radius, (phase + 1) * 2 * radius);
    let total = 0;
    for (let tap = 0; tap < weights.length; tap++) {
      const distance = tap - radius + 1 - (phase + 0.5) / PHASES;
      const angle = Math.PI * cutoff * distance;
      const window = Math.PI * (distance / radius);
      const weight =
        (Math.sin(angle) / angle) * (0.42 + 0.5 * Math.cos(window) + 0.08 * Math.cos(2 * window));
      weights[tap] = weight;
      total += weight;
    }
    for (let tap = 0; tap < weights.length; tap++) weights[tap] = (weights[tap] as number) / total;
  }
  if (kernels.size === MANY_KERNELS) kernels.clear();
  kernels.set(key, kernel);
  return kernel;
}
