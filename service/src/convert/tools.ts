/*
 * Maps each tool's path to a function from an order to the files it made and a note for the user.
 * The functions choose and check, while the media modules do the converting; what cannot be done
 * ends in refuse with a 400. Every tool but pdf/merge looks at the first input alone and ignores
 * further ones.
 */
import type { Workplace } from '../base/programs.ts';
import { refuse } from '../base/refusal.ts';
import { decoded } from '../media/decode.ts';
import { compressPdf, mergePdfs, pagesAsJpeg, picturesOfPdf, splitPdf, textOfPdf } from '../media/pdf.ts';
import { convertPicture } from '../media/pictures.ts';
import { convertSound } from '../media/sound.ts';
import type { Outcome } from '../media/types.ts';
import { convertVideo } from '../media/video.ts';
import type { NewFile } from '../store/files.ts';

/** A file that was sent, lying in the workplace under a name of ours. */
export interface Input {
  /**
   * Relative to the workplace's folder, and meant for the programs that run there.
   */
  readonly file: string;
  /**
   * The same content in memory, for decoding pictures and for comparing sizes.
   */
  readonly bytes: Uint8Array;
}

export interface Order {
  /**
   * The tuple type promises at least one input, so tools may take the first without a check.
   */
  readonly inputs: readonly [Input, ...Input[]];
  /**
   * Straight from the form: a text, a file or null, until toFormat has compared it.
   */
  readonly format: unknown;
  readonly place: Workplace;
}

type Tool = (order: Order) => Promise<Outcome>;

/**
 * Builds a tool that takes a fixed list of formats. The converter gets the entry found in the
 * list, not the sender's value, so something like ../x is refused before any work.
 */
const toFormat =
  <Format extends string>(
    formats: readonly Format[],
    convert: (input: Input, format: Format, place: Workplace) => Promise<Outcome>,
  ): Tool =>
  async ({ inputs: [input], format, place }) =>
    convert(
      input,
      formats.find((one) => one === format) ?? refuse(400, '그 형식으로는 변환할 수 없어요.'),
      place,
    );

/**
 * Three files with the unit 쪽 give the note 3쪽.
 */
const counted = (files: readonly NewFile[], unit: string): Outcome => ({
  files,
  note: `${files.length}${unit}`,
});

/** By their path below /api/tools. */
export const TOOLS: Readonly<Record<string, Tool>> = {
  'image/convert': toFormat(['jpg', 'png', 'webp'], async ({ bytes }, format, place) =>
    convertPicture(await decoded(bytes, place), format),
  ),
  'video/convert': toFormat(['mp4', 'gif', 'webm'], ({ file }, format, place) =>
    convertVideo(file, format, place),
  ),
  'audio/convert': toFormat(['mp3', 'wav', 'm4a'], ({ file }, format, place) =>
    convertSound(file, format, place),
  ),

  'pdf/to-jpg': async ({ inputs: [{ file }], place }) => counted(await pagesAsJpeg(file, 2000, place), '쪽'),
  'pdf/split': async ({ inputs: [{ file }], place }) => counted(await splitPdf(file, place), '쪽'),

  async 'pdf/compress'({ inputs: [{ file, bytes }], place }) {
    const [smaller] = await compressPdf(file, place);
    // An equal size counts as no gain too, so the answer is never longer than what was sent.
    if (!smaller || smaller.bytes.length >= bytes.length)
      return { files: [{ bytes, extension: 'pdf' }], note: '더 줄일 수 없어 그대로 두었어요' };
    // Rounded down so as not to promise too much: 1000 bytes to 750 is 25, but 1000 to 996 is 0,
    // and then the note gives no number.
    const percent = Math.floor(100 * (1 - smaller.bytes.length / bytes.length));
    return { files: [smaller], note: percent > 0 ? `${percent}% 줄였어요` : '조금 줄였어요' };
  },

  async 'pdf/merge'({ inputs, place }) {
    // The type promises just one input, so the second has to be asked for here.
    if (inputs.length < 2) refuse(400, '합칠 PDF를 2개 이상 보내 주세요.');
    return {
      files: await mergePdfs(
        inputs.map(({ file }) => file),
        place,
      ),
      note: `${inputs.length}개를 합쳤어요`,
    };
  },

  async 'pdf/extract-text'({ inputs: [{ file }], place }) {
    const text = await textOfPdf(file, place);
    // Pages that are mere pictures give an empty text, which would otherwise become a file with
    // one line break.
    if (!text) refuse(400, '이 PDF에는 꺼낼 글자가 없어요 — 스캔한 문서인 것 같아요.');
    return { files: [{ bytes: Buffer.from(`${text}\n`), extension: 'txt' }] };
  },

  async 'pdf/extract-images'({ inputs: [{ file }], place }) {
    const files = await picturesOfPdf(file, place);
    return files.length > 0 ? counted(files, '장') : refuse(400, '이 PDF에는 꺼낼 이미지가 없어요.');
  },
};
