import type { InputTrack } from 'mediabunny';
import type { MediaAsset } from '../model/project/types.ts';

/** Sound begins a packet or two before its picture only to ready its decoder. */
const LEAD_SECONDS = 0.1;

/**
 * How long the tracks of a file play together, the picture's first. Broadcasts and parts of longer recordings begin at
 * a time above 0 and count from there; what lies below 0 is meant to be cut off.
 */
export async function readFileTimes(
  tracks: readonly [InputTrack, ...InputTrack[]],
): Promise<Pick<MediaAsset, 'firstTimestamp'> & { duration: number }> {
  const [main] = tracks;
  const earliest = await main.input.getFirstTimestamp([...tracks]);
  const mainStart = await main.getFirstTimestamp();
  const firstTimestamp = earliest <= 0 ? 0 : mainStart - earliest < LEAD_SECONDS ? mainStart : earliest;
  const duration = (await main.input.computeDuration([...tracks])) - firstTimestamp;
  if (!(duration > 0)) throw new Error('The file is empty');
  return { duration, ...(firstTimestamp > 0 && { firstTimestamp }) };
}
