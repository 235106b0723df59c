import { toast } from 'sonner';
import { holdPage } from '../../lib/hold-page.ts';
import type { ClipToolInput } from '../clip-job.ts';
import { describeFailure } from '../late-result.ts';
import { stepsFor } from '../tool-runs.ts';
import { buildShortsFromClip, FILM_GONE, type ShortsOptions, type ShortsResult } from './build-shorts.ts';

const METHODS = { captions: '있던 자막으로', transcribed: '받아써서', none: '소리 세기로' };
const SUCCESS_SHOWN_MS = 12_000;

export async function runShorts(input: ClipToolInput & { options: ShortsOptions }): Promise<void> {
  const showStep = stepsFor(input.editor, 'shorts');
  showStep('시작…');
  try {
    if (!input.mediaFile) throw new Error(FILM_GONE);
    tell(await holdPage(() => buildShortsFromClip({ ...input, onProgress: ({ step }) => showStep(step) })));
  } catch (error) {
    toast.error(`숏폼을 못 만들었어요 — ${describeFailure(error)}`);
  } finally {
    showStep(null);
  }
}

function tell({ shorts, shortfall, transcribeError, transcriptSource, canvasChanged }: ShortsResult): void {
  if (shorts.length === 0) {
    const description = "말이 없거나 너무 짧은 영상이에요. 길이를 '짧게'로 바꿔 보세요.";
    toast('숏폼으로 자를 구간을 못 찾았어요', { description });
    return;
  }
  if (shortfall) toast.warning(shortfall);
  if (transcribeError) toast.warning(`받아쓰기는 못 했어요 — ${transcribeError}. 소리 세기로 골랐어요.`);
  const list = shorts.map(({ name, start, end }) => `${name} — ${Math.round(start)}~${Math.round(end)}초`);
  const canvasNote = canvasChanged ? ' · 캔버스를 9:16 으로 바꿨어요(되돌리려면 Ctrl+Z 여러 번)' : '';
  toast.success(`숏폼 ${shorts.length}개를 장면으로 만들었어요 (${METHODS[transcriptSource]})`, {
    description: list.join(' / ') + canvasNote,
    duration: SUCCESS_SHOWN_MS,
  });
}
