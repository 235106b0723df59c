import { toast } from 'sonner';
import type { Editor } from '../../../editor/editor.ts';
import { buildLibraryAudioElement } from '../../../model/elements/builders.ts';
import { mediaTimeFromSeconds } from '../../../model/time/media-time.ts';
import type { SoundEffect } from './sound-library.ts';

const SAMPLE_RATE = 48_000;

async function download(url: string): Promise<AudioBuffer> {
  const response = await fetch(url);
  if (!response.ok) throw new Error(`Failed to download audio: ${response.statusText}`);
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
  const getPlace = () =>
    [editor.project.getActiveOrNull()?.metadata.id, editor.scenes.getActiveSceneOrNull()?.id].join();
  try {
    if (!sourceUrl || !(seconds > 0)) throw new Error('사운드 파일을 쓸 수 없어요');
    const place = getPlace();
    const startTime = editor.playback.getCurrentTime();
    const buffer = await download(sourceUrl);
    if (getPlace() !== place) throw new Error('장면이 바뀌어 사운드를 넣지 않았어요');
    const duration = mediaTimeFromSeconds({ seconds });
    editor.timeline.insertElement({
      element: buildLibraryAudioElement({ sourceUrl, name, duration, startTime, buffer }),
      placement: { mode: 'auto', trackType: 'audio' },
    });
    return true;
  } catch (error) {
    toast.error((error instanceof Error && error.message) || 'Failed to add sound to timeline', {
      id: `sound-${id}`,
    });
    return false;
  }
}
