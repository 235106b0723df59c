/*
 * Checks which layers `planFrame` keeps and how large the copies are that it wants of their
 * textures, using the real core module and no drawing. `plan` puts layers into a frame of 1920 ×
 * 1080 and gives every texture the same facts, so a test states only what differs from an opaque
 * texture that fills its layer.
 */
import { expect, test } from 'vitest';
import { layer as layerOf } from '../../testing/layers.ts';
import type { LayerItem } from './frame.ts';
import { planFrame, type TextureFacts, WHOLE } from './frame-plan.ts';

const SIZE = { width: 1920, height: 1080 };

const layer = (textureId: string, look?: Partial<LayerItem>) => layerOf(textureId, SIZE, look);
/**
 * Changes single fields of the transform that a layer of the frame's size has.
 */
const place = (transform: Partial<LayerItem['transform']>) => ({
  transform: { ...layer('').transform, ...transform },
});

function plan(items: LayerItem[], texture: Partial<TextureFacts> = {}) {
  // Holds for every id, so an override such as `opaque: false` applies to `below` as well as to
  // `film`.
  const facts = { ...SIZE, part: WHOLE, opaque: true, ...texture };
  return planFrame({ ...SIZE, clear: { color: [0, 0, 0, 1] }, items }, () => facts);
}

test.each<[string, Partial<LayerItem>, Partial<TextureFacts>?]>([
  ['see-through', { opacity: 0.99 }],
  ['mixed', { blendMode: 'screen' }],
  ['masked', { mask: { textureId: 'mask', feather: 0, inverted: false } }],
  ['smaller', place({ width: 1919 })],
  ['turned', place({ rotationDegrees: 1 })],
  ['with clear parts', {}, { opaque: false }],
])('a film that fills the frame hides what lies below, unless it is %s', (_name, look, texture) => {
  // The counterpart to each row: with nothing changed, `below` is dropped.
  expect(plan([layer('below'), layer('film')]).map(({ item }) => item)).toEqual([layer('film')]);
  expect(plan([layer('below'), layer('film', look)], texture)).toHaveLength(2);
});

test('what can not be seen is not drawn', () => {
  // The last two lie one pixel outside: a right edge at -961 + 960 = -1, and a top edge at 1621 -
  // 540 = 1081.
  const unseen = [{ opacity: 0 }, place({ width: 0 }), place({ centerX: -961 }), place({ centerY: 1621 })];
  expect(plan(unseen.map((look) => layer('film', look)))).toEqual([]);
});

test('a picture is made smaller before it is drawn far smaller', () => {
  const small = (width: number) => plan([layer('film', place({ width, height: 1080 }))])[0]?.picture;
  expect(small(960)).toBeNull();
  // The copy is a quarter as wide, 1920 / 4 = 480, and still no narrower than the 400 drawn. The
  // height is not reduced, so it keeps its 1080 rows.
  expect(small(400)).toMatchObject({ width: 480, height: 1080, sigmaX: 0 });
  expect(small(100)).toMatchObject({ width: 120 });
});

test('a strong blur runs on fewer pixels, and only where it can be seen', () => {
  const blur = (sigma: number) => ({
    effectPassGroups: [
      [
        { shader: 'gaussian-blur', uniforms: { u_sigma: sigma, u_step: 1, u_direction: [1, 0] } },
        { shader: 'gaussian-blur', uniforms: { u_sigma: sigma, u_step: 1, u_direction: [0, 1] } },
      ],
    ],
  });
  expect(plan([layer('film', blur(1))])[0]?.picture).toMatchObject({ width: 1920, sigmaX: 1 });
  // An eighth of each side: 1920 / 8 = 240 and 1080 / 8 = 135.
  expect(plan([layer('film', blur(16))])[0]?.picture).toMatchObject({ width: 240, height: 135 });
  const title = { left: 0.25, top: 0.5, right: 0.5, bottom: 0.75 };
  // The title covers a quarter of the width, 480 pixels; the other 6 leave room for the blur to
  // run out, three sigmas on each side.
  expect(plan([layer('title', blur(1))], { part: title })[0]?.picture).toMatchObject({ width: 480 + 6 });
  const huge = { ...place({ width: 19_200, height: 10_800 }), ...blur(4) };
  // Only a tenth of the layer's width fits into the frame, so the copy must stay near the frame's
  // size instead of growing to 19,200.
  expect(plan([layer('film', huge)])[0]?.picture?.width).toBeLessThan(2000);
});
