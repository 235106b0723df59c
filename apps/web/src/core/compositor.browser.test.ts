/*
 * Draws the same scenes with a GPU compositor and a plain canvas one, in a real browser, and
 * compares the pixels. A scene goes through `show`, which resizes, uploads, draws and reads the
 * canvas back; `expectSameOnBoth` does that on both and then checks what an encoder gets. The two
 * compositors are made once and shared, so size and textures carry over from one test to the next.
 * `capture` relies on this: it uploads nothing and needs the scene to have been shown on the GPU
 * first.
 */
import { expect, test } from 'vitest';
import { layer } from '../../testing/layers.ts';
import { CanvasCompositor } from './canvas-compositor.ts';
import type { Compositor, Size } from './compositor-types.ts';
import { BLEND_MODES, type FrameDescriptor, type FrameItem, type LayerItem } from './frame.ts';
import { GpuCompositor } from './gpu/compositor.ts';

/**
 * From 0 to 255, without alpha: the frames here are cleared to opaque black.
 */
type Color = readonly [red: number, green: number, blue: number];
type Draw = (context: OffscreenCanvasRenderingContext2D, size: Size) => void;

/**
 * The keys double as the names in the `test.each` tables that look a compositor up.
 */
const compositors: Record<'gpu' | 'canvas', Compositor> = {
  gpu: new GpuCompositor({ onLost() {}, onRestored() {} }),
  canvas: new CanvasCompositor(),
};

const fill =
  (color: string): Draw =>
  (context, { width, height }) => {
    context.fillStyle = color;
    context.fillRect(0, 0, width, height);
  };

function paint(size: Size, draw: Draw): OffscreenCanvas {
  const canvas = new OffscreenCanvas(size.width, size.height);
  draw(canvas.getContext('2d') as OffscreenCanvasRenderingContext2D, size);
  return canvas;
}

/**
 * The opaque clear colour means that half-clear layers end up mixed with black, never with the
 * page.
 */
const frameOf = (size: Size, items: readonly FrameItem[]): FrameDescriptor => ({
  ...size,
  clear: { color: [0, 0, 0, 1] },
  items,
});

/** The pixels that the page would show. */
function pixelsOf(source: CanvasImageSource, { width, height }: Size): ImageData {
  // Only a 2D context can hand out its pixels this way, so the source is copied first, whatever
  // kind of canvas it is.
  const canvas = new OffscreenCanvas(width, height);
  const context = canvas.getContext('2d') as OffscreenCanvasRenderingContext2D;
  // Stretches the source to the wanted size. A canvas that holds fewer pixels than its scene can
  // thus still be compared value by value.
  context.drawImage(source, 0, 0, width, height);
  return context.getImageData(0, 0, width, height);
}

/**
 * Four bytes for each pixel, row after row: (8, 8) in a picture 16 wide starts at (8 * 16 + 8) * 4
 * = 544.
 */
const at = ({ data, width }: ImageData, x: number, y: number): Color => {
  const [red = 0, green = 0, blue = 0] = data.slice((y * width + x) * 4);
  return [red, green, blue];
};

function expectNear(found: readonly number[], wanted: readonly number[], tolerance: number): void {
  // Compares as many values as were found. Once one is too far off, the exact comparison below is
  // bound to fail as well, and its message shows both colours in full.
  const isNear = found.every((value, index) => Math.abs(value - (wanted[index] ?? 0)) <= tolerance);
  if (!isNear) expect(found).toEqual(wanted);
}

interface Scene {
  readonly size: Size;
  /**
   * By id, in the order of upload: a frame used as a texture has to come after the textures it
   * draws. The id `below` also matters to `expectSameOnBoth`, which uploads it a second time as
   * bytes.
   */
  readonly textures: Readonly<Record<string, OffscreenCanvas | FrameDescriptor>>;
  readonly items: readonly FrameItem[];
}

function show(compositor: Compositor, { size, textures, items }: Scene): ImageData {
  // Has to come before the draw, since a new size counts from the next drawn frame on.
  compositor.resize(size);
  for (const [id, source] of Object.entries(textures))
    compositor.upload({ id, source, width: source.width, height: source.height });
  compositor.draw(frameOf(size, items));
  return pixelsOf(compositor.canvas, size);
}

/** The share of values that differ by more than the tolerance. */
function oddShare(a: ArrayLike<number>, b: ArrayLike<number>, tolerance: number): number {
  // Counts single values, not pixels: a pixel that is wrong in red, green and blue, but not in
  // alpha, adds three.
  let odd = 0;
  for (let index = 0; index < a.length; index++)
    if (Math.abs((a[index] ?? 0) - (b[index] ?? 0)) > tolerance) odd++;
  return odd / a.length;
}

