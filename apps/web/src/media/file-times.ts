import { EncodedPacketSink, type InputTrack } from 'mediabunny';
import type { MediaAsset } from '../model/project/types.ts';

/** Sound begins a packet or two before its picture only to ready its decoder. */
const LEAD_SECONDS = 0.1;
const END_PRECISION_SECONDS = 0.01;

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
  const duration = Math.max(...(await Promise.all(tracks.map(findEnd)))) - firstTimestamp;
  if (!(duration > 0)) throw new Error('파일에 재생할 내용이 없어요.');
  return { duration, ...(firstTimestamp > 0 && { firstTimestamp }) };
}

/** A file whose copying was broken off still lists all its packets: it ends with the last one that is there. */
async function findEnd(track: InputTrack): Promise<number> {
  const end = await track.computeDuration();
  if (end > 0) return end;
  const packets = new EncodedPacketSink(track);
  let there = await track.getFirstTimestamp();
  let missing = (await track.getDurationFromMetadata()) ?? there;
  while (missing - there > END_PRECISION_SECONDS) {
    const middle = (there + missing) / 2;
    if (await packets.getPacket(middle)) there = middle;
    else missing = middle;
  }
  return there;
}
