import type { Box } from '../compositor-types.ts';
import { compilePrograms, type Program, type ProgramName, UNITS, type Uniforms } from './programs.ts';
import type { Target } from './targets.ts';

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

  run({ program, target, textures, uniforms, mixing = 'replace', exact = false, within }: Run): void {
    const { gl } = this;
    gl.bindFramebuffer(gl.FRAMEBUFFER, target?.framebuffer ?? null);
    gl.viewport(0, 0, target?.width ?? gl.drawingBufferWidth, target?.height ?? gl.drawingBufferHeight);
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
