import { z } from 'zod';
import type { Program, Workplace } from '../base/programs.ts';
import type { NodeType } from '../base/records.ts';
import type { Feature } from '../credits/prices.ts';
import type { Picture } from '../media/pictures.ts';
import type { NewFile } from '../store/files.ts';

/** Every result carries it, so that nobody takes a sample for the work of a real model. */
export const SAMPLE_MARK = '샘플 · AI 생성 아님';

export const Modality = z.enum(['text', 'image', 'video', 'audio']);

/** The options of all models, checked. Those that a model doesn't take, or wasn't given, have their defaults. */
export interface Options {
  readonly prompt: string;
  readonly aspect_ratio: string;
  readonly style_preset: string;
  readonly count: number;
  readonly seed: number;
  readonly strength: number;
  readonly mono: boolean;
  readonly duration: number;
}

export type PictureKey = 'images' | 'ref_images' | 'init_image' | 'start_frame' | 'end_frame';

export interface Order extends Options {
  pictures(key: PictureKey): readonly Picture[];
}

/** How much is asked for, as far as prices depend on it. */
export interface Extent {
  readonly count: number;
  readonly duration: number;
  readonly chars: number;
}

export interface SampleModel extends Feature {
  readonly modality: NodeType;
  readonly takes: readonly (keyof Options | PictureKey)[];
  /** Without this picture there is nothing to work on. */
  readonly requires?: PictureKey;
  /** Without it, the model is not offered. */
  readonly program?: Program;
  readonly durations?: readonly number[];
  readonly pricedByLetters?: true;
  /** How many units are paid for; one, unless it says otherwise. */
  units?(extent: Extent): number;
  /** The answer of a text model, the files of any other. */
  make(order: Order, place: Workplace): Promise<string | NewFile[]>;
}
