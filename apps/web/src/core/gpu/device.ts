import type { Box, Size } from '../compositor-types.ts';
import { compilePrograms, type Program, type ProgramName, UNITS, type Uniforms } from './programs.ts';
import { deleteTarget, type Target, targetOf } from './targets.ts';

/** How new colours meet those that are there; both are premultiplied. */
export type Mixing = 'replace' | 'normal' | 'multiply' | 'screen' | 'plus-lighter';

export interface Run {
  readonly program: ProgramName;
  /** Null draws on the page's canvas, whose rows count from the bottom. */
  readonly target: Target | null;
  readonly textures: Readonly<Partial<Record<keyof typeof UNITS, WebGLTexture>>>;
  readonly uniforms: Uniforms;
  readonly mixing?: Mixing;
  /** Takes the nearest pixel as it is instead of mixing its neighbours. */
  readonly exact?: boolean;
  /** Draws only these pixels, given in the target's own rows. */
  readonly within?: Box;
}

/** Everything that one GPU context holds for good; a lost context takes it all along. */
export class GpuDevice {
  readonly gl: WebGL2RenderingContext;
  readonly largestTexture: number;
  readonly #program: (name: ProgramName) => Program;
  readonly #mixing: Readonly<Record<Exclude<Mixing, 'replace'>, readonly [number, number]>>;
  readonly #smooth: WebGLSampler;
  readonly #exact: WebGLSampler;

  constructor(gl: WebGL2RenderingContext) {
    this.gl = gl;
    this.largestTexture = gl.getParameter(gl.MAX_TEXTURE_SIZE);
    this.#program = compilePrograms(gl);
    this.#mixing = {
      normal: [gl.ONE, gl.ONE_MINUS_SRC_ALPHA],
      multiply: [gl.DST_COLOR, gl.ONE_MINUS_SRC_ALPHA],
      screen: [gl.ONE, gl.ONE_MINUS_SRC_COLOR],
      'plus-lighter': [gl.ONE, gl.ONE],
    };
    this.#smooth = this.#sampler(gl.LINEAR);
    this.#exact = this.#sampler(gl.NEAREST);
    for (const unit of Object.values(UNITS)) gl.bindSampler(unit, this.#smooth);
  }

  /** In its own pixels: the browser gives a large canvas fewer of them than its size says. */
  sizeOf(target: Target | null): Size {
    const { drawingBufferWidth: width, drawingBufferHeight: height } = this.gl;
    return target ?? { width, height };
  }

  hasEveryPixel(target: Target | null, frame: Size): boolean {
    const { width, height } = this.sizeOf(target);
    return width === frame.width && height === frame.height;
  }

  run({ program, target, textures, uniforms, mixing = 'replace', exact = false, within }: Run): void {
    const { gl } = this;
    gl.bindFramebuffer(gl.FRAMEBUFFER, target?.framebuffer ?? null);
    const { width, height } = this.sizeOf(target);
    gl.viewport(0, 0, width, height);
    const { program: compiled, setters } = this.#program(program);
    gl.useProgram(compiled);
    for (const [name, value] of Object.entries(uniforms)) setters[name]?.(value);
    for (const [name, texture] of Object.entries(textures)) {
      gl.activeTexture(gl.TEXTURE0 + UNITS[name as keyof typeof UNITS]);
      gl.bindTexture(gl.TEXTURE_2D, texture);
    }
    gl.bindSampler(UNITS.picture, exact ? this.#exact : this.#smooth);
    if (mixing === 'replace') gl.disable(gl.BLEND);
    else {
      gl.enable(gl.BLEND);
      const [above, below] = this.#mixing[mixing];
      gl.blendFuncSeparate(above, below, gl.ONE, mixing === 'plus-lighter' ? gl.ONE : gl.ONE_MINUS_SRC_ALPHA);
    }
    if (within) {
      gl.enable(gl.SCISSOR_TEST);
      gl.scissor(within.x, within.y, within.width, within.height);
    }
    gl.drawArrays(gl.TRIANGLE_STRIP, 0, 4);
    if (within) gl.disable(gl.SCISSOR_TEST);
  }

  /** For some moments after its loss, a GPU seems to do all that it is told, but gives nothing back. */
  isAnswering(): boolean {
    const { gl } = this;
    const target = targetOf(gl, null, 1, 1);
    gl.clearColor(1, 1, 1, 1);
    gl.clear(gl.COLOR_BUFFER_BIT);
    const pixel = new Uint8Array(4);
    gl.readPixels(0, 0, 1, 1, gl.RGBA, gl.UNSIGNED_BYTE, pixel);
    deleteTarget(gl, target);
    return pixel[0] === 255;
  }

  #sampler(filter: number): WebGLSampler {
    const { gl } = this;
    const sampler = gl.createSampler() as WebGLSampler;
    gl.samplerParameteri(sampler, gl.TEXTURE_MIN_FILTER, filter);
    gl.samplerParameteri(sampler, gl.TEXTURE_MAG_FILTER, filter);
    gl.samplerParameteri(sampler, gl.TEXTURE_WRAP_S, gl.CLAMP_TO_EDGE);
    gl.samplerParameteri(sampler, gl.TEXTURE_WRAP_T, gl.CLAMP_TO_EDGE);
    return sampler;
  }
}
