import { createHash } from 'node:crypto';
import type { OverlayOptions, Sharp } from 'sharp';
import { abridged } from '../../base/text.ts';
import { type Picture, plate, type Size, upright } from '../../media/pictures.ts';
import { sharp } from '../../media/sharp.ts';
import { SAMPLE_MARK } from '../model.ts';

/** Numbers from 0 to 1 that a text always gives again. */
function drawnFrom(text: string): (index: number) => number {
  const hash = createHash('sha256').update(text).digest();
  return (index) => hash.readUInt8(index % hash.length) / 255;
}

export function sizeOf(ratio: string, longSide: number): Size {
  const [across = 1, down = 1] = ratio.split(':').map(Number);
  const scale = longSide / Math.max(across, down);
  return { width: across * scale, height: down * scale };
}

/** The size times the factor, but with no side longer than 4096. */
export function scaled({ width, height }: Size, factor: number): Size {
  const scale = Math.min(factor, 4096 / Math.max(width, height));
  return { width: Math.max(1, Math.round(width * scale)), height: Math.max(1, Math.round(height * scale)) };
}

/** Soft colours that belong to the text. */
export function paint({ width, height }: Size, text: string): Sharp {
  const drawn = drawnFrom(text);
  const colour = (turn: number, light: number) =>
    `hsl(${Math.round(drawn(0) * 360 + turn) % 360},70%,${light}%)`;
  const discs = [1, 2, 3, 4, 5].map(
    (disc) =>
      `<circle cx="${drawn(disc * 4) * width}" cy="${drawn(disc * 4 + 1) * height}" r="${(0.08 + drawn(disc * 4 + 2) * 0.22) * width}"
        fill="${colour(drawn(disc * 4 + 3) * 120, 75)}" opacity="0.4"/>`,
  );
  return sharp(
    Buffer.from(`<svg width="${width}" height="${height}">
      <linearGradient id="sky" x2="1" y2="1"><stop stop-color="${colour(0, 62)}"/><stop offset="1" stop-color="${colour(40 + drawn(1) * 60, 42)}"/></linearGradient>
      <rect width="100%" height="100%" fill="url(#sky)"/>${discs.join('')}</svg>`),
  );
}

/** The picture filling the size, cut where it is too long. */
export const filling = ({ bytes }: Picture, size: Size): Sharp =>
  upright(bytes).resize(size).flatten({ background: '#fff' });

interface Lettering {
  /** Large, in the middle. */
  readonly headline?: string;
  /** Small, at the top. */
  readonly caption?: string;
  readonly layers?: readonly OverlayOptions[];
}

/** The finished PNG, marked as a sample at its foot. Words that a tiny picture has no room for are left out. */
export async function finish(
  ground: Sharp,
  { width, height }: Size,
  { headline = '', caption = '', layers = [] }: Lettering = {},
): Promise<Buffer> {
  const unit = Math.max(Math.min(width, height) / 36, 8);
  const room = Math.max(Math.round(width * 0.9), 40);
  const words = abridged(headline.trim(), 120);
  const [middle, top, foot] = await Promise.all([
    plate(words, Math.round(unit * (words.length > 40 ? 1.3 : 2)), room),
    plate(abridged(caption.trim(), 60), Math.round(unit * 1.1), room),
    plate(SAMPLE_MARK, Math.round(unit), room),
  ]);
  const placed = (made: typeof foot, share: number): OverlayOptions[] =>
    made && made.width <= width && made.height <= height
      ? [
          {
            input: made.input,
            raw: made.raw,
            left: Math.round((width - made.width) / 2),
            top: Math.round((height - made.height) * share),
          },
        ]
      : [];
  return ground
    .composite([...layers, ...placed(middle, 0.5), ...placed(top, 0.03), ...placed(foot, 0.97)])
    .png({ compressionLevel: 3 })
    .toBuffer();
}
