import { toast } from 'sonner';
import { isStillFrame } from '../../model/elements/kinds.ts';
import type { TrackElement, VideoElement } from '../../model/elements/types.ts';
import { roundFrameTicks, TICKS_PER_SECOND } from '../../model/time/media-time.ts';
import type { FrameRate } from '../../model/time/types.ts';
import { type ReadFrame, withClipFrames } from '../clip-frames.ts';
import { type ClipSource, type ClipToolInput, isFilm, runClipJob } from '../clip-job.ts';
import { mirrored, secondsOf, TOUCH_SECONDS, toSourceSeconds } from '../clip-time.ts';
import { SplitScenesCommand } from '../cut-clip.ts';
import { createShrinker } from '../shrinker.ts';
import { findSceneCuts, readSamples, toSignature } from './color-cuts.ts';
import { cutsToRanges } from './shot-ranges.ts';

const SIGNATURE_WIDTH = 32;
const SIGNATURE_HEIGHT = 18;

export const canSceneSplit = ({ element }: { element: TrackElement }): boolean => isFilm(element);

export async function runSceneSplit({ editor, element, mediaFile }: ClipToolInput): Promise<void> {
  if (!isFilm(element)) return;
  await runClipJob({
    job: 'scenes',
    editor,
    element,
    mediaFile,
    async measure(source) {
      const searching = toast.loading('장면이 바뀌는 곳을 찾고 있어요');
      try {
        const cuts = await findCuts(element, source);
        if (!cuts) toast.error('프레임을 읽지 못했어요');
        return cuts;
      } catch (error) {
        console.warn('No scene split:', error);
        toast.error('장면 분할에 실패했어요');
        return null;
      } finally {
        toast.dismiss(searching);
      }
    },
    apply(cuts, { trackId }) {
      const { fps } = editor.project.getActive().settings;
      const ranges = cutsToRanges({
        cuts: cuts.map((cut) => toFrame(element, cut, fps)),
        totalSeconds: secondsOf(element),
      });
      if (ranges.length < 2) {
        const description = '한 장면으로 이어진 영상이거나 변화가 완만한 경우예요.';
        return toast('장면이 바뀌는 지점을 찾지 못했어요', { description });
      }
      editor.command.execute({ command: new SplitScenesCommand({ trackId, elementId: element.id, ranges }) });
      toast.success(`${ranges.length}개 장면으로 나눴어요`);
    },
  });
}

/** Some containers round their times: a cut right beside a frame of the timeline belongs there. */
function toFrame(element: VideoElement, cut: number, fps: FrameRate): number {
  const ticks = element.startTime + cut * TICKS_PER_SECOND;
  const frame = (roundFrameTicks({ ticks, fps }) - element.startTime) / TICKS_PER_SECOND;
  const distance = toSourceSeconds(element, frame) - toSourceSeconds(element, cut);
  return Math.abs(distance) < TOUCH_SECONDS ? frame : cut;
}

/** Null when there are no two frames to compare. */
async function findCuts(element: VideoElement, source: ClipSource | undefined): Promise<number[] | null> {
  if (!source) throw new Error('The media file is missing');
  if (isStillFrame(element)) return [];
  const durationSeconds = secondsOf(element);
  const cuts = await withClipFrames({ tool: 'scene-split', element, source }, async (readFrame) => {
    const model = await import('./model-cuts.ts').catch(() => null);
    const found = await model?.detectTransNetCuts({ durationSeconds, readFrame });
    return found ?? detectColorCuts(durationSeconds, readFrame);
  });
  return cuts?.map((cut) => mirrored(element, cut)) ?? null;
}

async function detectColorCuts(durationSeconds: number, readFrame: ReadFrame): Promise<number[] | null> {
  const shrink = createShrinker({ width: SIGNATURE_WIDTH, height: SIGNATURE_HEIGHT });
  const read = async (time: number) => {
    const frame = await readFrame({ time });
    return frame && { ...frame, signature: toSignature(frame.start, (await shrink(frame.picture)).data) };
  };
  const samples = await readSamples({ durationSeconds, readFrame: read });
  if (samples.length < 2) return null;
  const cuts = new Set(findSceneCuts({ frames: samples }));
  return samples.filter(({ time }) => cuts.has(time)).map(({ changeTime }) => changeTime);
}
