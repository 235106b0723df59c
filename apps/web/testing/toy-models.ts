/** Tiny stand-ins for the speech and the shot model, which the real runtimes load and run as they would those. */
import { floats, input, integers, model, output, step, TYPE } from './onnx.ts';

const upTo = (count: number) => [...Array(count).keys()];

/** How likely a frame is a transition: by how much it differs from the next. */
export const toyShotModel = () =>
  model(
    input('frames', TYPE.uint8, [1, 100, 27, 48, 3]),
    output('likelihood', TYPE.float, [1, 100]),
    integers(
      'following',
      upTo(100).map((frame) => Math.min(99, frame + 1)),
    ),
    floats('gain', [], [1 / 40]),
    floats('one', [], [1]),
    step('now', 'Cast', ['frames'], { to: TYPE.float }),
    step('next', 'Gather', ['now', 'following'], { axis: 1 }),
    step('change', 'Sub', ['next', 'now']),
    step('size', 'Abs', ['change']),
    step('mean', 'ReduceMean', ['size'], { axes: [2, 3, 4], keepdims: 0 }),
    step('scaled', 'Mul', ['mean', 'gain']),
    step('likelihood', 'Min', ['scaled', 'one']),
  );

/** What the speech model hears from 6 to 10 s of a window, a token each second: Korean in a dull voice, English in a bright one. */
const SAID = { ko: [' 안녕하세요', ' 오늘은', ' 맑아요', '.'], en: [' Hello', ' bright', ' world', '!'] };

const WORDS = [...SAID.ko, ...SAID.en];
const SPECIAL = ['endoftext', 'startoftranscript', 'en', 'ko', 'transcribe', 'notimestamps'];
const MARKS = [...SPECIAL, ...upTo(1501).map((index) => (index * 0.02).toFixed(2))].map(
  (name) => `<|${name}|>`,
);
const TOKENS = [...WORDS, ...MARKS];
const idOf = (mark: string) => TOKENS.indexOf(`<|${mark}|>`);

/** The pitch: the upper half of the bands less the lower. */
const encoder = () =>
  model(
    input('input_features', TYPE.float, ['batch', 80, 3000]),
    output('last_hidden_state', TYPE.float, ['batch', 1, 1]),
    floats(
      'tilt',
      [1, 80],
      upTo(80).map((band) => (band < 40 ? -1 : 1) / 40),
    ),
    step('peaks', 'ReduceMax', ['input_features'], { axes: [2] }),
    step('last_hidden_state', 'MatMul', ['tilt', 'peaks']),
  );

/** For each token, the one that follows it. A sentence that ends where it began follows itself, without end. */
function successors(language: keyof typeof SAID, { isStuck, isWordless, isOpen }: SpeechModel) {
  const [begin, end] = isStuck ? ['0.00', '0.00'] : ['6.00', '10.00'];
  const otherLanguage = language === 'ko' ? 'en' : 'ko';
  const said = isWordless ? [idOf(otherLanguage)] : SAID[language].map((word) => TOKENS.indexOf(word));
  const line = [
    ...['startoftranscript', language, 'transcribe', begin].map(idOf),
    ...said,
    ...(isOpen ? [] : [idOf(end)]),
  ];
  const next = (id: number) => (line.includes(id) ? line[line.indexOf(id) + 1] : undefined);
  return floats(
    language,
    [TOKENS.length, 1],
    TOKENS.map((_, id) => next(id) ?? idOf('endoftext')),
  );
}

/** Each token attends to its own moment, of 1500 in a window. */
function attention() {
  const marked = { [idOf('6.00')]: 275, [idOf('10.00')]: 525 };
  const moments = TOKENS.map((_, id) => (id < WORDS.length ? 325 + 50 * (id % 4) : (marked[id] ?? 0)));
  return [
    output('cross_attentions.0', TYPE.float, ['batch', 1, 'length', 1500]),
    floats('moments', [TOKENS.length, 1], moments),
    floats('window', [1500], upTo(1500)),
    floats('falloff', [], [-0.02]),
    integers('headAxis', [1]),
    step('moment', 'Gather', ['moments', 'input_ids']),
    step('offset', 'Sub', ['moment', 'window']),
    step('distance', 'Abs', ['offset']),
    step('exponent', 'Mul', ['distance', 'falloff']),
    step('weight', 'Exp', ['exponent']),
    step('cross_attentions.0', 'Unsqueeze', ['weight', 'headAxis']),
  ];
}

