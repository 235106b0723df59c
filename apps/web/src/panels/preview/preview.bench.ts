import { test } from 'vitest';
import { median, printFigure, runInBrowser } from '../../../testing/bench.ts';
import type { PreviewTimes } from './preview.bench-page.tsx';

test('the preview of a film of 1080p, with 2,000 clips on the timeline', async () => {
  const { frames, seeks, moves, slides, gradedFrames } = await runInBrowser<PreviewTimes>(
    'panels/preview/preview.bench-page.tsx',
  );
  printFigure('From frame to frame while 30 a second play', median(frames), 35);
  printFigure('The longest wait for a frame', Math.max(...frames), 100);
  printFigure('A seek until the frame is seen', median(seeks), 150);
  printFigure('A move of a dragged title until it is seen', median(moves), 34);
  printFigure('From frame to frame, graded and keyed', median(gradedFrames), 35);
  printFigure('A move of a colour slider until it is seen', median(slides), 50);
});
