import { EPSILON, type SecondsRange } from '../clip-time.ts';

export const MIN_SCENE_SECONDS = 0.6;

/** The shots between the cuts; a last one that is too short belongs to the one before. */
export function cutsToRanges(input: {
  cuts: readonly number[];
  totalSeconds: number;
  minSceneSeconds?: number;
}): SecondsRange[] {
  const { cuts, totalSeconds, minSceneSeconds = MIN_SCENE_SECONDS } = input;
  if (!(totalSeconds > 0)) return [];
  const inner = [...new Set(cuts)].filter((cut) => cut > 0 && cut < totalSeconds).sort((a, b) => a - b);
  if (totalSeconds - (inner.at(-1) ?? 0) < minSceneSeconds - EPSILON) inner.pop();
  return [0, ...inner].map((start, index) => ({ start, end: inner[index] ?? totalSeconds }));
}
