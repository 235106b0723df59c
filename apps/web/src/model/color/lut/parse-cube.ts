/*
 * Reads a .cube text into a shaper, a cube or both. Header lines fill in one Header object through
 * KEYWORDS, and the first data row ends the header. Only then are the sizes compared with the rows
 * found, and the rows split: those of the shaper come first, the cube takes the rest.
 */
import type { Rgb } from '../rgb.ts';
import { domainOf, type Line, lineError, Rows, readLines, readNumbers } from './lines.ts';
import type { LutTable, ParsedLut } from './types.ts';

interface Header extends Pick<LutTable, 'domainMin' | 'domainMax'> {
  readonly title: string;
  readonly size1d: number;
  readonly size3d: number;
  /**
   * Set only by its keyword; where present, it takes the place of the domain for that table.
   */
  readonly range1d?: ReturnType<typeof domainOf>;
  readonly range3d?: ReturnType<typeof domainOf>;
}

function readSize(line: Line, max: number): number {
  const size = Number.parseInt(line.words[1] ?? '', 10);
  // Written as a negation so that a missing or unreadable size, which is NaN, is refused too.
  if (!(size >= 2 && size <= max)) throw lineError(line, `${line.words[0]} must be 2–${max}`);
  return size;
}

function readValues<Values extends readonly number[]>(line: Line, count: Values['length']): Values {
  const values = readNumbers(line.words.slice(1));
  if (values.length !== count) throw lineError(line, `${line.words[0]} needs ${count} values`);
  return values as unknown as Values;
}

function readRange(line: Line) {
  const [min, max] = readValues<[number, number]>(line, 2);
  if (max <= min) throw lineError(line, `${line.words[0]} maximum must exceed its minimum`);
  return domainOf(min, max);
}

/** Other keywords are passed over. */
const KEYWORDS = new Map<string, (line: Line) => Partial<Header>>([
  ['TITLE', ({ text }) => ({ title: text.slice('TITLE'.length).trim().replace(/^"|"$/g, '') })],
  ['LUT_1D_SIZE', (line) => ({ size1d: readSize(line, 65536) })],
  ['LUT_3D_SIZE', (line) => ({ size3d: readSize(line, 256) })],
  ['DOMAIN_MIN', (line) => ({ domainMin: readValues<Rgb>(line, 3) })],
  ['DOMAIN_MAX', (line) => ({ domainMax: readValues<Rgb>(line, 3) })],
  ['LUT_1D_INPUT_RANGE', (line) => ({ range1d: readRange(line) })],
  ['LUT_3D_INPUT_RANGE', (line) => ({ range3d: readRange(line) })],
]);

export function parseCube(text: string): ParsedLut {
  const header: Header = { title: '', size1d: 0, size3d: 0, ...domainOf(0, 1) };
  const rows = new Rows();
  for (const line of readLines(text)) {
    // Data rows begin with a digit, a sign or a point, so a leading letter marks a keyword. An
    // unknown one yields undefined, which Object.assign ignores; a repeated one replaces the
    // earlier value.
    if (!/^[a-z]/i.test(line.text)) rows.add(line);
    else if (rows.count > 0) throw lineError(line, 'keyword after table data');
    else Object.assign(header, KEYWORDS.get(line.words[0])?.(line));
  }

  const { title, size1d, size3d, range1d, range3d, ...domain } = header;
  // A size that was not given is 0 and adds no rows. A shaper of 2 before a cube of 2 needs 2 + 8
  // = 10.
  const expected = size1d + size3d ** 3;
  if (expected === 0) throw new Error('no LUT_1D_SIZE or LUT_3D_SIZE');
  if (rows.count !== expected) throw new Error(`expected ${expected} table rows, found ${rows.count}`);
  // Equal bounds would leave a channel no width to divide by. The input ranges were already
  // checked in readRange.
  if (domain.domainMax.some((max, channel) => max <= (domain.domainMin[channel] as number)))
    throw new Error('DOMAIN_MAX must exceed DOMAIN_MIN');
  // After a shaper the domain describes the shaper's input, so the cube takes 0 to 1 unless it has
  // its own range. With DOMAIN_MAX 2 an input of 0.25 is thus halved once, not twice.
  const cubeDomain = range3d ?? (size1d ? domainOf(0, 1) : domain);
  return {
    title,
    shaper: size1d ? { size: size1d, ...(range1d ?? domain), data: rows.slice(0, size1d) } : undefined,
    cube: size3d ? { size: size3d, ...cubeDomain, data: rows.slice(size1d) } : undefined,
  };
}
