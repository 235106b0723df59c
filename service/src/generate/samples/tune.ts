/*
 * Plays the prompt as an MP3 melody whose length comes from the duration, not from the prompt,
 * since melodyOf repeats the letters' notes.
 */
import { toMp3 } from '../../media/sound.ts';
import { SAMPLE_MARK, type SampleModel } from '../model.ts';
import { melodyOf } from './melody.ts';

export const tune: SampleModel = {
  id: 'sample-tune',
  name: '샘플 · 멜로디',
  modality: 'audio',
  takes: ['prompt', 'duration'],
  program: 'ffmpeg',
  unit: '초',
  usd: 0.01,
  units: ({ duration }) => duration,
  make: async ({ prompt, duration }, place) => [
    { extension: 'mp3', bytes: await toMp3(melodyOf(prompt, duration), SAMPLE_MARK, place) },
  ],
};
