/** Films, images and stickers: clips whose picture must be decoded or loaded first. */

import { prefersPictureBytes } from '../../core/index.ts';
import { buildIntensityBlurPasses } from '../../model/effects/blur.ts';
import { getSourceTimeAtClipTime } from '../../model/elements/retime.ts';
import { getTimeJustBefore } from '../../model/elements/source-span.ts';
import { mediaTimeToSeconds, roundMediaTime } from '../../model/time/media-time.ts';
import type { MediaTime } from '../../model/time/types.ts';
import { evalOpacityRamp } from '../../model/transitions/evaluate.ts';
import { type DecodedVideoFrame, videoCache } from '../../storage/video-cache.ts';
import type { ClipPicture } from '../picture.ts';
import { getDrawnSize } from '../render-size.ts';
import type { BlurBackgroundNode, ImageNode, StickerNode, VideoNode, VideoParams } from '../scene/nodes.ts';
import { getCroppedSize } from '../stages/crop.ts';
import { runPictureStages } from '../stages/picture-stages.ts';
import { loadImageSource } from './image-source.ts';
import { getNodeTime, prepareNode, type ResolveContext, resolveVisualState } from './resolve-visual.ts';
import { loadStickerSource } from './sticker-source.ts';
import { drawTransitionDip } from './transition-dip.ts';
import { drawSharp } from './vector-picture.ts';

type Film = SourceParams &
  Pick<VideoParams, 'mediaId' | 'file' | 'firstTimestamp' | 'instanceId' | 'pictureStages'>;

async function decodeFrame(film: Film, localTime: MediaTime): Promise<DecodedVideoFrame> {
  const { mediaId, file, firstTimestamp, instanceId: requesterId, reversed: isBackwards } = film;
  const time = mediaTimeToSeconds({ time: roundMediaTime({ time: getShownSourceTime(film, localTime) }) });
  const frame = await videoCache.getFrameAt({
    mediaId,
    file,
    firstTimestamp,
    time,
    requesterId,
    isBackwards,
  });
  // The preview then leaves the clip out; a film must not be exported with a hole in it.
  if (!frame) throw new Error('영상의 이 부분을 읽을 수 없어요');
  return frame;
}

/** A film from a phone held upright gives its bytes without the way over a canvas, for stages or a GPU that wants them. */
async function decodePicture(film: Film, localTime: MediaTime): Promise<ClipPicture> {
  const frame = await decodeFrame(film, localTime);
  const { width, height, timestamp } = frame;
  const wantsBytes = film.pictureStages.active.length > 0 || prefersPictureBytes();
  const source = (wantsBytes ? await frame.getTurnedPixels() : null) ?? frame.videoFrame ?? frame.canvas;
  return { source, width, height, contentKey: String(timestamp) };
}

type SourceParams = Pick<
  VideoParams,
  'duration' | 'trimStart' | 'retime' | 'reversed' | 'freezeSourceTime' | 'sourceDuration'
>;

/** The source time that a film clip shows; where the source ends, it stands still on its first or last frame. */
function getShownSourceTime(params: SourceParams, localTime: MediaTime): number {
  const { duration, trimStart, retime, reversed, freezeSourceTime, sourceDuration = 0 } = params;
  const offset = reversed
    ? getTimeJustBefore(getSourceTimeAtClipTime({ clipTime: duration - localTime, retime }))
    : getSourceTimeAtClipTime({ clipTime: localTime, retime });
  const time = freezeSourceTime ?? trimStart + offset;
  const last = sourceDuration > 0 ? sourceDuration - 1 : Number.POSITIVE_INFINITY;
  return Math.min(last, Math.max(0, time));
}

/** The way of a clip's own picture to the one that is placed on the canvas. */
async function resolveClipPicture(
  params: VideoNode['params'] | ImageNode['params'],
  whole: ClipPicture,
  nodeTime: MediaTime,
  context: ResolveContext,
) {
  const { pictureStages: stages, animations } = params;
  const size = getCroppedSize(whole.original ?? whole, stages.crop);
  const state = resolveVisualState(params, size, nodeTime, context);
  const shown = getDrawnSize(size, state.transform, context);
  const picture = await runPictureStages({
    picture: drawSharp(whole, { size, shown }),
    stages,
    moment: { localTime: state.localTime, animations },
    shownSize: context.isDraft ? shown : undefined,
  });
  return { ...state, picture: drawTransitionDip(picture, state.transition.dip) };
}

export async function resolveVideo(
  { params }: VideoNode,
  context: ResolveContext,
): Promise<VideoNode['resolved']> {
  const localTime = getNodeTime(params, context);
  if (localTime === null) {
    prepareNode(params, context, () => decodePicture(params, 0));
    return null;
  }
  const picture = await decodePicture(params, localTime);
  return resolveClipPicture(params, picture, localTime, context);
}

export async function resolveImage(
  { params }: ImageNode,
  context: ResolveContext,
): Promise<ImageNode['resolved']> {
  const localTime = getNodeTime(params, context);
  if (localTime === null) {
    prepareNode(params, context, () => loadImageSource(params));
    return null;
  }
  return resolveClipPicture(params, await loadImageSource(params), localTime, context);
}

export async function resolveSticker(
  { params }: StickerNode,
  context: ResolveContext,
): Promise<StickerNode['resolved']> {
  const localTime = getNodeTime(params, context);
  if (localTime === null) {
    prepareNode(params, context, () => loadStickerSource(params));
    return null;
  }
  const loaded = await loadStickerSource(params);
  const { intrinsicWidth: width = loaded.width, intrinsicHeight: height = loaded.height } = params;
  const size = { width, height };
  const state = resolveVisualState(params, size, localTime, context);
  const shown = getDrawnSize(size, state.transform, context);
  return { ...state, picture: drawSharp({ ...loaded, original: size }, { size, shown }) };
}

export async function resolveBlurBackground(
  { params }: BlurBackgroundNode,
  context: ResolveContext,
): Promise<BlurBackgroundNode['resolved']> {
  const localTime = getNodeTime(params, context);
  const load = (time: MediaTime) =>
    params.mediaType === 'video' ? decodePicture(params, time) : loadImageSource(params);
  if (localTime === null) {
    prepareNode(params, context, () => load(0));
    return null;
  }
  const backdrop = await runPictureStages({
    picture: await load(localTime),
    stages: params.pictureStages,
    moment: { localTime },
    shownSize: context.isDraft ? context.frame : undefined,
  });
  const passes = buildIntensityBlurPasses({ intensity: params.blurIntensity, ...context.frame });
  return { backdrop, passes, opacity: evalOpacityRamp({ ramp: params.opacityRamp, localTime }) };
}
