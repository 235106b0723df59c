/*
 * Prepares a first and a last frame and a melody of the same duration, and has glide make an MP4
 * of them.
 */
import { glide } from '../../media/video.ts';
import { SAMPLE_MARK, type SampleModel } from '../model.ts';
import { melodyOf } from './melody.ts';
import { filling, finish, paint, sizeOf } from './painting.ts';

export const video: SampleModel = {
  id: 'sample-video',
  name: '샘플 · 비디오',
  modality: 'video',
  takes: ['prompt', 'start_frame', 'end_frame', 'aspect_ratio', 'duration'],
  durations: [2, 5],
  program: 'ffmpeg',
  unit: '초',
  usd: 0.05,
  units: ({ duration }) => duration,
  async make({ prompt, aspect_ratio, duration, pictures }, place) {
    // A ratio of 9:16 gives 432×768.
    const size = sizeOf(aspect_ratio, 768);
    // A given picture is cropped to the film's size and gets no headline. A missing one is
    // painted, with the key in its seed text so that the two ends differ.
    const frame = (key: 'start_frame' | 'end_frame') => {
      const [given] = pictures(key);
      return given
        ? finish(filling(given, size), size)
        : finish(paint(size, prompt + key), size, { headline: prompt });
    };
    const [start, end] = await Promise.all([frame('start_frame'), frame('end_frame')]);
    const film = { start, end, sound: melodyOf(prompt, duration), seconds: duration, title: SAMPLE_MARK };
    return [{ extension: 'mp4', bytes: await glide(film, place) }];
  },
};
