import { clamp } from '../../lib/numbers.ts';
import {
  addMediaTime,
  clampMediaTime,
  mediaTimeFromSeconds,
  roundFrameTime,
  ZERO_MEDIA_TIME,
} from '../../model/time/media-time.ts';
import type { MediaTime } from '../../model/time/types.ts';
import type { Editor } from '../editor.ts';
import { Observable } from '../observable.ts';

type TimeListener = (time: MediaTime) => void;

/** The display's frames and a clock that never jumps; both are the browser's, except in tests. */
export interface DisplayClock {
  /** Milliseconds. */
  now(): number;
  requestFrame(callback: () => void): number;
  cancelFrame(handle: number): void;
}

export const displayClock: DisplayClock = {
  now: () => performance.now(),
  requestFrame: (callback) => requestAnimationFrame(callback),
  cancelFrame: (handle) => cancelAnimationFrame(handle),
};

/**
 * The playhead, and the clock that moves it.
 *
 * Subscribers hear that playing, volume or a resting playhead changed. What follows the moving playhead registers
 * with `onUpdate` (each frame while playing) and `onSeek` (each jump) instead, and touches only its own element.
 */
export class PlaybackManager extends Observable {
  readonly #editor: Pick<Editor, 'timeline' | 'scenes' | 'project'>;
  readonly #clock: DisplayClock;
  readonly #updateListeners = new Set<TimeListener>();
  readonly #seekListeners = new Set<TimeListener>();
  #currentTime = ZERO_MEDIA_TIME;
  #isPlaying = false;
  #isScrubbing = false;
  #isTimelineBound = false;
  #volume = 1;
  #muted = false;
  /** The last volume above 0: what unmuting brings back. */
  #audibleVolume = 1;
  #frame: number | null = null;
  /** Playing time counts from here, so that it follows the clock however many frames are dropped. */
  #base = { clock: 0, time: ZERO_MEDIA_TIME };

  constructor(editor: Pick<Editor, 'timeline' | 'scenes' | 'project'>, clock = displayClock) {
    super();
    this.#editor = editor;
    this.#clock = clock;
  }

  /** Keeps the playhead within the timeline from now on. */
  bindTimelineScope(): void {
    if (this.#isTimelineBound) return;
    this.#isTimelineBound = true;
    this.#editor.timeline.subscribe(this.#reconcile);
    this.#editor.scenes.subscribe(this.#reconcile);
    this.#reconcile();
  }

  play(): void {
    const duration = this.#editor.timeline.getTotalDuration();
    if (duration <= 0) return;
    if (this.#currentTime >= duration) this.seek({ time: ZERO_MEDIA_TIME });
    this.#isPlaying = true;
    this.#stopClock();
    this.#rebase();
    this.#step();
    this.notify();
  }

  pause(): void {
    this.#isPlaying = false;
    this.#stopClock();
    this.notify();
  }

  toggle(): void {
    if (this.#isPlaying) this.pause();
    else this.play();
  }

  /** Goes to the time as it is, not to a frame start. */
  seek({ time }: { time: MediaTime }): void {
    this.#currentTime = this.#withinTimeline(time);
    if (this.#isPlaying) this.#rebase();
    this.notify();
    this.#tellSeek();
  }

  /** 0 to 1. */
  setVolume(input: { volume: number }): void {
    const volume = clamp({ value: input.volume, min: 0, max: 1 });
    this.#volume = volume;
    this.#muted = volume === 0;
    if (volume > 0) this.#audibleVolume = volume;
    this.notify();
  }

  mute(): void {
    if (this.#volume > 0) this.#audibleVolume = this.#volume;
    this.#muted = true;
    this.#volume = 0;
    this.notify();
  }

  unmute(): void {
    this.#muted = false;
    this.#volume = this.#audibleVolume;
    this.notify();
  }

  toggleMute(): void {
    if (this.#muted) this.unmute();
    else this.mute();
  }

  /** While the user drags the playhead, sound is silent. */
  setScrubbing({ isScrubbing }: { isScrubbing: boolean }): void {
    this.#isScrubbing = isScrubbing;
    this.notify();
  }

  getIsPlaying(): boolean {
    return this.#isPlaying;
  }

  getCurrentTime(): MediaTime {
    return this.#currentTime;
  }

  getVolume(): number {
    return this.#volume;
  }

  isMuted(): boolean {
    return this.#muted;
  }

  getIsScrubbing(): boolean {
    return this.#isScrubbing;
  }

  readonly onUpdate = (listener: TimeListener): (() => void) => register(this.#updateListeners, listener);
  readonly onSeek = (listener: TimeListener): (() => void) => register(this.#seekListeners, listener);

  readonly #step = (): void => {
    this.#frame = null;
    if (!this.#isPlaying) return;
    const seconds = (this.#clock.now() - this.#base.clock) / 1000;
    const exact = addMediaTime({ a: this.#base.time, b: mediaTimeFromSeconds({ seconds }) });
    const time = roundFrameTime({ time: exact, fps: this.#editor.project.getActive().settings.fps });
    const duration = this.#editor.timeline.getTotalDuration();
    if (time >= duration) {
      this.pause();
      this.#currentTime = duration;
      this.notify();
      this.#tellSeek();
      return;
    }
    this.#currentTime = time;
    for (const listener of this.#updateListeners) listener(time);
    this.#frame = this.#clock.requestFrame(this.#step);
  };

  /** An edit can leave the playhead beyond the new end. */
  readonly #reconcile = (): void => {
    const time = this.#withinTimeline(this.#currentTime);
    const hasMoved = time !== this.#currentTime;
    const hasEnded = this.#isPlaying && time >= this.#editor.timeline.getTotalDuration();
    if (!hasMoved && !hasEnded) return;
    if (hasEnded) {
      this.#isPlaying = false;
      this.#stopClock();
    }
    this.#currentTime = time;
    this.notify();
    if (hasMoved) this.#tellSeek();
  };

  #withinTimeline(time: MediaTime): MediaTime {
    return clampMediaTime({ time, min: ZERO_MEDIA_TIME, max: this.#editor.timeline.getTotalDuration() });
  }

  #rebase(): void {
    this.#base = { clock: this.#clock.now(), time: this.#currentTime };
  }

  #stopClock(): void {
    if (this.#frame !== null) this.#clock.cancelFrame(this.#frame);
    this.#frame = null;
  }

  #tellSeek(): void {
    for (const listener of this.#seekListeners) listener(this.#currentTime);
  }
}

function register(listeners: Set<TimeListener>, listener: TimeListener): () => void {
  listeners.add(listener);
  return () => {
    listeners.delete(listener);
  };
}
