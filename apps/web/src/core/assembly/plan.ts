/**
 * Turns the layers of a frame into the list of what to draw, from bottom to top.
 *
 *     in    Layer, Layer, …            from the block's beginning
 *     out   Drawing Picture Picture …  right behind them: what to draw, its own picture and its mask's
 *
 * Lengths are pixels of the frame, counted from its top left corner. frame-plan.ts knows the order of the fields.
 */
import { BLOCK, reserve } from './block';
import { blurReduction, remainingSigma } from './blur';

@unmanaged
class Layer {
  opaque: f64;
  textureWidth: f64;
  textureHeight: f64;
  // What part of the layer the texture covers, as fractions; the rest is clear.
  left: f64;
  top: f64;
  right: f64;
  bottom: f64;
  centerX: f64;
  centerY: f64;
  width: f64;
  height: f64;
  rotation: f64; // radians, clockwise
  flipX: f64; // -1 or 1
  flipY: f64;
  opacity: f64;
  normal: f64; // 1 when it simply covers what lies below
  sigmaX: f64;
  sigmaY: f64;
  masked: f64;
  maskSigma: f64;
}

/** A matrix from the unit square of the picture to the frame, and how to draw there. */
@unmanaged
class Drawing {
  layer: f64;
  acrossX: f64;
  acrossY: f64;
  downX: f64;
  downY: f64;
  originX: f64;
  originY: f64;
  // The pixels it can touch.
  boxLeft: f64;
  boxTop: f64;
  boxWidth: f64;
  boxHeight: f64;
  softEdges: f64; // edges lie between pixels
  exact: f64; // each pixel of the picture is one of the frame
  covers: f64; // nothing below it can be seen
}

/** A smaller or blurred copy of a part of a texture; without one the texture itself is drawn. */
@unmanaged
class Picture {
  needed: f64;
  width: f64;
  height: f64;
  // The part, as fractions of the texture. Beyond 0 to 1 it is clear.
  left: f64;
  top: f64;
  right: f64;
  bottom: f64;
  // Blur that is left to do on the copy, in its pixels.
  sigmaX: f64;
  sigmaY: f64;
}

// Where a layer's own pixels lie that are worth drawing, from its top left corner before it is turned.
let partLeft: f64 = 0;
let partTop: f64 = 0;
let partRight: f64 = 0;
let partBottom: f64 = 0;

function isWhole(value: f64): bool {
  return Math.abs(value - Math.round(value)) < 0.001;
}

/** Pixels between two neighbouring ones would blur an edge; outside the frame nobody sees it. */
function isSharpEdge(position: f64, end: f64): bool {
  return isWhole(position) || position <= 0 || position >= end;
}

/** How many times a texture may be halved before it is enlarged again on the screen. */
function halving(texturePixels: f64, framePixels: f64): f64 {
  let factor: f64 = 1;
  while (texturePixels > 2.001 * factor * framePixels && factor < texturePixels) factor *= 2;
  return factor;
}

/** Leaves out what lies outside the frame, for layers that reach far beyond it. */
function cutToFrame(layer: Layer, width: f64, height: f64): void {
  if (layer.width * layer.height <= 2 * width * height) return;
  const cos = Math.cos(layer.rotation);
  const sin = Math.sin(layer.rotation);
  let left = Infinity;
  let top = Infinity;
  let right = -Infinity;
  let bottom = -Infinity;
  for (let corner = 0; corner < 4; corner++) {
    const dx = (corner & 1 ? width : 0) - layer.centerX;
    const dy = (corner & 2 ? height : 0) - layer.centerY;
    const x = (dx * cos + dy * sin) * layer.flipX + layer.width / 2;
    const y = (dy * cos - dx * sin) * layer.flipY + layer.height / 2;
    left = Math.min(left, x);
    right = Math.max(right, x);
    top = Math.min(top, y);
    bottom = Math.max(bottom, y);
  }
  const reachX = Math.ceil(3 * layer.sigmaX) + 1;
  const reachY = Math.ceil(3 * layer.sigmaY) + 1;
  partLeft = Math.max(partLeft, Math.floor(left) - reachX);
  partRight = Math.min(partRight, Math.ceil(right) + reachX);
  partTop = Math.max(partTop, Math.floor(top) - reachY);
  partBottom = Math.min(partBottom, Math.ceil(bottom) + reachY);
}

function planPicture(layer: Layer, picture: Picture, width: f64, height: f64): void {
  const coveredWidth = (layer.right - layer.left) * layer.width;
  const coveredHeight = (layer.bottom - layer.top) * layer.height;
  partLeft = layer.left * layer.width;
  partTop = layer.top * layer.height;
  partRight = layer.right * layer.width;
  partBottom = layer.bottom * layer.height;
  picture.needed = 0;

  if (layer.sigmaX > 0 || layer.sigmaY > 0) {
    partLeft = Math.max(0, Math.floor(partLeft - 3 * layer.sigmaX));
    partTop = Math.max(0, Math.floor(partTop - 3 * layer.sigmaY));
    partRight = Math.min(layer.width, Math.ceil(partRight + 3 * layer.sigmaX));
    partBottom = Math.min(layer.height, Math.ceil(partBottom + 3 * layer.sigmaY));
    cutToFrame(layer, width, height);
    const partWidth = partRight - partLeft;
    const partHeight = partBottom - partTop;
    picture.width = Math.max(1, Math.round(partWidth / blurReduction(layer.sigmaX)));
    picture.height = Math.max(1, Math.round(partHeight / blurReduction(layer.sigmaY)));
    picture.sigmaX = remainingSigma(layer.sigmaX, partWidth / picture.width);
    picture.sigmaY = remainingSigma(layer.sigmaY, partHeight / picture.height);
  } else {
    const across = halving(layer.textureWidth, coveredWidth);
    const down = halving(layer.textureHeight, coveredHeight);
    if (across == 1 && down == 1) return;
    picture.width = Math.ceil(layer.textureWidth / across);
    picture.height = Math.ceil(layer.textureHeight / down);
    picture.sigmaX = 0;
    picture.sigmaY = 0;
  }
  picture.needed = 1;
  picture.left = (partLeft / layer.width - layer.left) / (layer.right - layer.left);
  picture.right = (partRight / layer.width - layer.left) / (layer.right - layer.left);
  picture.top = (partTop / layer.height - layer.top) / (layer.bottom - layer.top);
  picture.bottom = (partBottom / layer.height - layer.top) / (layer.bottom - layer.top);
}

