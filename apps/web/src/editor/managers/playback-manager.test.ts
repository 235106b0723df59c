import { expect, it } from 'vitest';
import { clip, editorWith, seconds } from '../../../testing/editor.ts';

/** An editor that writes down what playback tells its listeners. */
async function listenedEditor(length = 2) {
  const test = await editorWith(clip('a', { from: 0, to: length }));
  const { playback } = test.editor;
  const heard = { changes: 0, updates: [] as number[], seeks: [] as number[] };
  playback.subscribe(() => heard.changes++);
  playback.onUpdate((time) => heard.updates.push(time));
  playback.onSeek((time) => heard.seeks.push(time));
  return { ...test, playback, heard };
}

it('follows the clock frame by frame and stops at the very end', async () => {
  const { playback, clock, heard } = await listenedEditor(1.01);
  playback.play();
  expect(heard).toEqual({ changes: 1, updates: [0], seeks: [] });
  clock.advance(50);
  clock.advance(900); // frames were dropped
  expect(heard.updates).toEqual([0, 8000, 116000]);
  clock.advance(70);
  expect(playback.getIsPlaying()).toBe(false);
  expect(playback.getCurrentTime()).toBe(seconds(1.01));
  expect(heard.seeks).toEqual([seconds(1.01)]);
  expect(heard.updates).toHaveLength(3);
  playback.play();
  expect(heard.seeks.at(-1)).toBe(0);
});

it('goes on from where a seek lands', async () => {
  const { playback, clock, heard } = await listenedEditor();
  playback.play();
  clock.advance(100);
  playback.seek({ time: seconds(1) });
  clock.advance(100);
  expect(heard.updates.at(-1)).toBe(seconds(1.1));
  playback.seek({ time: seconds(9) });
  expect(playback.getCurrentTime()).toBe(seconds(2));
});

it('stays within the timeline when that gets shorter', async () => {
  const { playback, editor, heard } = await listenedEditor();
  playback.play();
  playback.seek({ time: seconds(1) });
  const { trackId, elementId } = { trackId: editor.scenes.getActiveScene().tracks.main.id, elementId: 'a' };
  editor.timeline.updateElements({ updates: [{ trackId, elementId, patch: { duration: 60000 } }] });
  expect([playback.getIsPlaying(), playback.getCurrentTime(), heard.seeks.at(-1)]).toEqual([
    false,
    60000,
    60000,
  ]);
  editor.project.closeProject();
  expect(playback.getCurrentTime()).toBe(0);
  playback.play();
  expect(playback.getIsPlaying()).toBe(false);
});

it('remembers the last audible volume', async () => {
  const { playback } = await listenedEditor();
  playback.setVolume({ volume: 0.4 });
  playback.mute();
  expect([playback.isMuted(), playback.getVolume()]).toEqual([true, 0]);
  playback.setVolume({ volume: 0 });
  playback.toggleMute();
  expect([playback.isMuted(), playback.getVolume()]).toEqual([false, 0.4]);
});
