/*
 * Turns a prompt into an MP3 with one 0.14-second tone per letter, where whitespace gets 0 instead
 * of a pitch.
 */
import { toMp3, tones } from '../../media/sound.ts';
import { SAMPLE_MARK, type SampleModel } from '../model.ts';
import { pitchOf } from './melody.ts';

export const beeps: SampleModel = {
  id: 'sample-beeps',
  name: '샘플 · 소리로 읽기',
  modality: 'audio',
  takes: ['prompt'],
  program: 'ffmpeg',
  unit: '1000자',
  usd: 0.1,
  pricedByLetters: true,
  // 250 letters count as 0.25 of a unit.
  units: ({ chars }) => chars / 1000,
  async make({ prompt }, place) {
    const pitches = [...prompt.trim()].map((letter) => (/\s/.test(letter) ? 0 : pitchOf(letter)));
    return [{ extension: 'mp3', bytes: await toMp3(tones(pitches, 0.14), SAMPLE_MARK, place) }];
  },
};
