import { filmFile, toneBuffer } from '../../testing/media.ts';
import { clip, mediaAsset, sceneTracks } from '../../testing/scenes.ts';
import { TICKS_PER_SECOND } from '../model/time/media-time.ts';
import { mixTimeline } from './mixdown.ts';

const SECONDS = 120;

export default async function run(): Promise<{ whole: number[]; cut: number[] }> {
  const sound = toneBuffer({ frequencies: Array(SECONDS).fill(440) });
  const mediaAssets = [mediaAsset('film', await filmFile({ frames: 1, sound }))];
  const timeOf = async (pieces: number) => {
    const length = SECONDS / pieces;
    const clips = Array.from({ length: pieces }, (_, index) => {
      const from = index * length;
      return clip(
        'video',
        [from, from + length],
        {},
        { mediaId: 'film', trimStart: from * TICKS_PER_SECOND },
      );
    });
    const start = performance.now();
    await mixTimeline({ tracks: sceneTracks(clips), mediaAssets, duration: SECONDS * TICKS_PER_SECOND });
    return performance.now() - start;
  };
  const [whole, cut]: [number[], number[]] = [[], []];
  for (let round = 0; round < 3; round++) {
    whole.push(await timeOf(1));
    cut.push(await timeOf(120));
  }
  return { whole, cut };
}
