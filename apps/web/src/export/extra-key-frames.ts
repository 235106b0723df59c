import { canEncodeVideo, type EncodedPacket } from 'mediabunny';
import type { CanvasSize } from '../model/project/types.ts';

/** Extra key frames come this often at most, and take no more than this share of the bitrate. */
const SHORTEST_SECONDS = 0.2;
const BITRATE_SHARE = 0.05;

/** Without a hardware encoder, Chromium uses its own, which leaves specks in H.264 films. */
export const leavesSpecks = async ({ width, height }: CanvasSize): Promise<boolean> =>
  !(await canEncodeVideo('avc', { width, height, hardwareAcceleration: 'prefer-hardware' }));

/**
 * Chromium's own H.264 encoder takes parts for a still background that change their colour but not their brightness.
 * Specks of earlier pictures stay there until the next key frame. They show in smooth pictures, whose key frames are
 * small enough to come often.
 */
export class ExtraKeyFrames {
  readonly #bitrate: number;
  #next = Number.POSITIVE_INFINITY;
  /** Bytes of the frames since the last key frame, less its own: a picture that stands still needs no other. */
  #changes = 0;

  constructor(bitrate: number) {
    this.#bitrate = bitrate;
  }

  readonly note = ({ type, timestamp, byteLength }: EncodedPacket): void => {
    if (type === 'delta') {
      this.#changes += byteLength;
      return;
    }
    this.#changes = -byteLength;
    this.#next = timestamp + Math.max(SHORTEST_SECONDS, (8 * byteLength) / (BITRATE_SHARE * this.#bitrate));
  };

  /** Says yes once; the encoder's key frame then starts the next wait. */
  isDue(timestamp: number): boolean {
    if (timestamp < this.#next || this.#changes < 0) return false;
    this.#next = Number.POSITIVE_INFINITY;
    return true;
  }
}
