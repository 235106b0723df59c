import type { BlendMode } from '../frame.ts';

/** Places the unit square of a picture on the frame. `growth` widens it so that half covered pixels are drawn too. */
const PLACED = `#version 300 es
uniform vec2 across, down, origin, frame, growth;
uniform float up;
out vec2 onPicture, onFrame;
void main() {
  vec2 corner = vec2(gl_VertexID & 1, gl_VertexID >> 1);
  onPicture = corner + (corner * 2.0 - 1.0) * growth;
  onFrame = (onPicture.x * across + onPicture.y * down + origin) / frame;
  gl_Position = vec4(onFrame.x * 2.0 - 1.0, (onFrame.y * 2.0 - 1.0) * up, 0, 1);
}`;

/** How much of a pixel the picture covers. */
const COVERED = `
  vec2 covered = clamp(onPicture * size + 0.5, 0.0, 1.0) - clamp((onPicture - 1.0) * size + 0.5, 0.0, 1.0);
  float shown = covered.x * covered.y * opacity;`;

/** What each outline of a layer adds to its program, and to the time it takes. */
const OUTLINES = {
  plain: 'float shown = opacity;',
  soft: COVERED,
  masked: `${COVERED}
  shown *= abs(inverted - texture(mask, onFrame).r);`,
} as const;

export type Outline = keyof typeof OUTLINES;

/** Colours are premultiplied everywhere but inside blend(). */
const layer = ({
  outline,
  declarations = '',
  result = '',
}: {
  outline: Outline;
  declarations?: string;
  result?: string;
}) => `#version 300 es
precision highp float;
uniform sampler2D picture, mask;
uniform float opacity, inverted;
uniform vec2 size;
in vec2 onPicture, onFrame;
out vec4 color;
${declarations}
void main() {
  ${OUTLINES[outline]}
  color = texture(picture, onPicture) * shown;
  ${result}
}`;

const BLENDING = `
uniform sampler2D backdrop;
uniform ivec2 backdropOrigin;

float luminosity(vec3 c) { return dot(c, vec3(0.3, 0.59, 0.11)); }
float saturation(vec3 c) { return max(c.r, max(c.g, c.b)) - min(c.r, min(c.g, c.b)); }
vec3 withLuminosity(vec3 c, float wanted) {
  c += wanted - luminosity(c);
  float light = luminosity(c), least = min(c.r, min(c.g, c.b)), most = max(c.r, max(c.g, c.b));
  if (least < 0.0) c = light + (c - light) * light / (light - least);
  if (most > 1.0) c = light + (c - light) * (1.0 - light) / (most - light);
  return c;
}
vec3 withSaturation(vec3 c, float wanted) {
  float least = min(c.r, min(c.g, c.b)), range = saturation(c);
  return range > 0.0 ? (c - least) * wanted / range : vec3(0);
}
vec3 hardLight(vec3 b, vec3 s) {
  return mix(2.0 * b * s, 1.0 - 2.0 * (1.0 - b) * (1.0 - s), step(0.5, s));
}
vec3 softLight(vec3 b, vec3 s) {
  vec3 curve = mix(((16.0 * b - 12.0) * b + 4.0) * b, sqrt(b), step(0.25, b));
  return mix(b - (1.0 - 2.0 * s) * b * (1.0 - b), b + (2.0 * s - 1.0) * (curve - b), step(0.5, s));
}
vec3 dodge(vec3 b, vec3 s) {
  vec3 result = min(vec3(1), b / max(1.0 - s, 1e-6));
  return mix(result, vec3(0), vec3(equal(b, vec3(0))));
}
vec3 burn(vec3 b, vec3 s) {
  vec3 result = 1.0 - min(vec3(1), (1.0 - b) / max(s, 1e-6));
  return mix(result, vec3(1), vec3(equal(b, vec3(1))));
}
vec3 blend(vec3 b, vec3 s) { return `;

/**
 * The formulas of the CSS compositing standard for the colour b below and s above. Each mode has a program of its own:
 * a processor that stands in for the GPU would work out all branches of a common one, which takes ten times as long.
 */
const FORMULAS = {
  // Only for a backdrop with clear parts; the GPU does these by itself otherwise.
  multiply: 'b * s',
  darken: 'min(b, s)',
  lighten: 'max(b, s)',
  'color-dodge': 'dodge(b, s)',
  'color-burn': 'burn(b, s)',
  overlay: 'hardLight(s, b)',
  'hard-light': 'hardLight(b, s)',
  'soft-light': 'softLight(b, s)',
  difference: 'abs(b - s)',
  exclusion: 'b + s - 2.0 * b * s',
  hue: 'withLuminosity(withSaturation(s, saturation(b)), luminosity(b))',
  saturation: 'withLuminosity(withSaturation(b, saturation(s)), luminosity(b))',
  color: 'withLuminosity(s, luminosity(b))',
  luminosity: 'withLuminosity(b, luminosity(s))',
} as const satisfies Partial<Record<BlendMode, string>>;

export type FormulaMode = keyof typeof FORMULAS;

const BLENDED = `
  vec4 below = texelFetch(backdrop, ivec2(gl_FragCoord.xy) - backdropOrigin, 0);
  vec3 mixed = blend(below.rgb / max(below.a, 1e-6), color.rgb / max(color.a, 1e-6));
  color = vec4(
    color.rgb * (1.0 - below.a) + below.rgb * (1.0 - color.a) + mixed * color.a * below.a,
    color.a + below.a * (1.0 - color.a)
  );`;

const WHOLE = `#version 300 es
out vec2 onPicture;
void main() {
  onPicture = vec2(gl_VertexID & 1, gl_VertexID >> 1);
  gl_Position = vec4(onPicture * 2.0 - 1.0, 0, 1);
}`;

