/** What the editor has to know of a file, by its kind. */

import { ALL_FORMATS, BlobSource, Input } from 'mediabunny';
import { toast } from 'sonner';
import { decodeWhole } from '../audio/decode-whole.ts';
import { openSound } from '../audio/sound-source.ts';
import { createCanvasSurface } from '../lib/canvas-surface.ts';
import { messageOf } from '../lib/message-of.ts';
import type { MediaAsset, MediaType } from '../model/project/types.ts';
import { renderThumbnailDataUrl } from '../render/thumbnail.ts';
import { readFileTimes } from './file-times.ts';
import { NoVideoTrackError, readVideoFile } from './read-video-file.ts';

/** With a `type` where the content is of another kind than the file's name says. */
type MediaDetails = Partial<Omit<MediaAsset, 'id' | 'name' | 'file' | 'url'>>;

/** Null for a file that is refused, once the user has heard why. */
export const MEDIA_READERS: Readonly<Record<MediaType, (file: File) => Promise<MediaDetails | null>>> = {
  image: readImage,
  video: readVideo,
  audio: readAudio,
};

/** A drawing is sharp at any size, however small it says it is. */
const VECTOR_SIDE = 640;

async function readImage(file: File): Promise<MediaDetails> {
  const picture = await loadPicture(file);
  const { naturalWidth: width, naturalHeight: height } = picture;
  const isVector = file.type.startsWith('image/svg');
  if (!isVector) await checkPixels(file, picture);
  const scale = isVector ? Math.ceil(VECTOR_SIDE / Math.max(width, height)) : 1;
  const thumbnailUrl = renderThumbnailDataUrl({
    width: width * scale,
    height: height * scale,
    draw: (target) => target.context.drawImage(picture, 0, 0, target.width, target.height),
  });
  return { width, height, thumbnailUrl };
}

async function loadPicture(file: File): Promise<HTMLImageElement> {
  const picture = new Image();
  const url = URL.createObjectURL(file);
  picture.src = url;
  try {
    await picture.decode();
    return picture;
  } catch {
    throw new Error('Could not load image');
  } finally {
    URL.revokeObjectURL(url);
  }
}

/** An element also takes a damaged picture, and shows what it can read of it: that may be nothing but its size. */
async function checkPixels(file: File, picture: HTMLImageElement): Promise<void> {
  const side = 64;
  const { context } = createCanvasSurface({ width: side, height: side, willReadFrequently: true });
  context.drawImage(picture, 0, 0, side, side);
  const opacities = context.getImageData(0, 0, side, side).data.filter((_, index) => index % 4 === 3);
  if (!opacities.includes(0)) return;
  const whole = await createImageBitmap(file).catch(() => null);
  if (whole) return whole.close();
  if (opacities.every((opacity) => opacity === 0)) throw new Error('Could not load image');
  toast.error(`${file.name} 파일이 손상돼서 일부만 보여요`, LASTING);
}

/** Long enough for the advice that comes with it. */
const LASTING = { duration: 12_000, closeButton: true };

/** A film that can't be shown or heard is imported all the same: the user hears of it and can replace it. */
async function readVideo(file: File): Promise<MediaDetails | null> {
  try {
    const info = await readVideoFile({ file });
    const { duration, firstTimestamp, width, height, fps, hasSteadyRate, hasAudio, thumbnailUrl } = info;
    if (!info.canDecode) {
      const description = describeCodec(info.codec);
      toast.error(`Can't preview ${file.name}`, { description, ...LASTING });
    }
    if (hasAudio && !(await canHear(file))) {
      const description = '이 영상은 소리 없이 나와요. 소리를 AAC로 변환해서 다시 가져와 주세요.';
      toast.error(`${file.name}의 소리를 읽을 수 없어요`, { description, ...LASTING });
    }
    return {
      duration,
      width,
      height,
      hasAudio,
      ...(firstTimestamp && { firstTimestamp }),
      // The first film gives its project its frame rate: a screen recording must not make it 7.
      ...(hasSteadyRate && Number.isFinite(fps) && { fps: Math.round(fps) }),
      ...(thumbnailUrl && { thumbnailUrl }),
    };
  } catch (error) {
    if (error instanceof NoVideoTrackError) return { type: 'audio', ...(await readAudio(file)) };
    const description = messageOf(error, 'Could not process video');
    toast.error(`Couldn't process ${file.name}`, { description, ...LASTING });
    return null;
  }
}

function describeCodec(codec: string | null): string {
  const advice =
    codec === 'hevc'
      ? 'Convert it to H.264 MP4 or try importing it in Safari.'
      : 'Convert it to H.264 MP4 and reimport it.';
  const name = codec?.toUpperCase() ?? 'this video codec';
  return `${name} cannot be decoded in this browser, so this clip may not preview correctly. ${advice}`;
}

/** Asks the same readers that will play it. */
async function canHear(file: File): Promise<boolean> {
  const sound = await openSound(file).catch(() => null);
  sound?.close();
  return sound !== null;
}

/** An audio element only estimates the length of some files. */
async function readAudio(file: File): Promise<MediaDetails> {
  const input = new Input({ source: new BlobSource(file), formats: ALL_FORMATS });
  try {
    const track = await input.getPrimaryAudioTrack();
    if (!track || !(await track.canDecode())) throw new Error('No sound that this browser can decode');
    return await readFileTimes([track]);
  } catch (cause) {
    const buffer = await decodeWhole(file);
    if (!buffer) throw new Error('Could not load media', { cause });
    return { duration: buffer.duration };
  } finally {
    input.dispose();
  }
}
