import {
  type AutomaticSpeechRecognitionPipeline,
  env,
  type ProgressInfo,
  pipeline,
  Tensor,
} from '@huggingface/transformers';
import { withBasePath } from '../../lib/base-path.ts';
import type { TranscriptionSegment } from '../caption-chunks.ts';
import { findSpeech } from './find-speech.ts';
import { hearSpeech } from './hear-speech.ts';
import type { ModelSource, TranscriptionResult } from './messages.ts';
import { VoiceDetector } from './voice-detector.ts';
import { fillWindows, joinPieces, WINDOW } from './windows.ts';

/** Fast speech takes 170 in a window. */
const MOST_TOKENS = 224;

const RUNTIME = withBasePath('/models/onnxruntime/ort-wasm-simd-threaded.asyncify');
Object.assign(env.backends.onnx.wasm ?? {}, {
  wasmPaths: { mjs: `${RUNTIME}.mjs`, wasm: `${RUNTIME}.wasm` },
});
// A kept runtime would outlive the update of the application that it belongs to.
env.useWasmCache = false;

interface Run {
  readonly audio: Float32Array;
  /** A code, or "auto". */
  readonly language: string;
  readonly signal: AbortSignal;
  readonly onProgress: (percent: number) => void;
}

interface GenerationSettings {
  readonly is_multilingual?: boolean;
  /** By token, such as "<|ko|>". */
  readonly lang_to_id?: Record<string, number>;
  readonly decoder_start_token_id?: number;
}

/** A loaded Whisper model. It does one run at a time. */
export class Recognizer {
  readonly #pipe: AutomaticSpeechRecognitionPipeline;
  readonly #voices: VoiceDetector;
  #signal?: AbortSignal;
  /** One for each token. */
  #steps = 0;

  static async load(source: ModelSource, onProgress: (percent: number) => void): Promise<Recognizer> {
    const { hub, modelId, device, dtype } = source;
    env.remoteHost = hub;
    let reported = -1;
    // Summed up file by file, the figure would fall whenever a further file begins.
    const progress_callback = (info: ProgressInfo) => {
      if (info.status !== 'progress_total' || Math.floor(info.progress) <= reported) return;
      reported = Math.floor(info.progress);
      onProgress(reported);
    };
    const voices = await VoiceDetector.load();
    try {
      const options = { device, dtype, progress_callback };
      return new Recognizer(await pipeline('automatic-speech-recognition', modelId, options), voices);
    } catch (error) {
      if (/failed to fetch|network error/i.test(String(error))) {
        throw new Error('인터넷에서 모델을 내려받지 못했어요', { cause: error });
      }
      if (/create a session|JSON/.test(String(error))) await forgetDownload(modelId);
      throw error;
    }
  }

  /** The pipeline knows neither cancelling nor progress: both hang on the calls it makes to its model. */
  private constructor(pipe: AutomaticSpeechRecognitionPipeline, voices: VoiceDetector) {
    this.#pipe = pipe;
    this.#voices = voices;
    const { model, tokenizer } = pipe;
    // A model may write two times with no word between, and the library fails at an empty text.
    const decode = tokenizer.decode.bind(tokenizer);
    tokenizer.decode = (tokens, options) =>
      'length' in tokens && tokens.length === 0 ? '' : decode(tokens, options);
    const forward = model.forward.bind(model);
    model.forward = async (inputs) => {
      this.#steps++;
      await this.#letCancel();
      return forward(inputs);
    };
  }

  /** Fails with the signal's reason when it is cancelled. */
  async transcribe(run: Run): Promise<TranscriptionResult> {
    this.#signal = run.signal;
    run.onProgress(0);
    const odds = await this.#voices.hear(run.audio, () => this.#letCancel());
    const language =
      run.language === 'auto'
        ? await this.#detectLanguage(run.audio, odds).catch(() => undefined)
        : run.language;
    const pass = (times: 'word' | true) => this.#pass({ ...run, odds }, language, times);
    const byWord = this.#timesWords() ? await pass('word').catch(() => null) : null;
    const segments = byWord?.length ? byWord : await pass(true);
    const result = { text: segments.map(({ text }) => text).join(''), language: language ?? 'en', segments };
    return byWord?.length ? { ...result, words: byWord } : result;
  }

  /** A model without these outputs would fail at words only after a whole window. */
  #timesWords(): boolean {
    const outputs: string[] = this.#pipe.model.sessions.decoder_model_merged?.outputNames ?? [];
    return outputs.some((name) => name.startsWith('cross_attentions.'));
  }

  async #pass(run: Run & { odds: Float32Array }, language: string | undefined, times: 'word' | true) {
    run.signal.throwIfAborted();
    const hear = async (window: Float32Array): Promise<TranscriptionSegment[]> => {
      this.#steps = 0;
      const { chunks = [] } = await this.#pipe(window, {
        return_timestamps: times,
        max_new_tokens: MOST_TOKENS,
        ...(language && { language }),
      });
      // The last sentence may break off with the sound. One that the model had to be stopped in repeats itself.
      const latest = this.#steps < MOST_TOKENS ? Infinity : 0;
      const sentences = chunks.filter(({ text }) => text);
      return sentences.map(({ text, timestamp: [start, end] }) => ({ text, start, end: end ?? latest }));
    };
    return hearSpeech({ ...run, hear });
  }

  /** That of the first window: in a first "Hello" alone there would be too little of it. */
  async #detectLanguage(audio: Float32Array, odds: Float32Array): Promise<string | undefined> {
    const { model, processor } = this.#pipe;
    const settings = (model.generation_config ?? {}) as GenerationSettings;
    const { is_multilingual, lang_to_id, decoder_start_token_id: start } = settings;
    const [window] = fillWindows(findSpeech(odds, WINDOW), WINDOW);
    if (!is_multilingual || !lang_to_id || start === undefined || !window) return undefined;
    const { input_features } = await processor(joinPieces(audio, window));
    const decoder_input_ids = new Tensor('int64', [BigInt(start)], [1, 1]);
    const { logits } = await model({ input_features, decoder_input_ids });
    // The language is the first token that the model writes.
    const row = logits.to('float32').data.slice(-logits.dims.at(-1));
    const [likeliest] = Object.entries(lang_to_id).sort(([, a], [, b]) => row[b] - row[a]);
    return likeliest?.[0].slice('<|'.length, -'|>'.length);
  }

  /** The model's steps alone would never leave the task they began in, and no message would come in. */
  async #letCancel(): Promise<void> {
    await new Promise((resolve) => setTimeout(resolve));
    this.#signal?.throwIfAborted();
  }
}

/** A damaged file would stay in the cache and fail every load. */
async function forgetDownload(modelId: string): Promise<void> {
  const cache = await caches.open(env.cacheKey);
  const kept = (await cache.keys()).filter(({ url }) => url.includes(`/${modelId}/`));
  await Promise.all(kept.map((request) => cache.delete(request)));
}
