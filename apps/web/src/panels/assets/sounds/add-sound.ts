/*
 * Downloads a sound, decodes it and puts it on the timeline as an audio element. The scene and the
 * playhead are noted before the download, because both can change while it runs. A failure at any
 * step ends in a toast and false, not in a rejected promise.
 */
import { toast } from 'sonner';
import type { Editor } from '../../../editor/editor.ts';
import { rememberOpen } from '../../../editor/remember-open.ts';
import { messageOf } from '../../../lib/message-of.ts';
import { buildLibraryAudioElement } from '../../../model/elements/builders.ts';
import { mediaTimeFromSeconds } from '../../../model/time/media-time.ts';
import type { SoundEffect } from './sound-library.ts';

/**
 * Decoding resamples to the context's rate, so buffers come out at this rate whatever the file
 * has.
 */
const SAMPLE_RATE = 48_000;

async function download(url: string): Promise<AudioBuffer> {
  const response = await fetch(url);
  // fetch also resolves for answers such as 404, which would otherwise reach the decoder.
  if (!response.ok) throw new Error(`Failed to download audio: ${response.statusText}`);
  // The context serves for decoding and is never rendered, so one channel and one frame are
  // enough.
  return new OfflineAudioContext(1, 1, SAMPLE_RATE).decodeAudioData(await response.arrayBuffer());
}

/** At the playhead, on the first sound track with room. Says whether the sound was inserted. */
export async function addSoundToTimeline({
  editor,
  sound,
}: {
  editor: Editor;
  sound: SoundEffect;
}): Promise<boolean> {
  const { id, name, previewUrl: sourceUrl, duration: seconds } = sound;
  try {
    // Written as a negation so that NaN is refused along with zero and negative lengths.
    if (!sourceUrl || !(seconds > 0)) throw new Error('사운드 파일을 쓸 수 없어요');
    const isSameScene = rememberOpen(editor, 'scene');
    const startTime = editor.playback.getCurrentTime();
    const buffer = await download(sourceUrl);
    if (!isSameScene()) throw new Error('장면이 바뀌어 사운드를 넣지 않았어요');
    const duration = mediaTimeFromSeconds({ seconds });
    editor.timeline.insertElement({
      element: buildLibraryAudioElement({ sourceUrl, name, duration, startTime, buffer }),
      placement: { mode: 'auto', trackType: 'audio' },
    });
    return true;
  } catch (error) {
    // The id belongs to the sound, so repeated failures of one sound share a toast.
    toast.error(messageOf(error, 'Failed to add sound to timeline'), {
      id: `sound-${id}`,
    });
    return false;
  }
}
