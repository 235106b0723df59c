/** A texture that can be drawn into. */
export interface Target {
  readonly texture: WebGLTexture;
  readonly framebuffer: WebGLFramebuffer;
  readonly width: number;
  readonly height: number;
}

/**
 * The new texture stays bound to unit 0. Its storage is immutable, so a picture of another size
 * needs a new texture, which is why `targetOf` replaces a target rather than resizing it.
 */
export function createTexture(gl: WebGL2RenderingContext, width: number, height: number): WebGLTexture {
  const texture = gl.createTexture();
  gl.activeTexture(gl.TEXTURE0);
  gl.bindTexture(gl.TEXTURE_2D, texture);
  gl.texStorage2D(gl.TEXTURE_2D, 1, gl.RGBA8, width, height);
  return texture;
}

/**
 * The new framebuffer stays bound when this returns.
 */
function createFramebuffer(gl: WebGL2RenderingContext, texture: WebGLTexture): WebGLFramebuffer {
  const framebuffer = gl.createFramebuffer();
  gl.bindFramebuffer(gl.FRAMEBUFFER, framebuffer);
  gl.framebufferTexture2D(gl.FRAMEBUFFER, gl.COLOR_ATTACHMENT0, gl.TEXTURE_2D, texture, 0);
  return framebuffer;
}

export function deleteTarget(gl: WebGL2RenderingContext, target: Target | null): void {
  if (!target) return;
  gl.deleteFramebuffer(target.framebuffer);
  gl.deleteTexture(target.texture);
}

/** The same target while its size stays, else a new one in its place. */
export function targetOf(
  gl: WebGL2RenderingContext,
  old: Target | null,
  width: number,
  height: number,
): Target {
  // Without an old target `old?.width` is undefined and equals no number, so a new one is made. A
  // reused target keeps what was drawn into it; a replaced one is deleted, so no one may go on
  // using it.
  if (old?.width === width && old.height === height) return old;
  deleteTarget(gl, old);
  const texture = createTexture(gl, width, height);
  return { texture, framebuffer: createFramebuffer(gl, texture), width, height };
}
