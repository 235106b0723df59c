/** What the page and the speech worker say to each other. An answer carries the number of its request. */
import type { TranscriptionSegment, TranscriptionWord } from '../caption-chunks.ts';
import type { TranscriptionModel } from './models.ts';

export interface TranscriptionResult {
  readonly text: string;
  /** Sentences; the words themselves where the model times words. */
  readonly segments: readonly TranscriptionSegment[];
  readonly language: string;
  readonly words?: readonly TranscriptionWord[];
}

export interface ModelSource {
  /** The address from which models are downloaded. */
  readonly hub: string;
  readonly modelId: string;
  readonly device: 'webgpu' | 'wasm';
  readonly dtype: NonNullable<TranscriptionModel['dtype']> | 'q4';
}

export type WorkerRequest =
  | ({ readonly type: 'init' } & ModelSource)
  | { readonly type: 'transcribe'; readonly audio: Float32Array; readonly language: string }
  | { readonly type: 'cancel' };

/** "cancelled" comes when the pass has really ended. */
export type WorkerAnswer =
  | { readonly type: 'init-progress' | 'transcribe-progress'; readonly progress: number }
  | { readonly type: 'init-error' | 'transcribe-error'; readonly error: string }
  | { readonly type: 'init-complete' | 'cancelled' }
  | ({ readonly type: 'transcribe-complete' } & TranscriptionResult);

export type WorkerMessage = WorkerRequest & { readonly id: number };
export type WorkerResponse = WorkerAnswer & { readonly id: number };
