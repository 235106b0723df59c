import type { Picture } from './picture.ts';

/** A broken picture is tried again after this long, not at every frame. */
const RETRY_AFTER_MS = 2000;

/** Pictures that are loaded once for the page. */
export class PictureCache {
  readonly #pictures = new Map<string, Promise<Picture>>();

  load(key: string, load: () => Promise<Picture>): Promise<Picture> {
    const known = this.#pictures.get(key);
    if (known) return known;
    const loading = load();
    this.#pictures.set(key, loading);
    loading.catch(() => {
      setTimeout(() => {
        if (this.#pictures.get(key) === loading) this.#pictures.delete(key);
      }, RETRY_AFTER_MS);
    });
    return loading;
  }

  forget(isForgotten: (key: string) => boolean): void {
    for (const key of this.#pictures.keys()) if (isForgotten(key)) this.#pictures.delete(key);
  }
}

export async function loadImageElement(url: string): Promise<Picture & { source: HTMLImageElement }> {
  const source = new Image();
  source.src = url;
  // Decoded here, off the page's thread, not when it is first drawn.
  await source.decode();
  return { source, width: source.naturalWidth, height: source.naturalHeight };
}

async function loadPicture(url: string, maxSourceSize?: number): Promise<Picture> {
  const image = await loadImageElement(url).catch(() => {
    throw new Error('Image load failed');
  });
  const { source, width, height } = image;
  const scale = maxSourceSize ? Math.min(maxSourceSize / width, maxSourceSize / height) : 1;
  if (scale >= 1) return image;
  const canvas = new OffscreenCanvas(Math.round(width * scale), Math.round(height * scale));
  const context = canvas.getContext('2d');
  if (!context) return image;
  context.drawImage(source, 0, 0, canvas.width, canvas.height);
  return { source: canvas, width: canvas.width, height: canvas.height };
}

const images = new PictureCache();

export const loadImageSource = (input: { url: string; maxSourceSize?: number }): Promise<Picture> => {
  const { url, maxSourceSize } = input;
  return images.load(`${url}::${maxSourceSize ?? 'full'}`, () => loadPicture(url, maxSourceSize));
};

/** To be called when an address is revoked: its picture would stay in memory for good. */
export const forgetImageSource = ({ url }: { url: string }): void =>
  images.forget((key) => key.startsWith(`${url}::`));
