import type { PlannedPicture } from '../frame-plan.ts';
import type { GpuDevice } from './device.ts';
import { blurKernel } from './kernel.ts';
import { deleteTarget, type Target, targetOf } from './targets.ts';

export interface PictureSource {
  readonly target: Target;
  /** Tells apart what it has held; without a version it counts as new each time. */
  readonly version?: number;
  /** Its rows count from the bottom, as those of the page's canvas do. */
  readonly upsideDown?: boolean;
}

/** One read mixes two by two pixels, so half as many reads see them all. */
const samplesFor = (pixels: number) => Math.min(16, Math.max(1, Math.ceil(pixels / 2 - 0.01)));

/** A smaller or blurred copy of a texture, made anew only when the texture or the plan changes. */
export class PreparedPicture {
  readonly #device: GpuDevice;
  #front: Target | null = null;
  #back: Target | null = null;
  #madeFrom: string | undefined;

  constructor(device: GpuDevice) {
    this.#device = device;
  }

  make(source: PictureSource, plan: PlannedPicture): WebGLTexture {
    const madeFrom = source.version && JSON.stringify([source.version, plan]);
    if (this.#front && madeFrom && madeFrom === this.#madeFrom) return this.#front.texture;
    this.#madeFrom = madeFrom || undefined;
    let target = this.#shrink(source, plan);
    if (plan.sigmaX > 0) target = this.#blur(target, plan.sigmaX, [1 / plan.width, 0]);
    if (plan.sigmaY > 0) target = this.#blur(target, plan.sigmaY, [0, 1 / plan.height]);
    return target.texture;
  }

  delete(): void {
    deleteTarget(this.#device.gl, this.#front);
    deleteTarget(this.#device.gl, this.#back);
  }

  #shrink(source: PictureSource, { left, top, right, bottom, width, height }: PlannedPicture): Target {
    const { target: from, upsideDown } = source;
    const target = targetOf(this.#device.gl, this.#front, width, height);
    this.#front = target;
    this.#device.run({
      program: 'shrink',
      target,
      textures: { picture: from.texture },
      uniforms: {
        start: [left, upsideDown ? 1 - top : top],
        extent: [right - left, upsideDown ? top - bottom : bottom - top],
        size: [width, height],
        samples: [
          samplesFor((from.width * (right - left)) / width),
          samplesFor((from.height * (bottom - top)) / height),
        ],
      },
    });
    return target;
  }

  #blur(source: Target, sigma: number, pixel: readonly [number, number]): Target {
    const target = targetOf(this.#device.gl, this.#back, source.width, source.height);
    const kernel = blurKernel(sigma);
    this.#device.run({
      program: 'blur',
      target,
      textures: { picture: source.texture },
      exact: true,
      uniforms: { pixel, kernel, radius: kernel.length - 1 },
    });
    this.#front = target;
    this.#back = source;
    return target;
  }
}