async function capture({ size, items }: Scene): Promise<Uint8Array> {
  // The inner call returns a `Capture`, which is called at once, before another frame can be
  // drawn.
  const frame = compositors.gpu.capture(frameOf(size, items), { timestamp: 0, duration: 1 })();
  const bytes = new Uint8Array(frame.allocationSize());
  await frame.copyTo(bytes);
  // Whoever fetches a captured frame has to close it, and only after the copy is done.
  frame.close();
  return bytes;
}

/** The GPU draws what a plain canvas draws, but for the odd pixel along an edge; an encoder gets the very same. */
async function expectSameOnBoth(scene: Scene, { tolerance = 3, odd = 0 } = {}): Promise<void> {
  const [gpu, canvas] = [show(compositors.gpu, scene), show(compositors.canvas, scene)];
  expect(oddShare(gpu.data, canvas.data, tolerance)).toBeLessThanOrEqual(odd);
  // Stricter than the comparison above: shown and captured frames come from the same GPU, so no
  // value may differ by more than 2.
  expect(oddShare(gpu.data, await capture(scene), 2)).toBe(0);
  const { below } = scene.textures;
  // `below` may also be missing or be a frame; there are no bytes to hand over then.
  if (!(below instanceof OffscreenCanvas)) return;
  // The same as a film picture: then only what lies above it is fetched.
  const { width, height } = below;
  // Copied because `ImageData` holds clamped bytes and `Pixels` wants plain ones. Without
  // `hasAlpha` they count as opaque, so `below` must have no clear parts.
  const data = new Uint8Array(pixelsOf(below, below).data);
  compositors.gpu.upload({ id: 'below', source: { data, width, height }, width, height });
  expect(oddShare(gpu.data, await capture(scene), 2)).toBe(0);
}

const SMALL: Size = { width: 16, height: 16 };

// The wanted colours follow from the formulas of the modes. Multiply gives 64 * 200 / 255 = 50 for
// red; normal at half opacity gives (64 + 200) / 2 = 132.
test.each([
  ['normal', 1, [200, 100, 50]],
  ['multiply', 1, [50, 50, 38]],
  ['screen', 1, [214, 178, 204]],
  ['overlay', 1, [100, 101, 152]],
  ['soft-light', 1, [100, 114, 162]],
  ['luminosity', 1, [73, 137, 200]],
  ['normal', 0.5, [132, 114, 120]],
] as const)('%s at opacity %d', (blendMode, opacity, wanted) => {
  const scene: Scene = {
    size: SMALL,
    textures: { below: paint(SMALL, fill('rgb(64 128 191)')), above: paint(SMALL, fill('rgb(200 100 50)')) },
    items: [layer('below', SMALL), layer('above', SMALL, { blendMode, opacity })],
  };
  for (const compositor of Object.values(compositors))
    expectNear(at(show(compositor, scene), 8, 8), wanted, 2);
});

/** All hues from left to right; from top to bottom darker, or more and more transparent. */
const rainbow =
  (fadesOut: boolean): Draw =>
  (context, { width, height }) => {
    for (let x = 0; x < width; x++)
      for (let y = 0; y < height; y++) {
        // Runs from 1 in the top row to 1 / height in the last, so no row is fully clear or fully
        // black.
        const share = 1 - y / height;
        context.fillStyle = fadesOut
          ? `hsl(${(x * 360) / width} 80% 60% / ${share})`
          : `hsl(${(x * -360) / width} 70% ${share * 100}%)`;
        // One pixel at a time, so that each has exactly its own colour and no gradient of the
        // browser plays a part.
        context.fillRect(x, y, 1, 1);
      }
  };

const PICTURE: Size = { width: 64, height: 48 };

// The hues of the two pictures run in opposite directions, so most columns mix two different ones.
// No odd values are allowed, as nothing is scaled or turned.
test.each(BLEND_MODES)('%s mixes every colour as a plain canvas does', async (blendMode) => {
  await expectSameOnBoth({
    size: PICTURE,
    textures: { below: paint(PICTURE, rainbow(false)), above: paint(PICTURE, rainbow(true)) },
    items: [layer('below', PICTURE), layer('above', PICTURE, { blendMode, opacity: 0.8 })],
  });
});

/**
 * One group of two passes, first across and then down; a single sigma serves both directions.
 */
