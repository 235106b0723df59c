export const DEFAULT_TRANSCRIPTION_SAMPLE_RATE = 16000;

export interface TranscriptionModel {
  readonly id: string;
  readonly name: string;
  readonly huggingFaceId: string;
  readonly description: string;
  /** Of the first use; afterwards the files are kept in the browser profile. */
  readonly downloadMb: number;
  readonly license: string;
  /** The precision of each part; without it all are "q4". */
  readonly dtype?: Readonly<Record<string, 'fp16' | 'q4'>>;
  readonly requiresWebGPU?: boolean;
}

const whisper = (id: string, model: Omit<TranscriptionModel, 'id' | 'huggingFaceId' | 'license'>) => ({
  id,
  huggingFaceId: `onnx-community/${id}`,
  license: 'MIT (OpenAI Whisper)',
  ...model,
});

export const TRANSCRIPTION_MODELS: readonly TranscriptionModel[] = [
  whisper('whisper-tiny', { name: 'Tiny', description: '가장 빠름, 정확도 낮음', downloadMb: 60 }),
  whisper('whisper-small', { name: 'Small', description: '속도·정확도 보통 (다국어)', downloadMb: 250 }),
  whisper('whisper-medium', { name: 'Medium', description: '더 정확, 느림', downloadMb: 800 }),
  whisper('whisper-large-v3-turbo', {
    name: 'Large v3 Turbo',
    description: '가장 정확 (다국어) — WebGPU 필요',
    downloadMb: 1600,
    dtype: { encoder_model: 'fp16', decoder_model_merged: 'q4' },
    requiresWebGPU: true,
  }),
];

export const DEFAULT_TRANSCRIPTION_MODEL = 'whisper-small';

export type AccuracyPreference = 'auto' | 'fast' | 'accurate';

export function getTranscriptionModel({ id }: { id: string }): TranscriptionModel {
  const model = TRANSCRIPTION_MODELS.find((one) => one.id === id);
  if (!model) throw new Error(`Unknown transcription model: ${id}`);
  return model;
}

/** Both know all languages that are offered. */
export const pickTranscriptionModel = (input: {
  hasWebGPU: boolean;
  preference?: AccuracyPreference;
}): string =>
  input.hasWebGPU && input.preference !== 'fast' ? 'whisper-large-v3-turbo' : DEFAULT_TRANSCRIPTION_MODEL;

let answer: Promise<boolean> | undefined;

/** `navigator.gpu` is there without a graphics card too, and the large model needs half precision. Asked once. */
export function hasWebGPU(): Promise<boolean> {
  answer ??= Promise.resolve(navigator.gpu?.requestAdapter()).then(
    (adapter) => adapter?.features.has('shader-f16') ?? false,
    () => false,
  );
  return answer;
}
