import { parse3dl } from './parse-3dl.ts';
import { parseCube } from './parse-cube.ts';
import type { LutFormat, ParsedLut } from './types.ts';

export const lutFormatFromPath = (path: string): LutFormat | undefined =>
  /\.(cube|3dl)$/.exec(path.toLowerCase())?.[1] as LutFormat | undefined;

/** Without a known format, the text decides. The message of a failure is shown to the user. */
export function parseLut(text: string, format?: string): ParsedLut {
  const isCube = format === 'cube' || (format !== '3dl' && /LUT_[13]D_SIZE/.test(text));
  return isCube ? parseCube(text) : parse3dl(text);
}
