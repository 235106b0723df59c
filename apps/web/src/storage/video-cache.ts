import { ALL_FORMATS, BlobSource, Input, type InputVideoTrack } from 'mediabunny';
import { leftBehind } from '../lib/left-behind.ts';
import type { DecodedVideoFrame } from './decoded-frame.ts';
import { getFilmTrack } from './film-track.ts';
import { FrameLane } from './frame-lane.ts';

export type { DecodedVideoFrame } from './decoded-frame.ts';

const SWEEP_EVERY_MS = 2000;
/** Readers that name themselves come and go with their clips; the unnamed one stays longer. */
const NAMED_IDLE_MS = 8000;
const UNNAMED_IDLE_MS = 16000;
/**
 * A decoder of a film in full HD takes some 40 MB, and a playhead that is dragged over a film in hundreds of pieces starts
 * one for each. So those that were left a moment ago rest, but for as many as a frame may show at once.
 */
const MANY_DECODERS = 16;
const LEFT_MS = 500;
/** Shared by all who read backwards; with the frames that they have on loan, it stays below 300 MB. */
const REWIND_BYTES = 280e6;
const REWIND_LEFT_MS = 2000;

interface OpenFilm {
  readonly input: Input;
  readonly videoTrack: InputVideoTrack;
}

interface Film {
  readonly file: File;
  readonly opened: Promise<OpenFilm>;
  /** By reader. */
  readonly lanes: Map<string, FrameLane>;
}

interface FrameRequest {
  readonly mediaId: string;
  readonly file: File;
  /** Seconds of the source. */
  readonly time: number;
  /** The asset's: `time` counts from it, while frames keep the file's own times. */
  readonly firstTimestamp?: number;
  /** Whoever reads on its own (a clip, a tool, an export) names itself and gets a decoder of its own. */
  readonly requesterId?: string;
  /** The reader will ask for earlier and earlier times. */
  readonly isBackwards?: boolean;
}

/**
 * The page's one source of film pictures: one demuxer per film, one decoder per film and reader.
 *
 * A frame may be drawn until its reader has the next but one: by then the decoder has taken it back.
 */
export class VideoCache {
  readonly #films = new Map<string, Film>();
  readonly #rewindBytes: number;
  #lastSweep = 0;

  constructor({ rewindBytes = REWIND_BYTES } = {}) {
    this.#rewindBytes = rewindBytes;
  }

  /** Fails when the film can't be opened; null when this one frame can't be decoded. */
  async getFrameAt({
    mediaId,
    file,
    time,
    firstTimestamp = 0,
    requesterId = '',
    isBackwards = false,
  }: FrameRequest): Promise<DecodedVideoFrame | null> {
    const film = this.#open(mediaId, file);
    const { videoTrack } = await film.opened;
    // Removed while it was opening.
    if (this.#films.get(mediaId) !== film) return null;
    const lane = film.lanes.get(requesterId) ?? new FrameLane(videoTrack);
    film.lanes.set(requesterId, lane);
    if (!lane.isDecoding) this.#makeRoom();
    lane.lastUsed = Date.now();
    this.#sweep(lane.lastUsed);
    if (isBackwards) this.#shareRewindRoom(lane);
    else lane.rewind.clear();
    return lane.frameAt(firstTimestamp + time, isBackwards);
  }

  /** For readers who know that they are done; the others are found idle after a while. */
  closeReader({ mediaId, requesterId }: { mediaId: string; requesterId: string }): void {
    const lanes = this.#films.get(mediaId)?.lanes;
    lanes?.get(requesterId)?.close();
    lanes?.delete(requesterId);
  }

  clearVideo({ mediaId }: { mediaId: string }): void {
    const film = this.#films.get(mediaId);
    this.#films.delete(mediaId);
    for (const lane of film?.lanes.values() ?? []) lane.close();
    film?.opened.then(({ input }) => input.dispose()).catch(() => {});
  }

  clearAll(): void {
    for (const mediaId of [...this.#films.keys()]) this.clearVideo({ mediaId });
  }

  getStats(): { totalSinks: number; activeSinks: number; cachedFrames: number } {
    const lanes = this.#allLanes();
    return {
      totalSinks: lanes.length,
      activeSinks: lanes.filter((lane) => lane.isDecoding).length,
      cachedFrames: lanes.filter((lane) => lane.hasFrame).length,
    };
  }

  /** What the frames weigh that are kept for reading backwards. */
  getRewindBytes(): number {
    return this.#allLanes().reduce((sum, { rewind }) => sum + rewind.bytes, 0);
  }

  /** All who ask while a film is opening share the one attempt; a failed one is forgotten, so the next asks anew. */
  #open(mediaId: string, file: File): Film {
    const known = this.#films.get(mediaId);
    if (known?.file === file) return known;
    // A film that was just imported moves from its own place to the stored copy.
    this.clearVideo({ mediaId });
    const film: Film = { file, opened: openFilm(file), lanes: new Map() };
    this.#films.set(mediaId, film);
    film.opened.catch(() => {
      if (this.#films.get(mediaId) === film) this.#films.delete(mediaId);
    });
    return film;
  }

  #allLanes(): FrameLane[] {
    return [...this.#films.values()].flatMap(({ lanes }) => [...lanes.values()]);
  }

  #makeRoom(): void {
    const decoding = this.#allLanes().filter((lane) => lane.isDecoding);
    for (const lane of leftBehind(decoding, { enough: MANY_DECODERS - 1, idleMs: LEFT_MS })) {
      if (!lane.isAwaited) lane.rest();
    }
  }

  #shareRewindRoom(asking: FrameLane): void {
    const lanes = this.#allLanes();
    for (const lane of lanes) {
      if (!lane.isAwaited && asking.lastUsed - lane.lastUsed > REWIND_LEFT_MS) lane.rewind.clear();
    }
    const sharing = lanes.filter((lane) => lane === asking || lane.rewind.isInUse);
    for (const { rewind } of sharing) rewind.keepWithin(this.#rewindBytes / sharing.length);
  }

  #sweep(now: number): void {
    if (now - this.#lastSweep < SWEEP_EVERY_MS) return;
    this.#lastSweep = now;
    for (const { lanes } of this.#films.values()) {
      for (const [requesterId, lane] of lanes) {
        const idleMs = requesterId ? NAMED_IDLE_MS : UNNAMED_IDLE_MS;
        if (lane.isAwaited || now - lane.lastUsed < idleMs) continue;
        lane.close();
        lanes.delete(requesterId);
      }
    }
  }
}

async function openFilm(file: File): Promise<OpenFilm> {
  const input = new Input({ source: new BlobSource(file), formats: ALL_FORMATS });
  try {
    const videoTrack = await getFilmTrack(input);
    if (!videoTrack) throw new Error('No video track found');
    if (!(await videoTrack.canDecode())) throw new Error('Video codec not supported for decoding');
    return { input, videoTrack };
  } catch (error) {
    input.dispose();
    throw error;
  }
}

export const videoCache = new VideoCache();
