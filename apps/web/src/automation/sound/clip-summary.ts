import { toast } from 'sonner';
import { buildWaveformSourceKey, type WaveformSummary } from '../../audio/waveform.ts';
import { waveformCache } from '../../audio/waveform-cache.ts';
import { hasMediaId, isStillFrame } from '../../model/elements/kinds.ts';
import type { TrackElement } from '../../model/elements/types.ts';
import type { ClipSource } from '../clip-job.ts';

/** The peaks of a clip's whole file; null when it has no sound that can be read. */
export async function readClipSummary(
  element: TrackElement,
  source: ClipSource | undefined,
): Promise<WaveformSummary | null> {
  if (!source || !hasMediaId(element) || isStillFrame(element)) return null;
  const sourceKey = buildWaveformSourceKey({ kind: 'media', id: element.mediaId });
  const { file: sourceFile, firstTimestamp } = source;
  return waveformCache.getSourceSummary({ sourceKey, sourceFile, firstTimestamp }).catch(() => null);
}

/** The same for a tool that can't do without. */
export async function requireClipSummary(element: TrackElement, source: ClipSource | undefined) {
  const summary = await readClipSummary(element, source);
  if (!summary) toast.error('소리를 읽지 못했어요');
  return summary;
}
