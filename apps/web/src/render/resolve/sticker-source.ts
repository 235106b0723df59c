import { resolveStickerId } from '../../model/stickers/registry.ts';
import type { Picture } from '../picture.ts';
import { loadImageElement, PictureCache } from './image-source.ts';

const stickers = new PictureCache();

async function loadSticker(stickerId: string): Promise<Picture> {
  const url = resolveStickerId({ stickerId, options: { width: 200, height: 200 } });
  return loadImageElement(url).catch(() => {
    throw new Error(`Failed to load sticker: ${stickerId}`);
  });
}

export const loadStickerSource = ({ stickerId }: { stickerId: string }): Promise<Picture> =>
  stickers.load(stickerId, () => loadSticker(stickerId));