/** Averages all that a pixel of the smaller picture stands for. Beyond its edges a texture is clear. */
const SHRINK = `#version 300 es
precision highp float;
uniform sampler2D picture;
uniform vec2 start, extent, size;
uniform ivec2 samples;
in vec2 onPicture;
out vec4 color;
void main() {
  vec2 cell = extent / size;
  vec2 corner = start + onPicture * extent - cell * 0.5;
  color = vec4(0);
  for (int y = 0; y < samples.y; y++)
    for (int x = 0; x < samples.x; x++) {
      vec2 at = corner + cell * (vec2(x, y) + 0.5) / vec2(samples);
      if (at == clamp(at, 0.0, 1.0)) color += texture(picture, at);
    }
  color /= float(samples.x * samples.y);
}`;

const BLUR = `#version 300 es
precision highp float;
uniform sampler2D picture;
uniform vec2 pixel;
uniform int radius;
uniform float kernel[8];
in vec2 onPicture;
out vec4 color;
void main() {
  color = texture(picture, onPicture) * kernel[0];
  for (int i = 1; i <= radius; i++) {
    vec2 away = pixel * float(i);
    color += (texture(picture, onPicture - away) + texture(picture, onPicture + away)) * kernel[i];
  }
}`;

/** What mixes by itself, and the modes that read what lies below. */
const MIXERS = {
  fixed: {},
  ...Object.fromEntries(
    Object.entries(FORMULAS).map(([mode, formula]) => [
      mode,
      { declarations: `${BLENDING}${formula}; }`, result: BLENDED },
    ]),
  ),
};

const SOURCES: Readonly<Record<string, readonly [vertex: string, fragment: string]>> = {
  shrink: [WHOLE, SHRINK],
  blur: [WHOLE, BLUR],
  ...Object.fromEntries(
    Object.entries(MIXERS).flatMap(([mixer, parts]) =>
      (Object.keys(OUTLINES) as Outline[]).map((outline) => [
        `${mixer} ${outline}`,
        [PLACED, layer({ outline, ...parts })] as const,
      ]),
    ),
  ),
};

type Mixer = 'fixed' | FormulaMode;
export type ProgramName = 'shrink' | 'blur' | `${Mixer} ${Outline}`;
export type Uniforms = Readonly<Record<string, number | readonly number[]>>;

export interface Program {
  readonly program: WebGLProgram;
  readonly setters: Readonly<Record<string, (value: Uniforms[string]) => void>>;
}

/** Texture units by the name of their sampler. */
export const UNITS = { picture: 0, mask: 1, backdrop: 2 } as const;

function setterOf(
  gl: WebGL2RenderingContext,
  { type, size }: WebGLActiveInfo,
  location: WebGLUniformLocation,
) {
  switch (type) {
    case gl.FLOAT:
      return size > 1
        ? (value: Uniforms[string]) => gl.uniform1fv(location, value as number[])
        : (value: Uniforms[string]) => gl.uniform1f(location, value as number);
    case gl.INT:
      return (value: Uniforms[string]) => gl.uniform1i(location, value as number);
    case gl.INT_VEC2:
      return (value: Uniforms[string]) => gl.uniform2iv(location, value as number[]);
    default:
      return (value: Uniforms[string]) => gl.uniform2fv(location, value as number[]);
  }
}

/** Waits for the compiler, if it is still at it. */
function finish(gl: WebGL2RenderingContext, name: string, program: WebGLProgram): Program {
  if (!gl.getProgramParameter(program, gl.LINK_STATUS)) {
    const logs = gl.getAttachedShaders(program)?.map((shader) => gl.getShaderInfoLog(shader)) ?? [];
    throw new Error(
      `The GPU refused the shader "${name}": ${logs.join(' ')}${gl.getProgramInfoLog(program)}`,
    );
  }
  gl.useProgram(program);
  const setters: Record<string, (value: Uniforms[string]) => void> = {};
  const count = gl.getProgramParameter(program, gl.ACTIVE_UNIFORMS) as number;
  for (let index = 0; index < count; index++) {
    const info = gl.getActiveUniform(program, index) as WebGLActiveInfo;
    const location = gl.getUniformLocation(program, info.name) as WebGLUniformLocation;
    if (info.type === gl.SAMPLER_2D) gl.uniform1i(location, UNITS[info.name as keyof typeof UNITS]);
    else setters[info.name.replace('[0]', '')] = setterOf(gl, info, location);
  }
  return { program, setters };
}

function start(gl: WebGL2RenderingContext, name: string): WebGLProgram {
  const program = gl.createProgram();
  SOURCES[name]?.forEach((source, index) => {
    const shader = gl.createShader(index ? gl.FRAGMENT_SHADER : gl.VERTEX_SHADER) as WebGLShader;
    gl.shaderSource(shader, source);
    gl.compileShader(shader);
    gl.attachShader(program, shader);
  });
  gl.linkProgram(program);
  return program;
}

/** Nearly every frame needs one of these. */
const COMMON: readonly ProgramName[] = ['fixed plain', 'fixed soft', 'shrink', 'blur'];

/** Starts the common programs side by side, and each other one when it is first asked for. */
export function compilePrograms(gl: WebGL2RenderingContext): (name: ProgramName) => Program {
  const started = new Map(COMMON.map((name) => [name, start(gl, name)]));
  const finished = new Map<ProgramName, Program>();
  return (name) => {
    const program = finished.get(name) ?? finish(gl, name, started.get(name) ?? start(gl, name));
    finished.set(name, program);
    return program;
  };
}
