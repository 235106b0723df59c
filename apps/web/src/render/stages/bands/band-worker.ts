import type { ParsedLut } from '../../../model/color/lut/types.ts';
import { type BandJob, runBandJob } from './band-job.ts';

export interface BandRequest {
  readonly job: BandJob;
  /** The tables that this worker has not been sent before, by reference. */
  readonly newLuts: readonly (readonly [string, ParsedLut | undefined])[];
}

const luts = new Map<string, ParsedLut | undefined>();

self.onmessage = ({ data: { job, newLuts } }: MessageEvent<BandRequest>) => {
  for (const [ref, lut] of newLuts) luts.set(ref, lut);
  runBandJob(job, (ref) => luts.get(ref));
  self.postMessage(job.buffer, { transfer: [job.buffer] });
};
