/*
 * Reads a .3dl text into a cube, with a shaper in front if the input mesh is uneven. readParts
 * collects the mesh, the rows and a named output depth; parse3dl then checks their counts and
 * order before anything is computed from them. Output values are scaled to 0 to 1 and reordered so
 * that red runs fastest.
 */
import { clamp01 } from '../../../lib/numbers.ts';
import { domainOf, lineError, Rows, readLines, readNumbers } from './lines.ts';
import type { LutTable, ParsedLut } from './types.ts';

const SKIPPED = ['3DMESH', 'LUT8', 'GAMMA'];
const SHAPER_SIZE = 4096;

/** The format names no bit depth, so the largest value has to tell it. */
const scaleFor = (largest: number) => [1, 255, 1023, 4095].find((scale) => scale >= largest) ?? 65535;

function readParts(text: string) {
  let mesh: number[] | undefined;
  let outputBits = 0;
  const rows = new Rows();
  for (const line of readLines(text)) {
    const first = line.words[0].toUpperCase();
    if (SKIPPED.includes(first)) continue;
    if (first === 'MESH') {
      // The keyword itself parses to NaN and is filtered out. Of exactly two numbers the second is
      // the output depth: "Mesh 1 10" gives 10 bits.
      const depths = line.words.map((word) => Number.parseInt(word, 10)).filter(Number.isFinite);
      if (depths.length === 2) outputBits = depths[1] as number;
    } else if (mesh) rows.add(line);
    else {
      // The first line that is no keyword is the mesh, and those after it are data rows.
      mesh = readNumbers(line.words);
      if (mesh.length < 2) throw lineError(line, 'expected the input mesh line');
    }
  }
  if (!mesh) throw new Error('empty .3dl');
  return { mesh, outputBits, rows };
}

/** Tells for each input where it lies between the uneven steps of the mesh. */
function shaperFor(mesh: readonly number[], inputScale: number): LutTable {
  const data = new Float32Array(3 * SHAPER_SIZE);
  for (let entry = 0, step = 1; entry < SHAPER_SIZE; entry++) {
    const input = (entry / (SHAPER_SIZE - 1)) * inputScale;
    // Inputs only grow, so step moves on from where it was. It stops at the last mesh value, which
    // keeps mesh[step] within the list.
    while (step < mesh.length - 1 && (mesh[step] as number) <= input) step++;
    const [from, to] = [mesh[step - 1], mesh[step]] as [number, number];
    // All three channels get the same value. For a mesh of 0, 63.75 and 255, input 127.5 gives (1
    // + 1/3) / 2 = 2/3.
    data.fill(
      (step - 1 + clamp01((input - from) / (to - from))) / (mesh.length - 1),
      3 * entry,
      3 * entry + 3,
    );
  }
  return { size: SHAPER_SIZE, ...domainOf(0, 1), data };
}

/** In the file, blue runs fastest. */
function withRedFastest(values: Float32Array, size: number, scale: number): Float32Array {
  return values.map((_, at) => {
    const entry = Math.floor(at / 3);
    // The place in the result, with red fastest. With size 2, entry 1 is red 1, green 0, blue 0,
    // which is row (1 * 2 + 0) * 2 + 0 = 4 of the file.
    const [red, green, blue] = [entry % size, Math.floor(entry / size) % size, Math.floor(entry / size ** 2)];
    return (values[3 * ((red * size + green) * size + blue) + (at % 3)] as number) / scale;
  });
}

export function parse3dl(text: string): ParsedLut {
  const { mesh, outputBits, rows } = readParts(text);
  const size = mesh.length;
  if (size > 256) throw new Error(`input mesh must have 2–256 values, found ${size}`);
  if (rows.count !== size ** 3) throw new Error(`expected ${size}³ = ${size ** 3} rows, found ${rows.count}`);
  if (mesh.some((value, index) => index > 0 && value <= (mesh[index - 1] as number)))
    throw new Error('input mesh must increase');

  const values = rows.slice();
  // A named depth of 10 bits gives 1023; without one, a largest value of 4000 gives 4095.
  const outputScale =
    outputBits >= 8 && outputBits <= 16
      ? 2 ** outputBits - 1
      : scaleFor(values.reduce((a, b) => Math.max(a, b)));
  const data = withRedFastest(values, size, outputScale);
  const [first, last] = [mesh[0], mesh.at(-1)] as [number, number];
  // The mesh increases, so its last value is the largest.
  const inputScale = scaleFor(last);
  // Off by up to 1 still counts as even, as whole numbers cannot divide each range evenly: the
  // middle of 0 to 1023 is 511.5 and gets written as 512.
  const isEven = mesh.every(
    (value, index) => Math.abs(value - first - ((last - first) * index) / (size - 1)) <= 1,
  );
  return isEven
    ? { title: '', cube: { size, ...domainOf(first / inputScale, last / inputScale), data } }
    : { title: '', shaper: shaperFor(mesh, inputScale), cube: { size, ...domainOf(0, 1), data } };
}
