import { ALL_FORMATS, BlobSource, Input, type InputVideoTrack, VideoSampleSink } from 'mediabunny';
import { leftBehind } from '../lib/left-behind.ts';
import type { DecodedVideoFrame } from './decoded-frame.ts';
import { FrameLane } from './frame-lane.ts';

export type { DecodedVideoFrame } from './decoded-frame.ts';

const SWEEP_EVERY_MS = 2000;
/** Readers that name themselves come and go with their clips; the unnamed one stays longer. */
const NAMED_IDLE_MS = 8000;
const UNNAMED_IDLE_MS = 16000;
/**
 * A decoder of a film in full HD takes some 40 MB, and a playhead that is dragged over a film in hundreds of pieces starts
 * one for each. So of many, those that were left a moment ago rest.
 */
const MANY_DECODERS = 8;
const LEFT_MS = 500;

interface OpenFilm {
  readonly input: Input;
  readonly videoTrack: InputVideoTrack;
}

interface FrameRequest {
  readonly mediaId: string;
  readonly file: File;
  /** Seconds of the source. */
  readonly time: number;
  /** Whoever reads on its own (a clip, a tool, an export) names itself and gets a decoder of its own. */
  readonly requesterId?: string;
}

/**
 * The page's one source of film pictures: one demuxer per film, one decoder per film and reader.
 *
 * A frame may be drawn until its reader has the next but one: by then the decoder has taken it back.
 */
export class VideoCache {
  readonly #films = new Map<string, Promise<OpenFilm>>();
  /** Film → reader → its decoder. */
  readonly #lanes = new Map<string, Map<string, FrameLane>>();
  #lastSweep = 0;

  /** Fails when the film can't be opened; null when this one frame can't be decoded. */
  async getFrameAt({
    mediaId,
    file,
    time,
    requesterId = '',
  }: FrameRequest): Promise<DecodedVideoFrame | null> {
    const opening = this.#open(mediaId, file);
    const film = await opening;
    // Removed while it was opening.
    if (this.#films.get(mediaId) !== opening) return null;
    const lane = this.#lane(mediaId, requesterId, film);
    if (!lane.isDecoding) this.#makeRoom();
    lane.lastUsed = Date.now();
    this.#sweep(lane.lastUsed);
    return lane.frameAt(time);
  }

  /** For readers who know that they are done; the others are found idle after a while. */
  closeReader({ mediaId, requesterId }: { mediaId: string; requesterId: string }): void {
    const readers = this.#lanes.get(mediaId);
    readers?.get(requesterId)?.close();
    readers?.delete(requesterId);
  }

  clearVideo({ mediaId }: { mediaId: string }): void {
    for (const lane of this.#lanes.get(mediaId)?.values() ?? []) lane.close();
    this.#lanes.delete(mediaId);
    const film = this.#films.get(mediaId);
    this.#films.delete(mediaId);
    film?.then(({ input }) => input.dispose()).catch(() => {});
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

  /** All who ask while a film is opening share the one attempt; a failed one is forgotten, so the next asks anew. */
  #open(mediaId: string, file: File): Promise<OpenFilm> {
    const known = this.#films.get(mediaId);
    if (known) return known;
    const opening = openFilm(file);
    this.#films.set(mediaId, opening);
    opening.catch(() => {
      if (this.#films.get(mediaId) === opening) this.#films.delete(mediaId);
    });
    return opening;
  }

  #lane(mediaId: string, requesterId: string, { videoTrack }: OpenFilm): FrameLane {
    const readers = this.#lanes.get(mediaId) ?? new Map<string, FrameLane>();
    this.#lanes.set(mediaId, readers);
    const lane = readers.get(requesterId) ?? new FrameLane(new VideoSampleSink(videoTrack));
    readers.set(requesterId, lane);
    return lane;
  }

  #allLanes(): FrameLane[] {
    return [...this.#lanes.values()].flatMap((readers) => [...readers.values()]);
  }

  #makeRoom(): void {
    const decoding = this.#allLanes().filter((lane) => lane.isDecoding);
    for (const lane of leftBehind(decoding, { enough: MANY_DECODERS - 1, idleMs: LEFT_MS })) {
      if (!lane.isAwaited) lane.rest();
    }
  }

  #sweep(now: number): void {
    if (now - this.#lastSweep < SWEEP_EVERY_MS) return;
    this.#lastSweep = now;
    for (const readers of this.#lanes.values()) {
      for (const [requesterId, lane] of readers) {
        const idleMs = requesterId ? NAMED_IDLE_MS : UNNAMED_IDLE_MS;
        if (lane.isAwaited || now - lane.lastUsed < idleMs) continue;
        lane.close();
        readers.delete(requesterId);
      }
    }
  }
}

async function openFilm(file: File): Promise<OpenFilm> {
  const input = new Input({ source: new BlobSource(file), formats: ALL_FORMATS });
  try {
    const videoTrack = await input.getPrimaryVideoTrack();
    if (!videoTrack) throw new Error('No video track found');
    if (!(await videoTrack.canDecode())) throw new Error('Video codec not supported for decoding');
    return { input, videoTrack };
  } catch (error) {
    input.dispose();
    throw error;
  }
}

export const videoCache = new VideoCache();
