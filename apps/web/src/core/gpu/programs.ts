import { BLEND_MODES } from '../frame.ts';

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

const PLAIN = `#version 300 es
precision highp float;
uniform sampler2D picture;
uniform float opacity;
in vec2 onPicture;
out vec4 color;
void main() {
  color = texture(picture, onPicture) * opacity;
}`;

/** Colours are premultiplied everywhere but inside blend(). */
const shaped = (blending: string, result: string) => `#version 300 es
precision highp float;
uniform sampler2D picture, mask;
uniform float opacity, inverted;
uniform vec2 size;
in vec2 onPicture, onFrame;
out vec4 color;
${blending}
void main() {
  vec2 covered = clamp(onPicture * size + 0.5, 0.0, 1.0) - clamp((onPicture - 1.0) * size + 0.5, 0.0, 1.0);
  float shown = covered.x * covered.y * abs(inverted - texture(mask, onFrame).r) * opacity;
  color = texture(picture, onPicture) * shown;
  ${result}
}`;

const mode = (name: (typeof BLEND_MODES)[number]) => BLEND_MODES.indexOf(name);

/** The formulas of the CSS compositing standard, for those modes that the GPU's own blending does not know. */
const BLENDING = `
uniform sampler2D backdrop;
uniform ivec2 backdropOrigin;
uniform int mode;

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
/** b lies below, s above. */
vec3 blend(vec3 b, vec3 s) {
  switch (mode) {
    case ${mode('multiply')}: return b * s;
    case ${mode('darken')}: return min(b, s);
    case ${mode('lighten')}: return max(b, s);
    case ${mode('color-dodge')}: return dodge(b, s);
    case ${mode('color-burn')}: return burn(b, s);
    case ${mode('overlay')}: return hardLight(s, b);
    case ${mode('hard-light')}: return hardLight(b, s);
    case ${mode('soft-light')}: return softLight(b, s);
    case ${mode('difference')}: return abs(b - s);
    case ${mode('exclusion')}: return b + s - 2.0 * b * s;
    case ${mode('hue')}: return withLuminosity(withSaturation(s, saturation(b)), luminosity(b));
    case ${mode('saturation')}: return withLuminosity(withSaturation(b, saturation(s)), luminosity(b));
    case ${mode('color')}: return withLuminosity(s, luminosity(b));
    case ${mode('luminosity')}: return withLuminosity(b, luminosity(s));
  }
  return s;
}`;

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
uniform float centre;
uniform int pairs;
uniform vec2 kernel[8];
in vec2 onPicture;
out vec4 color;
void main() {
  color = texture(picture, onPicture) * centre;
  for (int i = 0; i < pairs; i++) {
    vec2 away = pixel * kernel[i].x;
    color += (texture(picture, onPicture - away) + texture(picture, onPicture + away)) * kernel[i].y;
  }
}`;

const SOURCES = {
  /** A picture whose edges lie on pixels. */
  plain: [PLACED, PLAIN],
  /** Soft edges and a mask. */
  shaped: [PLACED, shaped('', '')],
  /** The same, mixed with a copy of what lies below. */
  blended: [PLACED, shaped(BLENDING, BLENDED)],
  shrink: [WHOLE, SHRINK],
  blur: [WHOLE, BLUR],
} as const;

export type ProgramName = keyof typeof SOURCES;
export type Uniforms = Readonly<Record<string, number | readonly number[] | Float32Array>>;

export interface Program {
  readonly program: WebGLProgram;
  readonly setters: Readonly<Record<string, (value: Uniforms[string]) => void>>;
}

/** Texture units by the name of their sampler. */
export const UNITS = { picture: 0, mask: 1, backdrop: 2 } as const;

function setterOf(gl: WebGL2RenderingContext, type: number, location: WebGLUniformLocation) {
  switch (type) {
    case gl.FLOAT:
      return (value: Uniforms[string]) => gl.uniform1f(location, value as number);
    case gl.INT:
      return (value: Uniforms[string]) => gl.uniform1i(location, value as number);
    case gl.INT_VEC2:
      return (value: Uniforms[string]) => gl.uniform2iv(location, value as number[]);
    default:
      return (value: Uniforms[string]) => gl.uniform2fv(location, value as number[]);
  }
}

function finish(gl: WebGL2RenderingContext, program: WebGLProgram): Program {
  gl.useProgram(program);
  const setters: Record<string, (value: Uniforms[string]) => void> = {};
  const count = gl.getProgramParameter(program, gl.ACTIVE_UNIFORMS) as number;
  for (let index = 0; index < count; index++) {
    const { name, type } = gl.getActiveUniform(program, index) as WebGLActiveInfo;
    const location = gl.getUniformLocation(program, name) as WebGLUniformLocation;
    if (type === gl.SAMPLER_2D) gl.uniform1i(location, UNITS[name as keyof typeof UNITS]);
    else setters[name.replace('[0]', '')] = setterOf(gl, type, location);
  }
  return { program, setters };
}

/** Starts all compilations before it waits for the first, so that the driver can do them side by side. */
export function compilePrograms(gl: WebGL2RenderingContext): Record<ProgramName, Program> {
  const started = Object.entries(SOURCES).map(([name, sources]) => {
    const program = gl.createProgram();
    const shaders = sources.map((source, index) => {
      const shader = gl.createShader(index ? gl.FRAGMENT_SHADER : gl.VERTEX_SHADER) as WebGLShader;
      gl.shaderSource(shader, source);
      gl.compileShader(shader);
      gl.attachShader(program, shader);
      return shader;
    });
    gl.linkProgram(program);
    return { name, program, shaders };
  });
  const finished = started.map(({ name, program, shaders }) => {
    if (!gl.getProgramParameter(program, gl.LINK_STATUS)) {
      const logs = [...shaders.map((shader) => gl.getShaderInfoLog(shader)), gl.getProgramInfoLog(program)];
      throw new Error(`The GPU refused the shader "${name}": ${logs.filter(Boolean).join(' ')}`);
    }
    return [name, finish(gl, program)];
  });
  return Object.fromEntries(finished);
}