const gaussian = (sigmaX: number, sigmaY = sigmaX) => [
  [
    { shader: 'gaussian-blur', uniforms: { u_sigma: sigmaX, u_step: 1, u_direction: [1, 0] } },
    { shader: 'gaussian-blur', uniforms: { u_sigma: sigmaY, u_step: 1, u_direction: [0, 1] } },
  ],
];

test.each(['gpu', 'canvas'] as const)('a blurred edge on the %s', (name) => {
  const size: Size = { width: 1920, height: 1080 };
  const halves: Draw = (context) => {
    fill('black')(context, size);
    fill('white')(context, size);
    // Clear rather than black, so the blur has to spread alpha too. Over the black frame, each
    // value is then 255 times the blurred alpha.
    context.clearRect(0, 0, 960, 1080);
  };
  const scene: Scene = {
    size,
    textures: { halves: paint(size, halves) },
    items: [layer('halves', size, { effectPassGroups: gaussian(10) })],
  };
  const picture = show(compositors[name], scene);
  const row = [940, 950, 960, 970, 980].map((x) => at(picture, x, 540)[0]);
  // The Gaussian curve around the edge at 960. The middle of pixel 970 lies 10.5 pixels, or 1.05
  // sigmas, to the right, where the curve has reached 0.853: 217 of 255.
  expectNear(row, [6, 44, 133, 217, 250], 3);
});

const FRAME: Size = { width: 320, height: 180 };
/**
 * Puts the centre a little left of the frame's middle at 160, so that a layer placed from the
 * wrong side shows.
 */
const place = (transform: Partial<LayerItem['transform']>) => ({
  transform: { ...layer('', PICTURE).transform, centerX: 150, centerY: 90, ...transform },
});
const disc: Draw = (context, { width, height }) => {
  context.fillStyle = 'white';
  // Off centre in both directions, and cut by the top edge: in a frame of 320 × 180 it reaches
  // from y = -15 to 105. The end angle of 7 is more than a full turn, which closes the ellipse.
  context.ellipse(width / 3, height / 4, width / 5, height / 3, 0, 0, 7);
  context.fill();
};

/**
 * All three textures are uploaded even where no item uses them; `items` go on top of the teal.
 */
const onTeal = (...items: FrameItem[]): Scene => ({
  size: FRAME,
  textures: {
    below: paint(FRAME, fill('teal')),
    above: paint(PICTURE, rainbow(true)),
    mask: paint(FRAME, disc),
  },
  items: [layer('below', FRAME), ...items],
});

test.each<[string, Partial<LayerItem>]>([
  ['between pixels', place({ centerX: 150.3, centerY: 90.6, width: 200, height: 140 })],
  ['turned', place({ width: 200, height: 140, rotationDegrees: 30 })],
  ['mirrored and turned', place({ width: 200, height: 140, rotationDegrees: -75, flipX: true })],
  ['upside down', place({ flipY: true, centerX: 152, centerY: 84 })],
  ['tiny', place({ width: 12, height: 9 })],
  ['far larger than the frame', place({ width: 2000, height: 1600, rotationDegrees: 10 })],
  ['blurred', { ...place({ width: 200, height: 140 }), effectPassGroups: gaussian(6, 3) }],
  [
    'blurred and turned',
    { ...place({ width: 200, height: 140, rotationDegrees: 30 }), effectPassGroups: gaussian(2) },
  ],
  [
    'masked',
    { ...place({ width: 300, height: 170 }), mask: { textureId: 'mask', feather: 0, inverted: false } },
  ],
  [
    'masked the other way round',
    { ...place({ width: 300, height: 170 }), mask: { textureId: 'mask', feather: 0, inverted: true } },
  ],
  [
    'masked softly',
    { ...place({ width: 300, height: 170 }), mask: { textureId: 'mask', feather: 30, inverted: false } },
  ],
  [
    'masked and mixed',
    {
      ...place({ width: 300, height: 170 }),
      blendMode: 'difference',
      mask: { textureId: 'mask', feather: 12, inverted: true },
    },
  ],
])('a layer %s looks as on a plain canvas', async (_name, look) => {
  // Edges are smoothed differently, so 1% of the values may be further off: 2304 of the 230,400 in
  // this frame.
  await expectSameOnBoth(onTeal(layer('above', PICTURE, look)), { tolerance: 6, odd: 0.01 });
});

