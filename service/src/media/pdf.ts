import { readdir, readFile } from 'node:fs/promises';
import { extname, join } from 'node:path';
import { type Program, ProgramFailure, runProgram, type Workplace } from '../base/programs.ts';
import { refuse } from '../base/refusal.ts';
import type { NewFile } from '../store/files.ts';

/** Collections that have a pack. Without it, poppler leaves their letters out and reports a success. */
const LACKS_PACK = /Missing language pack for 'Adobe-(CNS|GB|Japan|Korea)1'/;

async function run(program: Program, args: readonly string[], place: Workplace): Promise<string> {
  try {
    // Many a PDF has small faults that qpdf mends and warns of.
    const { printed, complaints } = await runProgram(
      program,
      program === 'qpdf' ? ['--warning-exit-0', ...args] : args,
      place,
    );
    if (LACKS_PACK.test(complaints))
      refuse(503, '서버에 poppler-data가 없어 이 PDF의 글자를 읽을 수 없어요.');
    return printed;
  } catch (error) {
    if (!(error instanceof ProgramFailure)) throw error;
    return refuse(
      400,
      /password/i.test(error.message)
        ? '암호가 걸린 PDF는 열 수 없어요.'
        : 'PDF를 읽을 수 없어요 — 손상됐거나 PDF 파일이 아니에요.',
    );
  }
}

/** Runs a program whose results begin with "out", and gives them in the order of their numbers. */
async function produce(program: Program, args: readonly string[], place: Workplace): Promise<NewFile[]> {
  await run(program, args, place);
  const names = (await readdir(place.folder)).filter((name) => name.startsWith('out'));
  const files: NewFile[] = [];
  for (const name of names.sort(new Intl.Collator('en', { numeric: true }).compare))
    files.push({ bytes: await readFile(join(place.folder, name)), extension: extname(name).slice(1) });
  return files;
}

/**
 * Whether the end of a PDF is missing, as after a download that broke off. Programs mend such a one without a word, and
 * leave out the pages that were lost. Each part of a PDF ends with the place of its table; what stands behind the last
 * one does no harm, unless it holds objects.
 */
export function isCutOff(bytes: Uint8Array): boolean {
  const file = Buffer.from(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  const end = Math.max(0, file.lastIndexOf('startxref'));
  return file.subarray(0, 1024).includes('%PDF-') && file.includes(' obj', end);
}

export const countPages = async (input: string, place: Workplace): Promise<number> =>
  // The last such line: the title, which comes before it, can hold anything.
  Number([...(await run('pdfinfo', [input], place)).matchAll(/^Pages:\s+(\d+)/gm)].at(-1)?.[1] ?? 0);

/** What a viewer shows of them. By their long side, not by resolution: a page may be metres wide. */
export const pagesAsJpeg = (input: string, longSide: number, place: Workplace, lastPage?: number) =>
  produce(
    'pdftoppm',
    [
      '-cropbox',
      '-jpeg',
      '-jpegopt',
      'quality=90',
      '-scale-to',
      `${longSide}`,
      ...(lastPage ? ['-l', `${lastPage}`] : []),
      input,
      'out',
    ],
    place,
  );

export const compressPdf = (input: string, place: Workplace) =>
  produce(
    'qpdf',
    [
      '--object-streams=generate',
      '--recompress-flate',
      '--compression-level=9',
      '--optimize-images',
      input,
      'out.pdf',
    ],
    place,
  );

export const mergePdfs = (inputs: readonly string[], place: Workplace) =>
  produce(
    'qpdf',
    ['--empty', '--pages', ...inputs.flatMap((input) => [input, '1-z']), '--', 'out.pdf'],
    place,
  );

export const splitPdf = (input: string, place: Workplace) =>
  produce('qpdf', ['--split-pages', input, 'out-%d.pdf'], place);

export const textOfPdf = async (input: string, place: Workplace): Promise<string> =>
  (await run('pdftotext', ['-enc', 'UTF-8', '-layout', '-nopgbrk', input, '-'], place)).trimEnd();

/** JPEG as it lies in the document, all else without loss as PNG. */
export const picturesOfPdf = (input: string, place: Workplace) =>
  produce('pdfimages', ['-png', '-j', input, 'out'], place);
