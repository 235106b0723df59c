import { type InputVideoTrack, type VideoSample, VideoSampleSink } from 'mediabunny';
import { type DecodedVideoFrame, LaneFrame } from './decoded-frame.ts';
import { RewindBuffer } from './rewind-buffer.ts';

/** Some containers write times in whole milliseconds: a frame due at 66.67 ms stands at 67. */
const ROUNDING_SECONDS = 0.001;
/** A jump further ahead than this looks for the next key frame instead of decoding all that lies between. */
const SEEK_AHEAD_SECONDS = 2;
/** A backward reader who jumps further ahead than this is about to go backwards from there. */
const STEP_AHEAD_SECONDS = 0.5;

/**
 * One decoder walking forward through a film for one reader, always one frame ahead:
 *
 *     film      … |--- current ---|--- next ---| …
 *     asked for          ^ time
 *
 * The current frame is shown until the next one begins, so gaps and the film's end need no second look.
 */
export class FrameLane {
  lastUsed = 0;
  /** Serves the steps of a reader who goes backwards. */
  readonly rewind: RewindBuffer;
  readonly #sink: VideoSampleSink;
  readonly #spareCanvases: OffscreenCanvas[] = [];
  #samples: AsyncGenerator<VideoSample, void, unknown> | null = null;
  #current: LaneFrame | null = null;
  /** From this time on the current frame is the right one: where it was sought, or where it begins. */
  #currentFrom = 0;
  #next: Promise<LaneFrame | null> = Promise.resolve(null);
  /** The last two frames handed out: a reader may still be drawing the former while it waits for the latter. */
  #onLoan: LaneFrame[] = [];
  #requests = 0;
  #answers = 0;
  #tail: Promise<unknown> = Promise.resolve();
  #closed = false;

  constructor(track: InputVideoTrack) {
    this.#sink = new VideoSampleSink(track);
    this.rewind = new RewindBuffer(track);
  }

  get isDecoding(): boolean {
    return this.#samples !== null;
  }

  get hasFrame(): boolean {
    return this.#current !== null;
  }

  /** Somebody waits for a frame. */
  get isAwaited(): boolean {
    return this.#answers < this.#requests;
  }

  /** The frame shown at a source time in seconds. Of several requests that wait, only the latest is decoded. */
  frameAt(time: number, isBackwards = false): Promise<DecodedVideoFrame | null> {
    const request = ++this.#requests;
    const answer = this.#tail.then(async () => {
      const overtaken = request !== this.#requests && this.#current !== null;
      const due = time + ROUNDING_SECONDS;
      const isThere =
        overtaken || (isBackwards && (await this.#moveBackTo(due))) || (await this.#moveTo(due));
      return isThere ? this.#lend() : null;
    });
    this.#tail = answer
      .catch(() => {})
      .finally(() => {
        this.#answers++;
      });
    return answer;
  }

  /** Ends the decoder until the next request. Frames on loan stay. */
  rest(): void {
    this.#stop();
  }

  /** Frames on loan end too. */
  close(): void {
    this.#closed = true;
    this.#stop();
    this.rewind.clear();
    for (const frame of this.#onLoan) frame.close();
    if (this.#current && !this.#onLoan.includes(this.#current)) this.#current.close();
    this.#onLoan = [];
    this.#current = null;
  }

  /** Makes the frame shown at the time the current one; false when there is none or it can't be decoded. */
  async #moveTo(time: number): Promise<boolean> {
    while (this.#current && time >= this.#currentFrom) {
      const next = await this.#next;
      if (this.#closed || !this.#samples) break;
      if (!next || time < next.timestamp) return true;
      if (time >= this.#current.timestamp + SEEK_AHEAD_SECONDS) break;
      this.#show(next, next.timestamp);
    }
    return !this.#closed && this.#seek(time);
  }

  /** False for a step ahead, which the decoder does better. */
  async #moveBackTo(time: number): Promise<boolean> {
    const step = time - this.#currentFrom;
    const isAhead = this.#current && step >= 0 && step < STEP_AHEAD_SECONDS && !this.rewind.holds(time);
    if (isAhead || this.#closed) {
      this.rewind.clear();
      return false;
    }
    this.#stop();
    const copy = await this.rewind.frameAt(time);
    if (!copy || this.#closed) return false;
    const { timestamp } = copy;
    if (timestamp !== this.#current?.timestamp)
      this.#show(new LaneFrame(copy.toSample(), this.#spareCanvases), timestamp);
    return true;
  }

  async #seek(time: number): Promise<boolean> {
    this.#stop();
    this.#samples = this.#sink.samples(time);
    this.#next = this.#pull();
    const first = await this.#next;
    if (!first || this.#closed) {
      this.#samples = null;
      return false;
    }
    this.#show(first, Math.min(time, first.timestamp));
    return true;
  }

  #show(frame: LaneFrame, from: number): void {
    if (this.#current && !this.#onLoan.includes(this.#current)) this.#current.close();
    this.#current = frame;
    this.#currentFrom = from;
    this.#next = this.#pull();
  }

  /** Null at the film's end, and when decoding fails: then the samples are gone as well. */
  async #pull(): Promise<LaneFrame | null> {
    const samples = this.#samples;
    if (!samples) return null;
    try {
      const { value } = await samples.next();
      if (!value) return null;
      if (samples === this.#samples) return new LaneFrame(value, this.#spareCanvases);
      value.close();
    } catch {
      if (samples === this.#samples) this.#samples = null;
    }
    return null;
  }

  #lend(): DecodedVideoFrame | null {
    const frame = this.#current;
    if (frame && this.#onLoan.at(-1) !== frame) {
      this.#onLoan.push(frame);
      if (this.#onLoan.length > 2) this.#onLoan.shift()?.close();
    }
    return frame;
  }

  #stop(): void {
    const next = this.#next;
    void next.then((frame) => frame?.close());
    this.#next = Promise.resolve(null);
    void this.#samples?.return();
    this.#samples = null;
  }
}
