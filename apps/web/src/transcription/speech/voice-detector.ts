import { InferenceSession, Tensor } from 'onnxruntime-web/webgpu';
import { withBasePath } from '../../lib/base-path.ts';
import { DEFAULT_TRANSCRIPTION_SAMPLE_RATE as RATE } from './models.ts';

const FRAME = 512;
/** The model also gets the end of the frame before. */
const OVERLAP = 64;
/** Frames, 10 s. After long music the model would miss a first sentence, so it begins afresh with each piece. */
const PIECE = 320;

export const FRAMES_PER_SECOND = RATE / FRAME;

/** A small model that tells voices from music, noise and quiet. */
export class VoiceDetector {
  readonly #session: InferenceSession;

  static async load(): Promise<VoiceDetector> {
    const options = { executionProviders: ['wasm'] };
    return new VoiceDetector(await InferenceSession.create(withBasePath('/models/voice.onnx'), options));
  }

  private constructor(session: InferenceSession) {
    this.#session = session;
  }

  /** For each frame, how likely it is that someone speaks. All pieces are heard side by side. */
  async hear(audio: Float32Array, onFrame: () => Promise<void>): Promise<Float32Array> {
    const pieces = Math.ceil(audio.length / (PIECE * FRAME));
    const odds = new Float32Array(pieces * PIECE);
    const sr = new Tensor('int64', [BigInt(RATE)], []);
    let state = new Tensor('float32', new Float32Array(2 * pieces * 128), [2, pieces, 128]);
    for (let frame = 0; frame < PIECE; frame++) {
      await onFrame();
      const width = OVERLAP + FRAME;
      const input = new Float32Array(pieces * width);
      for (let piece = 0; piece < pieces; piece++) {
        const at = (piece * PIECE + frame) * FRAME - OVERLAP;
        input.set(audio.subarray(Math.max(0, at), at + width), piece * width + Math.max(0, -at));
      }
      const { output, stateN } = await this.#session.run({
        input: new Tensor('float32', input, [pieces, width]),
        state,
        sr,
      });
      state = stateN as typeof state;
      for (let piece = 0; piece < pieces; piece++) odds[piece * PIECE + frame] = Number(output?.data[piece]);
    }
    return odds.subarray(0, Math.floor(audio.length / FRAME));
  }
}
