/*
 * The chat sample at a higher price, with pictures for describe to list.
 */
import type { SampleModel } from '../model.ts';
import { chat } from './chat.ts';

export const vision: SampleModel = {
  ...chat,
  id: 'sample-vision',
  name: '샘플 · 이미지 읽는 채팅',
  takes: ['prompt', 'images'],
  usd: 0.02,
};
