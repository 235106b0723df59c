import type { Editor } from '../editor/editor.ts';
import type { TrackElement } from '../model/elements/types.ts';
import type { TimelineTrack } from '../model/project/types.ts';
import { addMediaTime, mediaTimeToSeconds } from '../model/time/media-time.ts';
import type { MediaTime } from '../model/time/types.ts';

const toSeconds = (time: MediaTime) => Math.round(mediaTimeToSeconds({ time }) * 100) / 100;

const describeElement = (element: TrackElement) => ({
  id: element.id,
  type: element.type,
  name: element.name,
  start: toSeconds(element.startTime),
  end: toSeconds(addMediaTime({ a: element.startTime, b: element.duration })),
  ...(element.type === 'text' && { text: String(element.params.content ?? '') }),
  ...(typeof element.params.volume === 'number' && { volume: element.params.volume }),
});

const describeTrack = (track: TimelineTrack) => ({
  id: track.id,
  type: track.type,
  name: track.name,
  ...('muted' in track && { muted: track.muted }),
  elements: track.elements.map(describeElement),
});

/** What the host window learns of the editor; times in seconds, the main track first. */
export function describeEditorState({ playback, timeline, selection, scenes }: Editor) {
  const tracks = scenes.getActiveSceneOrNull()?.tracks;
  return {
    time: toSeconds(playback.getCurrentTime()),
    duration: toSeconds(timeline.getTotalDuration()),
    playing: playback.getIsPlaying(),
    selected: selection.getSelectedElements().map(({ elementId }) => elementId),
    tracks: tracks ? [tracks.main, ...tracks.overlay, ...tracks.audio].map(describeTrack) : [],
  };
}

export type EditorStateSnapshot = ReturnType<typeof describeEditorState>;