test('a frame within a frame looks as on a plain canvas', async () => {
  const scene = onTeal(layer('above', PICTURE, place({ width: 200, height: 140, rotationDegrees: 30 })));
  // `inner` is spread in last and so uploaded after the textures it draws. It sits 10 pixels left
  // of the frame's middle, which leaves a strip of plain teal on the right.
  await expectSameOnBoth(
    {
      ...scene,
      textures: { ...scene.textures, inner: frameOf(FRAME, scene.items) },
      items: [layer('below', FRAME), layer('inner', FRAME, { opacity: 0.5, ...place(FRAME) })],
    },
    { tolerance: 6, odd: 0.01 },
  );
});

test.each(['gpu', 'canvas'] as const)('a mixed layer leaves the pixels beside it alone on the %s', (name) => {
  // Reaches from 100.3 to 200.7 across and from 50.3 to 120.7 down. Pixels 100 and 200 are partly
  // covered; 99 and 201 are the first that must stay teal, as are rows 49 and 121.
  const between = place({ centerX: 150.5, centerY: 85.5, width: 100.4, height: 70.4 });
  const picture = show(compositors[name], onTeal(layer('above', PICTURE, { ...between, blendMode: 'hue' })));
  const beside = [at(picture, 99, 85), at(picture, 201, 85), at(picture, 150, 49), at(picture, 150, 121)];
  for (const color of beside) expectNear(color, [0, 128, 128], 1);
});

test('an encoder gets whole frames while only a part of them changes', async () => {
  const scene = onTeal();
  // Uploads the textures and sets the size; the loop below only draws and captures.
  show(compositors.gpu, scene);
  const turned = (centerX: number) =>
    layer('above', PICTURE, place({ width: 90, height: 60, rotationDegrees: 20, centerX }));
  const still = layer('above', PICTURE, place({ width: 50, height: 50, centerX: 40, centerY: 40 }));
  // The repeated 140 asks for a frame in which nothing has moved.
  const moving = [60, 140, 140, 250].map((centerX) => [...scene.items, still, turned(centerX)]);
  // After the moves come a frame without layers, one without the still layer, and the very first
  // again, so that layers vanish and return between captures.
  for (const items of [...moving, scene.items, [...scene.items, turned(60)], moving[0] ?? []]) {
    compositors.gpu.draw(frameOf(FRAME, items));
    const shown = pixelsOf(compositors.gpu.canvas, FRAME);
    expect(oddShare(shown.data, await capture({ ...scene, items }), 2)).toBe(0);
  }
});

test('an effect changes all that lies below it, and nothing above', async () => {
  const above = layer('above', PICTURE, place({ width: 200, height: 140, rotationDegrees: 30 }));
  const effect: FrameItem = { type: 'sceneEffect', effectPassGroups: gaussian(5) };
  // The last layer lies above the effect and has to stay sharp, while teal and the turned layer
  // are blurred together.
  await expectSameOnBoth(onTeal(above, effect, layer('above', PICTURE)), { tolerance: 6, odd: 0.01 });
});

test.each([
  [12_000, 24],
  [24, 12_000],
])('on a canvas of %i × %i, which the browser gives fewer pixels, all is in its place', (width, height) => {
  const size = { width, height };
  // At 12,000 × 24 this is x from 6000 to 9000 and y from 12 to 18. The mask is white just there,
  // so the layer that fills the canvas shows only in that part.
  const box = { x: width / 2, y: height / 2, width: width / 4, height: height / 4 };
  const corner: Draw = (context) => {
    context.fillStyle = 'white';
    context.fillRect(box.x, box.y, box.width, box.height);
  };
  // Lies in the other half, from 1500 to 4500 and from 3 to 9, so the two layers never overlap.
  const quarter = { centerX: width / 4, centerY: height / 4, width: width / 4, height: height / 4 };
  const scene: Scene = {
    size,
    textures: {
      below: paint(size, fill('rgb(64 128 191)')),
      above: paint(SMALL, fill('rgb(200 100 50)')),
      mask: paint(size, corner),
    },
    items: [
      layer('below', size),
      layer('above', size, { mask: { textureId: 'mask', feather: 0, inverted: false, box } }),
      layer('above', size, {
        blendMode: 'difference',
        transform: { ...layer('above', size).transform, ...quarter },
      }),
    ],
  };
  const [gpu, canvas] = [show(compositors.gpu, scene), show(compositors.canvas, scene)];
  // Reading back stretches a smaller canvas and softens its edges, hence up to 3% of odd values; a
  // layer in the wrong place would exceed that.
  expect(oddShare(gpu.data, canvas.data, 3)).toBeLessThan(0.03);
});
