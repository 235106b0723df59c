import { expect, it } from 'vitest';
import { asset, clip, editorWith, makeTestEditor } from '../../../testing/editor.ts';
import { BatchCommand } from '../command.ts';
import { ToggleBookmarkCommand } from '../commands/bookmarks.ts';

it('finds a marker by any time within its frame, also after the frame rate has changed', async () => {
  const { editor } = await editorWith();
  const { scenes, project, command } = editor;
  const times = () => scenes.getActiveScene().bookmarks.map(({ time }) => time);
  command.execute({
    command: new BatchCommand([12000, 4100].map((time) => new ToggleBookmarkCommand(time))),
  });
  expect(times()).toEqual([4000, 12000]);
  await project.updateSettings({ settings: { fps: { numerator: 25, denominator: 1 } } });
  await scenes.updateBookmark({ time: 4000, updates: { note: '여기', color: '#FF0000' } });
  await scenes.updateBookmark({ time: 4000, updates: { color: undefined } });
  expect(scenes.getBookmarkAtTime({ time: 4800 })).toEqual({ time: 4000, note: '여기', color: undefined });
  await scenes.moveBookmark({ fromTime: 4800, toTime: 24001 });
  await scenes.toggleBookmark({ time: 12000 });
  expect(times()).toEqual([24000]);
  while (command.canUndo()) command.undo();
  expect(times()).toEqual([]);
  editor.project.closeProject();
  expect(scenes.isBookmarked({ time: 0 })).toBe(false);
});

it('warns the caption tool of a scene without sound', async () => {
  const { editor } = await editorWith(clip('a', { from: 0, to: 2 }));
  const warnings = () => editor.diagnostics.getActive({ scope: 'transcription' }).map(({ id }) => id);
  editor.media.setAssets({ assets: [asset({ hasAudio: false })] });
  expect(warnings()).toEqual(['transcription.no_audio']);
  editor.media.setAssets({ assets: [asset()] });
  expect(warnings()).toEqual([]);
  expect(makeTestEditor().editor.diagnostics.getActive()).toEqual([]);
});
