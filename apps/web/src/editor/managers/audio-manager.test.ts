import { beforeEach, expect, it, vi } from 'vitest';
import { asset, clip, editorWith, seconds } from '../../../testing/editor.ts';
import { TimelinePlayer } from '../../audio/player.ts';
import type { ElementParams } from '../../model/params/types.ts';
import { AudioManager } from './audio-manager.ts';

const start = vi.spyOn(TimelinePlayer.prototype, 'start').mockResolvedValue();
const stop = vi.spyOn(TimelinePlayer.prototype, 'stop').mockReturnValue();
const setVolume = vi.spyOn(TimelinePlayer.prototype, 'setVolume').mockReturnValue();

beforeEach(() => vi.clearAllMocks());

async function playing() {
  const { editor, clock } = await editorWith(clip('a', { from: 0, to: 4 }));
  editor.media.setAssets({ assets: [asset()] });
  const manager = new AudioManager(editor);
  editor.playback.play();
  expect(start).toHaveBeenCalledOnce();
  start.mockClear();
  return { editor, clock, manager };
}

const change = (editor: Awaited<ReturnType<typeof playing>>['editor'], params: ElementParams) =>
  editor.timeline.updateElements({
    updates: [{ trackId: editor.scenes.getActiveScene().tracks.main.id, elementId: 'a', patch: { params } }],
  });

it('starts at the playhead, again after each jump, and ends with playback', async () => {
  const { editor } = await playing();
  editor.playback.seek({ time: seconds(2) });
  expect(start.mock.lastCall?.[0].position()).toBe(2);
  expect(start.mock.lastCall?.[0].clips.map(({ id }) => id)).toEqual(['a']);
  stop.mockClear();
  editor.playback.pause();
  editor.playback.seek({ time: seconds(1) });
  expect(start).toHaveBeenCalledOnce();
  expect(stop).toHaveBeenCalled();
});

it('is silent while the playhead is dragged, and sounds again after', async () => {
  const { editor } = await playing();
  editor.playback.setScrubbing({ isScrubbing: true });
  editor.playback.seek({ time: seconds(2) });
  expect(start).not.toHaveBeenCalled();
  editor.playback.setScrubbing({ isScrubbing: false });
  expect(start).toHaveBeenCalledOnce();
});

it('starts anew only for an edit that can be heard', async () => {
  const { editor, manager } = await playing();
  change(editor, { opacity: 0.5 });
  editor.playback.setVolume({ volume: 0.3 });
  expect(start).not.toHaveBeenCalled();
  expect(setVolume).toHaveBeenLastCalledWith(0.3);
  change(editor, { volume: -6 });
  expect(start).toHaveBeenCalledOnce();
  manager.dispose();
  change(editor, { volume: 0 });
  expect(start).toHaveBeenCalledOnce();
});
