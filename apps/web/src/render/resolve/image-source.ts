import { leftBehind } from '../../lib/left-behind.ts';
import type { Picture } from '../picture.ts';

/** A broken picture is tried again after this long, not at every frame. */
const RETRY_AFTER_MS = 2000;
/** A large photo takes some 15 MB: of many, those that were not drawn for a while are loaded again when needed. */
const MANY_PICTURES = 16;
const LEFT_MS = 2000;

interface Loaded {
  readonly key: string;
  readonly picture: Promise<Picture>;
  lastUsed: number;
}

/** Pictures that are loaded once, as long as they are needed. */
export class PictureCache {
  readonly #loaded = new Map<string, Loaded>();

  load(key: string, load: () => Promise<Picture>): Promise<Picture> {
    const loaded = this.#loaded.get(key) ?? this.#start(key, load());
    loaded.lastUsed = Date.now();
    return loaded.picture;
  }

  forget(isForgotten: (key: string) => boolean): void {
    for (const key of this.#loaded.keys()) if (isForgotten(key)) this.#loaded.delete(key);
  }

  #start(key: string, picture: Promise<Picture>): Loaded {
    const left = leftBehind(this.#loaded.values(), { enough: MANY_PICTURES - 1, idleMs: LEFT_MS });
    for (const old of left) this.#loaded.delete(old.key);
    const loaded = { key, picture, lastUsed: 0 };
    this.#loaded.set(key, loaded);
    picture.catch(() => {
      setTimeout(() => {
        if (this.#loaded.get(key) === loaded) this.#loaded.delete(key);
      }, RETRY_AFTER_MS);
    });
    return loaded;
  }
}

/** An image element doesn't tell what it holds. */
async function isVector(url: string): Promise<boolean> {
  const { headers, body } = await fetch(url);
  await body?.cancel();
  return headers.get('Content-Type')?.startsWith('image/svg') ?? false;
}

export async function loadImageElement(url: string): Promise<Picture & { source: HTMLImageElement }> {
  const source = new Image();
  source.src = url;
  // Decoded here, off the page's thread, not when it is first drawn.
  const [isSvg] = await Promise.all([isVector(url), source.decode()]);
  return {
    source,
    width: source.naturalWidth,
    height: source.naturalHeight,
    vector: isSvg ? source : undefined,
  };
}

async function loadPicture(url: string, maxSourceSize?: number): Promise<Picture> {
  const image = await loadImageElement(url).catch(() => {
    throw new Error('Image load failed');
  });
  const { source, width, height } = image;
  const scale = maxSourceSize ? Math.min(maxSourceSize / width, maxSourceSize / height) : 1;
  if (scale >= 1) return image;
  // A canvas without pixels can't be drawn, and a hairline would shrink to none.
  const shrink = (length: number) => Math.max(1, Math.round(length * scale));
  const canvas = new OffscreenCanvas(shrink(width), shrink(height));
  // In the processor's memory: a lost GPU would empty it.
  const context = canvas.getContext('2d', { willReadFrequently: true });
  if (!context) return image;
  context.drawImage(source, 0, 0, canvas.width, canvas.height);
  return {
    ...image,
    source: canvas,
    width: canvas.width,
    height: canvas.height,
    original: { width, height },
  };
}

const images = new PictureCache();

export const loadImageSource = (input: { url: string; maxSourceSize?: number }): Promise<Picture> => {
  const { url, maxSourceSize } = input;
  return images.load(`${url}::${maxSourceSize ?? 'full'}`, () => loadPicture(url, maxSourceSize));
};

/** To be called when an address is revoked: its picture would stay in memory for good. */
export const forgetImageSource = ({ url }: { url: string }): void =>
  images.forget((key) => key.startsWith(`${url}::`));
