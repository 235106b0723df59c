import { createElementSelectionResult, TracksCommand } from '../editor/command.ts';
import type { Editor } from '../editor/editor.ts';
import { generateUUID } from '../lib/uuid.ts';
import { withElements } from '../model/project/scene-tracks.ts';
import { buildEmptyTrack } from '../model/project/tracks.ts';
import type { CanvasSize, SceneTracks, TextTrack, TimelineTrack } from '../model/project/types.ts';
import { insertTrack } from '../model/timeline/placement.ts';
import type { CaptionChunk } from './caption-chunks.ts';
import { buildSubtitleTextElement } from './subtitle-element.ts';

/** All at once: clip by clip, thousands of captions would each copy the track. */
class AddCaptionTrackCommand extends TracksCommand<TimelineTrack> {
  protected change(tracks: SceneTracks): SceneTracks {
    const track = this.input;
    const last = track.elements.slice(-1).map(({ id }) => ({ trackId: track.id, elementId: id }));
    this.result = createElementSelectionResult(last);
    return insertTrack({ tracks, track, index: 0 });
  }
}

/** Null without captions. */
export function buildCaptionTrack(input: {
  captions: readonly CaptionChunk[];
  canvasSize: CanvasSize;
}): TextTrack | null {
  const { canvasSize } = input;
  const captions = input.captions.filter(({ text }) => text.trim());
  if (captions.length === 0) return null;
  return withElements(
    buildEmptyTrack({ id: generateUUID(), type: 'text' }),
    captions.map((caption, index) => ({
      ...buildSubtitleTextElement({ index, caption, canvasSize }),
      id: generateUUID(),
    })),
  );
}

/** Puts captions on a new track above all others, as one step; gives the track's id, or null without captions. */
export function insertCaptionChunksAsTextTrack(input: {
  editor: Editor;
  captions: readonly CaptionChunk[];
}): string | null {
  const { editor, captions } = input;
  const { canvasSize } = editor.project.getActive().settings;
  const track = buildCaptionTrack({ captions, canvasSize });
  if (track) editor.command.execute({ command: new AddCaptionTrackCommand(track) });
  return track?.id ?? null;
}
