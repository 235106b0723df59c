/** What may stand before the root element: white space, a byte-order mark, declarations, comments, a doctype. */
const PROLOG = /[\s\uFEFF]+|<\?[\s\S]*?\?>|<!--[\s\S]*?-->|<!DOCTYPE[^[>]*(?:\[[\s\S]*?\]\s*)?>/iy;
const ROOT = /<svg/y;

export function isSvg(text: string): boolean {
  PROLOG.lastIndex = 0;
  let end = 0;
  while (PROLOG.test(text)) end = PROLOG.lastIndex;
  ROOT.lastIndex = end;
  return ROOT.test(text);
}

/**
 * A stored file has lost its type. Browsers recognise every other picture by its bytes, but draw an SVG only
 * when its type says so.
 */
export async function svgWithType(file: Blob): Promise<Blob> {
  try {
    const start = await file.slice(0, 64).text();
    if (!/^[\s\uFEFF]*</.test(start) && start.trim()) return file; // spares reading a large photo
    const text = await file.text();
    return isSvg(text) ? new Blob([text], { type: 'image/svg+xml' }) : file;
  } catch {
    return file;
  }
}
