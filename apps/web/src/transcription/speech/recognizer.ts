import {
  type AutomaticSpeechRecognitionPipeline,
  env,
  type ProgressInfo,
  pipeline,
  Tensor,
  type WhisperTokenizer,
} from '@huggingface/transformers';
import { withBasePath } from '../../lib/base-path.ts';
import { findLanguage } from './find-language.ts';
import type { ModelSource, TranscriptionResult } from './messages.ts';
import { type Answer, hearInWindows } from './windows.ts';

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
  #signal?: AbortSignal;
  /** What the model wrote for the last window. */
  #tokens: readonly number[] = [];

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
    try {
      const options = { device, dtype, progress_callback };
      return new Recognizer(await pipeline('automatic-speech-recognition', modelId, options));
    } catch (error) {
      if (/failed to fetch|network error/i.test(String(error))) {
        throw new Error('인터넷에서 모델을 내려받지 못했어요', { cause: error });
      }
      if (/create a session|JSON/.test(String(error))) await forgetDownload(modelId);
      throw error;
    }
  }

  /** The pipeline knows neither cancelling nor progress: both hang on the calls it makes to its model. */
  private constructor(pipe: AutomaticSpeechRecognitionPipeline) {
    this.#pipe = pipe;
    const { model } = pipe;
    const [forward, generate] = [model.forward.bind(model), model.generate.bind(model)];
    model.forward = async (inputs) => {
      await nextTask();
      this.#signal?.throwIfAborted();
      return forward(inputs);
    };
    model.generate = async (options) => {
      const output = await generate(options);
      const sequences = ('sequences' in output ? output.sequences : output) as Tensor;
      this.#tokens = sequences.tolist()[0].map(Number);
      return output;
    };
  }

  /** Fails with the signal's reason when it is cancelled. */
  async transcribe(run: Run): Promise<TranscriptionResult> {
    this.#signal = run.signal;
    run.onProgress(0);
    const language =
      run.language === 'auto' ? await this.#detectLanguage(run.audio).catch(() => undefined) : run.language;
    const byWord = this.#timesWords() ? await this.#pass(run, language, 'word').catch(() => null) : null;
    const { sentences, words } = byWord?.words.length ? byWord : await this.#pass(run, language, true);
    const result = { text: sentences.map(({ text }) => text).join(''), language: language ?? 'en' };
    return words.length > 0 ? { ...result, segments: words, words } : { ...result, segments: sentences };
  }

  /** A model without these outputs would fail at words only after a whole window. */
  #timesWords(): boolean {
    const outputs: string[] = this.#pipe.model.sessions.decoder_model_merged?.outputNames ?? [];
    return outputs.some((name) => name.startsWith('cross_attentions.'));
  }

  async #pass({ audio, signal, onProgress }: Run, language: string | undefined, times: 'word' | true) {
    signal.throwIfAborted();
    const hear = async (window: Float32Array): Promise<Answer> => {
      const { chunks = [] } = await this.#pipe(window, {
        return_timestamps: times,
        max_new_tokens: MOST_TOKENS,
        ...(language && { language }),
      });
      const words = chunks.map(({ text, timestamp: [start, end] }) => ({ text, start, end: end ?? start }));
      return { ...this.#readAnswer(), words: times === 'word' ? words : [] };
    };
    return hearInWindows({ audio, hear, onProgress });
  }

  /** Each sentence stands between two marks of time. */
  #readAnswer(): Omit<Answer, 'words'> {
    const tokens = this.#tokens;
    const tokenizer = this.#pipe.tokenizer as WhisperTokenizer;
    const firstMark = tokenizer.timestamp_begin;
    const marks = tokens.flatMap((token, index) =>
      token < firstMark ? [] : { index, seconds: (token - firstMark) / 50 },
    );
    const sentences = marks.flatMap(({ index, seconds: start }, mark) => {
      const next = marks[mark + 1];
      const said = tokens.slice(index + 1, next?.index);
      const text = said.length > 0 ? tokenizer.decode(said, { skip_special_tokens: true }) : '';
      return text.trim() ? { text, start, end: next?.seconds } : [];
    });
    return { sentences, isComplete: tokenizer.decode(tokens.slice(-1)) === '<|endoftext|>' };
  }

  async #detectLanguage(audio: Float32Array): Promise<string | undefined> {
    const { model, processor } = this.#pipe;
    const settings = (model.generation_config ?? {}) as GenerationSettings;
    const { is_multilingual, lang_to_id, decoder_start_token_id: start } = settings;
    if (!is_multilingual || !lang_to_id || start === undefined) return undefined;
    const decoder_input_ids = new Tensor('int64', [BigInt(start)], [1, 1]);
    return findLanguage(audio, async (window) => {
      const { input_features } = await processor(window);
      const { logits } = await model({ input_features, decoder_input_ids });
      // The language is the first token that the model writes.
      const row = logits.to('float32').data.slice(-logits.dims.at(-1));
      const odds = Object.entries(lang_to_id).map(([token, id]) => ({ token, odds: Math.exp(row[id]) }));
      const likeliest = odds.reduce((best, next) => (next.odds > best.odds ? next : best));
      return {
        language: likeliest.token.slice('<|'.length, -'|>'.length),
        share: likeliest.odds / odds.reduce((sum, { odds }) => sum + odds, 0),
      };
    });
  }
}

/** Lets a message in: the model's steps alone never leave the task they began in. */
const nextTask = () => new Promise((resolve) => setTimeout(resolve));

/** A damaged file would stay in the cache and fail every load. */
async function forgetDownload(modelId: string): Promise<void> {
  const cache = await caches.open(env.cacheKey);
  const kept = (await cache.keys()).filter(({ url }) => url.includes(`/${modelId}/`));
  await Promise.all(kept.map((request) => cache.delete(request)));
}