/** A mask lies over the whole frame and is only ever softened. */
function planMask(layer: Layer, picture: Picture, width: f64, height: f64): void {
  const sigma = layer.maskSigma;
  picture.needed = layer.masked != 0 && sigma > 0 ? 1 : 0;
  if (!picture.needed) return;
  const reduction = blurReduction(sigma);
  picture.width = Math.max(1, Math.round(width / reduction));
  picture.height = Math.max(1, Math.round(height / reduction));
  picture.left = 0;
  picture.top = 0;
  picture.right = 1;
  picture.bottom = 1;
  picture.sigmaX = remainingSigma(sigma, width / picture.width);
  picture.sigmaY = remainingSigma(sigma, height / picture.height);
}

/** False when the layer can't be seen. */
function planDrawing(layer: Layer, drawing: Drawing, picture: Picture, width: f64, height: f64): bool {
  if (!(layer.opacity > 0 && layer.width > 0 && layer.height > 0)) return false;
  planPicture(layer, picture, width, height);
  if (!(partRight > partLeft && partBottom > partTop)) return false;

  const cos = Math.cos(layer.rotation);
  const sin = Math.sin(layer.rotation);
  const straight = Math.abs(sin) < 1e-9;
  const x = (partLeft - layer.width / 2) * layer.flipX;
  const y = (partTop - layer.height / 2) * layer.flipY;
  const across = (partRight - partLeft) * layer.flipX;
  const down = (partBottom - partTop) * layer.flipY;
  drawing.acrossX = across * cos;
  drawing.acrossY = across * sin;
  drawing.downX = -down * sin;
  drawing.downY = down * cos;
  drawing.originX = layer.centerX + x * cos - y * sin;
  drawing.originY = layer.centerY + x * sin + y * cos;

  const left = drawing.originX + Math.min(0, drawing.acrossX) + Math.min(0, drawing.downX);
  const right = drawing.originX + Math.max(0, drawing.acrossX) + Math.max(0, drawing.downX);
  const top = drawing.originY + Math.min(0, drawing.acrossY) + Math.min(0, drawing.downY);
  const bottom = drawing.originY + Math.max(0, drawing.acrossY) + Math.max(0, drawing.downY);
  if (!(left < width && right > 0 && top < height && bottom > 0)) return false;

  const sharp =
    straight &&
    isSharpEdge(left, width) && isSharpEdge(right, width) &&
    isSharpEdge(top, height) && isSharpEdge(bottom, height);
  const pictureWidth = picture.needed ? picture.width : layer.textureWidth;
  const pictureHeight = picture.needed ? picture.height : layer.textureHeight;
  drawing.softEdges = sharp ? 0 : 1;
  drawing.exact =
    sharp && isWhole(left) && isWhole(top) &&
    Math.abs(right - left - pictureWidth) < 0.001 && Math.abs(bottom - top - pictureHeight) < 0.001 ? 1 : 0;
  drawing.covers =
    sharp && left < 0.001 && top < 0.001 && right > width - 0.001 && bottom > height - 0.001 &&
    layer.opaque != 0 && layer.opacity >= 1 && layer.normal != 0 && layer.masked == 0 ? 1 : 0;

  // Soft edges are drawn with a margin, whose pixels are written as well.
  const margin: f64 = sharp ? 0 : 1;
  drawing.boxLeft = Math.max(0, Math.floor(left) - margin);
  drawing.boxTop = Math.max(0, Math.floor(top) - margin);
  drawing.boxWidth = Math.min(width, Math.ceil(right) + margin) - drawing.boxLeft;
  drawing.boxHeight = Math.min(height, Math.ceil(bottom) + margin) - drawing.boxTop;
  return true;
}

/** Returns the number of drawings: layers that can't be seen, or only below a covering one, are left out. */
export function planFrame(count: i32, width: f64, height: f64): i32 {
  const first = BLOCK + <usize>count * offsetof<Layer>();
  const size = offsetof<Drawing>() + 2 * offsetof<Picture>();
  reserve(first + <usize>count * size - BLOCK);
  let planned = 0;
  for (let i = 0; i < count; i++) {
    const layer = changetype<Layer>(BLOCK + <usize>i * offsetof<Layer>());
    const at = first + <usize>planned * size;
    const drawing = changetype<Drawing>(at);
    const picture = changetype<Picture>(at + offsetof<Drawing>());
    if (!planDrawing(layer, drawing, picture, width, height)) continue;
    planMask(layer, changetype<Picture>(at + offsetof<Drawing>() + offsetof<Picture>()), width, height);
    drawing.layer = i;
    if (drawing.covers && planned > 0) {
      memory.copy(first, at, size);
      planned = 0;
    }
    planned++;
  }
  return planned;
}