interface SpeechModel {
  readonly timesWords: boolean;
  /** It repeats one sentence at time 0. */
  readonly isStuck?: boolean;
  /** Between its times stands no word, but the name of a language. */
  readonly isWordless?: boolean;
  /** Its sentence breaks off with the sound. */
  readonly isOpen?: boolean;
}

const decoder = (kind: SpeechModel) =>
  model(
    input('input_ids', TYPE.int64, ['batch', 'length']),
    input('encoder_hidden_states', TYPE.float, ['batch', 1, 1]),
    output('logits', TYPE.float, ['batch', 'length', TOKENS.length]),
    successors('ko', kind),
    successors('en', kind),
    floats('ids', [TOKENS.length], upTo(TOKENS.length)),
    floats('middlePitch', [], [-0.7]),
    floats('certainty', [], [30]),
    step('isHigh', 'Greater', ['encoder_hidden_states', 'middlePitch']),
    step('nextKorean', 'Gather', ['ko', 'input_ids']),
    step('nextEnglish', 'Gather', ['en', 'input_ids']),
    step('next', 'Where', ['isHigh', 'nextEnglish', 'nextKorean']),
    step('isNext', 'Equal', ['next', 'ids']),
    step('oneHot', 'Cast', ['isNext'], { to: TYPE.float }),
    step('logits', 'Mul', ['oneHot', 'certainty']),
    ...(kind.timesWords ? attention() : []),
  );

/** The tokenizer writes each byte as a letter; those that can't be printed borrow one from 256 on. */
function spell(word: string): string {
  const unprintable = upTo(256).filter((byte) => byte <= 32 || (byte >= 127 && byte <= 160) || byte === 173);
  const letterOf = (byte: number) => (unprintable.includes(byte) ? 256 + unprintable.indexOf(byte) : byte);
  return String.fromCodePoint(...[...new TextEncoder().encode(word)].map(letterOf));
}

/** The files of a speech model, by their names in its repository. */
export function toySpeechModel(kind: SpeechModel): Record<string, Uint8Array> {
  const json = (value: object) => new TextEncoder().encode(JSON.stringify(value));
  const ends = { decoder_start_token_id: idOf('startoftranscript'), eos_token_id: idOf('endoftext') };
  return {
    'onnx/encoder_model_q4.onnx': encoder(),
    'onnx/decoder_model_merged_q4.onnx': decoder(kind),
    'config.json': json({
      ...{
        model_type: 'whisper',
        is_encoder_decoder: true,
        max_source_positions: 1500,
        median_filter_width: 7,
      },
      ...{
        encoder_layers: 1,
        decoder_layers: 1,
        encoder_attention_heads: 1,
        decoder_attention_heads: 1,
        d_model: 1,
      },
      ...ends,
    }),
    'generation_config.json': json({
      ...ends,
      max_length: 448,
      is_multilingual: true,
      lang_to_id: { '<|en|>': idOf('en'), '<|ko|>': idOf('ko') },
      task_to_id: { transcribe: idOf('transcribe') },
      no_timestamps_token_id: idOf('notimestamps'),
      alignment_heads: [[0, 0]],
    }),
    'preprocessor_config.json': json({
      ...{ feature_extractor_type: 'WhisperFeatureExtractor', processor_class: 'WhisperProcessor' },
      ...{ feature_size: 80, chunk_length: 30, hop_length: 160, n_fft: 400 },
      ...{ n_samples: 480000, nb_max_frames: 3000, sampling_rate: 16000 },
    }),
    'tokenizer_config.json': json({ tokenizer_class: 'WhisperTokenizer' }),
    'tokenizer.json': json({
      added_tokens: MARKS.map((content, index) => ({
        id: WORDS.length + index,
        content,
        special: index < SPECIAL.length,
      })),
      normalizer: null,
      pre_tokenizer: { type: 'ByteLevel' },
      post_processor: null,
      decoder: { type: 'ByteLevel' },
      model: {
        type: 'BPE',
        vocab: Object.fromEntries(WORDS.map((word, id) => [spell(word), id])),
        merges: [],
      },
    }),
  };
}
