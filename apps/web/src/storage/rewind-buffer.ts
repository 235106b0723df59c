import { type InputVideoTrack, VideoSampleSink } from 'mediabunny';
import { copyFrame, type FrameCopy } from './frame-copy.ts';

/** However small a film's frames are, a jump must not decode more of them than this. */
const LONGEST_STRETCH_SECONDS = 2;
/** Enough to learn a film's frame rate from. */
const PROBED_PACKETS = 60;
const MICROSECOND = 1e-6;

interface Reading {
  copies: FrameCopy[];
  done?: Promise<void>;
}

/**
 * The frames for a reader who goes backwards. Decoders only go forwards, and from a key frame: so a stretch of frames
 * is decoded at once and kept, and the stretch before it is read while it is used up.
 *
 *     film      K … |--- being read ---|--- kept ---| spare again …
 *     asked for                                   ← ^ time
 */
export class RewindBuffer {
  readonly #track: InputVideoTrack;
  #limit = 0;
  /** In order of time. */
  #kept: FrameCopy[] = [];
  /** Up to here the last of them is shown. */
  #until = 0;
  #reading: Reading | null = null;
  #spare: ArrayBuffer[] = [];
  #hasReachedStart = false;
  #stretchSeconds = 0;
  #bytesPerSecond: Promise<number> | undefined;

  constructor(track: InputVideoTrack) {
    this.#track = track;
  }

  get bytes(): number {
    const used = [...this.#kept, ...(this.#reading?.copies ?? [])].map(({ data }) => data);
    return [...used, ...this.#spare].reduce((sum, { byteLength }) => sum + byteLength, 0);
  }

  get isInUse(): boolean {
    return this.#kept.length > 0 || this.#reading !== null;
  }

  /** What is needed last goes first. */
  keepWithin(limit: number): void {
    this.#limit = limit;
    const early = this.#reading?.copies ?? [];
    while (this.bytes > limit && this.#spare.length + early.length + this.#kept.length > 1) {
      if (this.#spare.pop() || early.shift()) continue;
      this.#kept.shift();
      // What is being read would no longer join the rest.
      this.#reading = null;
    }
  }

  holds(time: number): boolean {
    return this.#from <= time && time < this.#until;
  }

  /** Good until the next call. Null before the film's first frame, and where it can't be decoded. */
  async frameAt(time: number): Promise<FrameCopy | null> {
    const isBeingRead = time < this.#from && time >= this.#from - this.#stretchSeconds;
    if (isBeingRead) await this.#reading?.done;
    const isGoingOn = this.holds(time);
    if (!isGoingOn) {
      this.#letGoFrom(0);
      this.#until = time + MICROSECOND;
      await this.#readUpTo(this.#until);
    }
    this.#letGoFrom(this.#kept.findLastIndex(({ timestamp }) => timestamp <= time) + 1);
    // Not after a jump: a dragged playhead is somewhere else before the frames are there.
    const isRunningOut = isGoingOn && time - this.#from < this.#stretchSeconds;
    if (isRunningOut && !this.#reading && !this.#hasReachedStart) void this.#readUpTo(this.#from);
    return this.#kept.at(-1) ?? null;
  }

  clear(): void {
    this.#reading = null;
    this.#kept = [];
    this.#spare = [];
  }

  get #from(): number {
    return this.#kept[0]?.timestamp ?? Number.POSITIVE_INFINITY;
  }

  #letGoFrom(index: number): void {
    const passed = this.#kept.splice(index);
    this.#until = passed[0]?.timestamp ?? this.#until;
    this.#spare.push(...passed.map(({ data }) => data));
  }

  /** In place of any reading under way. */
  #readUpTo(end: number): Promise<void> {
    const reading: Reading = { copies: [] };
    this.#reading = reading;
    reading.done = this.#decode(reading, end)
      .catch(() => {
        reading.copies = [];
      })
      .then(() => {
        if (this.#reading !== reading) return;
        this.#reading = null;
        this.#hasReachedStart = reading.copies.length === 0;
        this.#kept = [...reading.copies, ...this.#kept];
      });
    return reading.done;
  }

  async #decode(reading: Reading, end: number): Promise<void> {
    this.#bytesPerSecond ??= measure(this.#track);
    const bytesPerSecond = await this.#bytesPerSecond;
    this.#stretchSeconds = Math.min(LONGEST_STRETCH_SECONDS, this.#limit / 2 / bytesPerSecond);
    for await (const sample of new VideoSampleSink(this.#track).samples(end - this.#stretchSeconds, end)) {
      if (this.#reading !== reading) return sample.close();
      reading.copies.push(await copyFrame(sample, this.#spare.pop()));
      this.keepWithin(this.#limit);
    }
  }
}

/** What a second of decoded film weighs, if it has the usual one and a half bytes a pixel. */
async function measure(track: InputVideoTrack): Promise<number> {
  const { averagePacketRate } = await track.computePacketStats(PROBED_PACKETS);
  return (averagePacketRate || 1) * (await track.getCodedWidth()) * (await track.getCodedHeight()) * 1.5;
}
