/*
 * Fills a project with tracks and shows the timeline panel alone on it. The address decides which
 * tracks: SMALL by default, or a generated load such as `?clips=200&transitions`. Assets and
 * tracks are in place before React renders. Clip C of SMALL names an asset that is never set,
 * which shows a clip without its media.
 */
import { createRoot } from 'react-dom/client';
import { EditorCore } from '../src/editor/core.ts';
import type { TrackElement } from '../src/model/elements/types.ts';
import { buildEmptyTrack } from '../src/model/project/tracks.ts';
import type { SceneTracks, TrackType } from '../src/model/project/types.ts';
import { TICKS_PER_SECOND } from '../src/model/time/media-time.ts';
import { Timeline } from '../src/panels/timeline/timeline-panel.tsx';
import { ThemeToggle } from '../src/ui/theme.tsx';
import { TooltipProvider } from '../src/ui/tooltip.tsx';
import { soundFile, toneBuffer } from '../testing/media.ts';
import { clip, imageFile, mediaAsset } from '../testing/scenes.ts';
import { bindKeys } from './keys.ts';
import '../src/ui/styles.css';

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

/**
 * `as never` fits any track type, so the compiler does not test whether the elements suit the row;
 * the caller has to see to that.
 */
const row = (id: string, type: TrackType, ...elements: TrackElement[]) =>
  ({ ...buildEmptyTrack({ id, type }), elements }) as never;

/** Clips of every kind. */
const SMALL: SceneTracks = {
  overlay: [
    row('effects', 'effect', clip('effect', [1, 6], {}, { name: '흐림', effectType: 'blur' })),
    row('titles', 'text', clip('text', [0.5, 4], { content: '안녕하세요, 여러분!' })),
    row(
      'shapes',
      'graphic',
      clip('graphic', [3, 7], { fill: '#ffcc00' }, { name: '별', definitionId: 'star' }),
      clip('sticker', [8, 10], {}, { name: '스티커', stickerId: 'logos:none' }),
    ),
    row('above', 'video', clip('image', [6, 9], {}, { id: 'P', name: 'P', mediaId: 'photo' })),
  ],
  main: row(
    'main',
    'video',
    clip('image', [0, 5], {}, { id: 'A', name: 'A', mediaId: 'photo' }),
    clip('image', [5, 8], {}, { id: 'B', name: 'B', mediaId: 'photo' }),
    clip('image', [9, 10], {}, { id: 'C', name: 'C', mediaId: 'missing' }),
  ),
  audio: [
    row(
      'sounds',
      'audio',
      clip('audio', [1, 8], {}, { name: '소리', mediaId: 'tones', sourceType: 'upload' }),
    ),
  ],
};

/**
 * Must equal the rows built in `makeBusy`: five above, the main one and four of sound.
 */
const ROWS = 10;
const transitionOut = { type: 'dissolve', duration: TICKS_PER_SECOND / 2 };

/** Ten rows of clips of two seconds: pictures and films above, sounds below. */
function makeBusy(count: number, hasTransitions: boolean): SceneTracks {
  const busyRow = (id: string, type: 'video' | 'audio') => {
    // A fractional length is cut off: 25 clips give 2.5, so two in each row, and fewer than ten
    // give empty rows.
    const clips = Array.from({ length: count / ROWS }, (_, at) => {
      // Rows that are not sound alternate, beginning with a picture at 0 and a film at 1.
      const kind = type === 'audio' ? 'audio' : at % 2 ? 'video' : 'image';
      const mediaId = { audio: 'tones', video: 'film', image: 'photo' }[kind];
      const name = `${id} ${at}`;
      const isJoined = hasTransitions && type === 'video';
      const fields = { id: name, name, mediaId, sourceType: 'upload', ...(isJoined && { transitionOut }) };
      // Joined clips fill their two seconds and touch the next one; others stop 0.1 seconds short.
      // The clip at 3 covers 6 to 8 or 6 to 7.9.
      return clip(kind, [at * 2, at * 2 + (isJoined ? 2 : 1.9)], {}, fields);
    });
    return row(id, type, ...clips);
  };
  const rows = (type: 'video' | 'audio', length: number) =>
    Array.from({ length }, (_, index) => busyRow(`${type} ${index}`, type));
  return { overlay: rows('video', 5), main: busyRow('main', 'video'), audio: rows('audio', 4) };
}

/**
 * Kept in a variable because the film below borrows its address as thumbnail.
 */
const photoAsset = mediaAsset('photo', photo);
/** What the timeline needs of a film: a picture and a sound. */
const film = {
  ...mediaAsset('film', tones, { duration: 8 }),
  type: 'video',
  thumbnailUrl: photoAsset.url,
} as const;

const editor = EditorCore.getInstance();
await editor.project.createNewProject({ name: 'Timeline' });
editor.media.setAssets({
  assets: [photoAsset, film, mediaAsset('tones', tones, { duration: 8 })],
});
const query = new URLSearchParams(location.search);
/**
 * An absent parameter gives 0 and a word gives NaN; both count as false and lead to SMALL. For
 * `transitions` mere presence is enough.
 */
const count = Number(query.get('clips'));
editor.timeline.updateTracks(count ? makeBusy(count, query.has('transitions')) : SMALL);

// This toggles, so on the new project one call sets a marker at three seconds and a second call
// would take it away.
await editor.scenes.toggleBookmark({ time: 3 * TICKS_PER_SECOND });

bindKeys(editor);

const root = document.getElementById('root');
if (root) {
  createRoot(root).render(
    <TooltipProvider>
      <div className="flex h-dvh flex-col gap-2 p-2">
        <ThemeToggle />
        <div className="h-105 shrink-0">
          <Timeline />
        </div>
      </div>
    </TooltipProvider>,
  );
}
