import { BatchCommand } from '../editor/command.ts';
import { InsertElementCommand } from '../editor/commands/insert-element.ts';
import { AddTrackCommand } from '../editor/commands/tracks.ts';
import type { Editor } from '../editor/editor.ts';
import type { CaptionChunk } from './caption-chunks.ts';
import { buildSubtitleTextElement } from './subtitle-element.ts';

/** Puts captions on a new track above all others, as one step; gives the track's id, or null without captions. */
export function insertCaptionChunksAsTextTrack(input: {
  editor: Editor;
  captions: readonly CaptionChunk[];
}): string | null {
  const { editor, captions } = input;
  if (captions.length === 0) return null;
  const addTrack = new AddTrackCommand({ type: 'text', index: 0 });
  const trackId = addTrack.getTrackId();
  const { canvasSize } = editor.project.getActive().settings;
  const inserts = captions.map(
    (caption, index) =>
      new InsertElementCommand({
        element: buildSubtitleTextElement({ index, caption, canvasSize }),
        placement: { mode: 'explicit', trackId },
      }),
  );
  editor.command.execute({ command: new BatchCommand([addTrack, ...inserts]) });
  return trackId;
}
