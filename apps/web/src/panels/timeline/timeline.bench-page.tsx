import { createRoot } from 'react-dom/client';
import { soundFile, toneBuffer } from '../../../testing/media.ts';
import { clip, imageFile, mediaAsset } from '../../../testing/scenes.ts';
import { bindAction } from '../../actions/bus.ts';
import { listenForShortcuts } from '../../actions/key-listener.ts';
import { EditorCore } from '../../editor/core.ts';
import { cancelInteraction } from '../../lib/cancel-registry.ts';
import type { TrackElement } from '../../model/elements/types.ts';
import { buildEmptyTrack } from '../../model/project/tracks.ts';
import type { SceneTracks, TrackType } from '../../model/project/types.ts';
import { TICKS_PER_SECOND } from '../../model/time/media-time.ts';
import { TooltipProvider } from '../../ui/tooltip.tsx';
import { Timeline } from './timeline-panel.tsx';
import '../../ui/styles.css';

const photo = await imageFile(320, 180, (context) => {
  context.fillStyle = '#3a7ca5';
  context.fillRect(0, 0, 320, 180);
  context.fillStyle = '#f4d35e';
  context.arc(230, 60, 35, 0, 2 * Math.PI);
  context.fill();
  context.fillStyle = '#2f6690';
  context.fillRect(0, 120, 320, 60);
});
const tones = await soundFile(toneBuffer({ frequencies: [220, 0, 440, 330, 0, 262, 392, 220], gain: 0.4 }));

const row = (id: string, type: TrackType, ...elements: TrackElement[]) =>
  ({ ...buildEmptyTrack({ id, type }), elements }) as never;

const ROWS = 10;
const transitionOut = { type: 'dissolve', duration: TICKS_PER_SECOND / 2 };

/** Ten rows of clips of two seconds: pictures and films above, sounds below. */
function makeTracks(count: number, hasTransitions: boolean): SceneTracks {
  const busyRow = (id: string, type: 'video' | 'audio') => {
    const clips = Array.from({ length: count / ROWS }, (_, at) => {
      const kind = type === 'audio' ? 'audio' : at % 2 ? 'video' : 'image';
      const mediaId = { audio: 'tones', video: 'film', image: 'photo' }[kind];
      const name = `${id} ${at}`;
      const isJoined = hasTransitions && type === 'video';
      const fields = { id: name, name, mediaId, sourceType: 'upload', ...(isJoined && { transitionOut }) };
      return clip(kind, [at * 2, at * 2 + (isJoined ? 2 : 1.9)], {}, fields);
    });
    return row(id, type, ...clips);
  };
  const rows = (type: 'video' | 'audio', length: number) =>
    Array.from({ length }, (_, index) => busyRow(`${type} ${index}`, type));
  return { overlay: rows('video', 5), main: busyRow('main', 'video'), audio: rows('audio', 4) };
}

/** What a person works with: the timeline by itself, and its keys. */
export async function showTimeline(count: number, hasTransitions: boolean): Promise<void> {
  const photoAsset = mediaAsset('photo', photo);
  /** What the timeline needs of a film: a picture and a sound. */
  const film = {
    ...mediaAsset('film', tones, { duration: 8 }),
    type: 'video',
    thumbnailUrl: photoAsset.url,
  } as const;
  const editor = EditorCore.getInstance();
  await editor.project.createNewProject({ name: 'Timeline' });
  editor.media.setAssets({ assets: [photoAsset, film, mediaAsset('tones', tones, { duration: 8 })] });
  editor.timeline.updateTracks(makeTracks(count, hasTransitions));

  bindAction('toggle-play', () => editor.playback.toggle());
  bindAction('cancel-interaction', () => void cancelInteraction());
  listenForShortcuts({ canPaste: () => false });

  const place = document.createElement('div');
  place.style.height = '420px';
  document.body.append(place);
  createRoot(place).render(
    <TooltipProvider>
      <Timeline />
    </TooltipProvider>,
  );
}
