import { type Blur, combinedBlur, featherBlur } from './blur.ts';
import type { FrameDescriptor, FrameItem, LayerItem } from './frame.ts';
import { core, coreBlock } from './module.ts';

/** The fields of the module's records, in its order: each is one 64-bit number. */
const LAYER = [
  'opaque',
  'textureWidth',
  'textureHeight',
  'left',
  'top',
  'right',
  'bottom',
  'centerX',
  'centerY',
  'width',
  'height',
  'rotation',
  'flipX',
  'flipY',
  'opacity',
  'normal',
  'sigmaX',
  'sigmaY',
  'masked',
  'maskSigma',
] as const;
const DRAWING = [
  'layer',
  'acrossX',
  'acrossY',
  'downX',
  'downY',
  'originX',
  'originY',
  'boxLeft',
  'boxTop',
  'boxWidth',
  'boxHeight',
  'softEdges',
  'exact',
  'covers',
] as const;
const PICTURE = ['needed', 'width', 'height', 'left', 'top', 'right', 'bottom', 'sigmaX', 'sigmaY'] as const;

type Numbers<Names extends readonly string[]> = Record<Names[number], number>;
type PlannedLayer = Numbers<typeof LAYER>;

/** What the plan has to know of a texture. */
export interface TextureFacts {
  /** In its own pixels. */
  readonly width: number;
  readonly height: number;
  /** What the texture covers of the layer's box, in fractions; the rest is clear. */
  readonly part: Pick<PlannedLayer, 'left' | 'top' | 'right' | 'bottom'>;
  readonly opaque: boolean;
}

export const WHOLE: TextureFacts['part'] = { left: 0, top: 0, right: 1, bottom: 1 };

/** A smaller or blurred copy of a part of a texture. */
export type PlannedPicture = Numbers<typeof PICTURE>;

/** Where and how an item is drawn: a matrix from the unit square of its picture to the pixels of the frame. */
export interface PlannedDrawing<Item extends FrameItem = FrameItem> extends Numbers<typeof DRAWING> {
  readonly item: Item;
  /** Null when the texture is drawn as it is. */
  readonly picture: PlannedPicture | null;
  /** Null when the mask, if there is one, keeps its own edge. */
  readonly mask: PlannedPicture | null;
}

const BYTES = 8;

function describeLayer(item: LayerItem, blur: Blur, texture: TextureFacts): PlannedLayer {
  const { transform, mask } = item;
  return {
    ...transform,
    ...blur,
    ...texture.part,
    opaque: Number(texture.opaque),
    textureWidth: texture.width,
    textureHeight: texture.height,
    rotation: (transform.rotationDegrees * Math.PI) / 180,
    flipX: transform.flipX ? -1 : 1,
    flipY: transform.flipY ? -1 : 1,
    opacity: item.opacity,
    normal: Number(item.blendMode === 'normal'),
    masked: Number(mask !== null),
    maskSigma: featherBlur(mask?.feather ?? 0).sigmaX,
  };
}

/** An effect on all that lies below is a layer too: it shows the frame so far. */
function describeSceneEffect({ width, height }: FrameDescriptor, blur: Blur): PlannedLayer {
  return {
    ...WHOLE,
    ...blur,
    opaque: 0,
    textureWidth: width,
    textureHeight: height,
    centerX: width / 2,
    centerY: height / 2,
    width,
    height,
    rotation: 0,
    flipX: 1,
    flipY: 1,
    opacity: 1,
    normal: 1,
    masked: 0,
    maskSigma: 0,
  };
}

function read<Names extends readonly string[]>(names: Names, numbers: Float64Array, start: number) {
  return Object.fromEntries(names.map((name, index) => [name, numbers[start + index]])) as Numbers<Names>;
}

function readPicture(numbers: Float64Array, start: number): PlannedPicture | null {
  return numbers[start] ? read(PICTURE, numbers, start) : null;
}

/** What to draw, from bottom to top; what can't be seen is left out. */
export function planFrame(
  frame: FrameDescriptor,
  textureOf: (textureId: string) => TextureFacts,
): PlannedDrawing[] {
  const items: FrameItem[] = [];
  const layers: PlannedLayer[] = [];
  for (const item of frame.items) {
    const blur = combinedBlur(item.effectPassGroups.flat());
    if (item.type === 'sceneEffect' && blur.sigmaX + blur.sigmaY === 0) continue;
    items.push(item);
    layers.push(
      item.type === 'layer'
        ? describeLayer(item, blur, textureOf(item.textureId))
        : describeSceneEffect(frame, blur),
    );
  }

  const layerBytes = layers.length * LAYER.length * BYTES;
  const input = coreBlock(layerBytes);
  const fields = new Float64Array(input.buffer, input.byteOffset, layers.length * LAYER.length);
  let at = 0;
  for (const layer of layers) for (const name of LAYER) fields[at++] = layer[name];

  const count = core.planFrame(layers.length, frame.width, frame.height);
  const size = DRAWING.length + 2 * PICTURE.length;
  const output = coreBlock(layerBytes + count * size * BYTES);
  const numbers = new Float64Array(output.buffer, output.byteOffset + layerBytes, count * size);
  return Array.from({ length: count }, (_, index) => {
    const start = index * size;
    const drawing = read(DRAWING, numbers, start);
    return {
      ...drawing,
      item: items[drawing.layer] as FrameItem,
      picture: readPicture(numbers, start + DRAWING.length),
      mask: readPicture(numbers, start + DRAWING.length + PICTURE.length),
    };
  });
}
