import { expect, test } from 'vitest';
import { asset, clip, editorWith } from '../../testing/editor.ts';
import type { VideoElement } from '../model/elements/types.ts';
import type { MaskType } from '../model/masks/types.ts';
import { applyMaskToClip } from './apply-mask.ts';

async function open(more: Partial<VideoElement> = {}) {
  const { editor } = await editorWith(clip('film', { from: 2, to: 4 }, more));
  editor.media.setAssets({ assets: [asset({ width: 1920, height: 1080 })] });
  const ref = { trackId: editor.scenes.getActiveScene().tracks.main.id, elementId: 'film' };
  return {
    editor,
    ref,
    apply: (maskType: MaskType) => applyMaskToClip({ ...ref, editor, maskType }),
    masks: () => (editor.timeline.getElementByRef(ref) as VideoElement).masks,
  };
}

test.each<[string, Partial<VideoElement>, number]>([
  ['a clip beside the playhead', {}, 0.3375],
  ['a cropped and mirrored clip', { params: { 'crop.left': 0.4, 'transform.scaleX': -1 } }, 0.5625],
  ['a hidden clip', { hidden: true }, 0.6],
  ['a clip without width', { params: { 'transform.scaleX': 0 } }, 0.6],
])('a new mask suits %s', async (_name, more, width) => {
  const { editor, ref, masks } = await open(more);
  expect(editor.timeline.addClipEffect({ ...ref, effectType: 'mask:rectangle' })).toBe('');
  expect(masks()).toMatchObject([
    { type: 'rectangle', params: { width: expect.closeTo(width, 6), height: 0.6 } },
  ]);
  editor.command.undo();
  expect([masks(), editor.command.canUndo()]).toEqual([undefined, false]);
});

test('another shape keeps the id, edge and outline of the first mask; the same one changes nothing', async () => {
  const kept = {
    feather: 300,
    inverted: true,
    strokeColor: '#ff0000',
    strokeWidth: 4,
    strokeAlign: 'inside',
  };
  const second = { id: 'second', type: 'heart', params: {} };
  const { editor, ref, apply, masks } = await open({
    masks: [{ id: 'first', type: 'ellipse', params: { ...kept, centerX: 0.3, rotation: 20 } }, second],
  });
  expect(apply('ellipse')).toEqual({ ok: true, change: 'same', elementType: 'video' });
  expect(editor.command.canUndo()).toBe(false);
  expect(apply('star')).toMatchObject({ change: 'replace' });
  expect(masks()).toMatchObject([
    { id: 'first', type: 'star', params: { ...kept, centerX: 0, rotation: 0 } },
    second,
  ]);
  expect(applyMaskToClip({ ...ref, elementId: 'gone', editor, maskType: 'star' })).toEqual({
    ok: false,
    reason: 'not-found',
  });
});

test('a title takes no mask', async () => {
  const { apply } = await open({ type: 'text' as 'video' });
  expect(apply('star')).toEqual({ ok: false, reason: 'not-maskable' });
});
