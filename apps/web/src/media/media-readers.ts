/** What the editor has to know of a file, by its kind. */
import { ALL_FORMATS, BlobSource, Input } from 'mediabunny';
import { toast } from 'sonner';
import type { MediaAsset, MediaType } from '../model/project/types.ts';
import { renderThumbnailDataUrl } from '../render/thumbnail.ts';
import { readVideoFile } from './read-video-file.ts';

type MediaDetails = Partial<Omit<MediaAsset, 'id' | 'name' | 'type' | 'file' | 'url'>>;

export const MEDIA_READERS: Readonly<Record<MediaType, (file: File) => Promise<MediaDetails>>> = {
  image: readImage,
  video: readVideo,
  audio: readAudio,
};

async function readImage(file: File): Promise<MediaDetails> {
  const picture = await loadPicture(file);
  const { naturalWidth: width, naturalHeight: height } = picture;
  const thumbnailUrl = renderThumbnailDataUrl({
    width,
    height,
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

/** Long enough for the advice that comes with it. */
const LASTING = { duration: 12_000, closeButton: true };

/** A film that can't be read or shown is imported all the same: the user hears of it and can replace it. */
async function readVideo(file: File): Promise<MediaDetails> {
  try {
    const info = await readVideoFile({ file });
    const { duration, width, height, fps, hasSteadyRate, hasAudio, thumbnailUrl } = info;
    if (!info.canDecode) {
      const description = describeCodec(info.codec);
      toast.error(`Can't preview ${file.name}`, { description, ...LASTING });
    }
    return {
      duration,
      width,
      height,
      hasAudio,
      // The first film gives its project its frame rate: a screen recording must not make it 7.
      ...(hasSteadyRate && Number.isFinite(fps) && { fps: Math.round(fps) }),
      ...(thumbnailUrl && { thumbnailUrl }),
    };
  } catch (error) {
    const description = (error instanceof Error && error.message) || 'Could not process video';
    toast.error(`Couldn't process ${file.name}`, { description, ...LASTING });
    return {};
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

/** Read by the same reader that will play it. An audio element only estimates the length of some files. */
async function readAudio(file: File): Promise<MediaDetails> {
  const input = new Input({ source: new BlobSource(file), formats: ALL_FORMATS });
  try {
    const track = await input.getPrimaryAudioTrack();
    if (!(await track?.canDecode())) throw new Error('No sound that this browser can decode');
    return { duration: await track?.computeDuration() };
  } catch (cause) {
    throw new Error('Could not load media', { cause });
  } finally {
    input.dispose();
  }
}
