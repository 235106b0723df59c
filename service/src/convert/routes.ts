/*
 * Turns the tools into HTTP routes and serves their results. A request's form is read and counted,
 * waits for a turn, and has its files written to a work folder, where a tool makes new files.
 * These are packed into one file and kept as a library item, or, for page previews, kept for the
 * account alone. Downloads are then granted by looking up who holds the stored file.
 */
import { randomBytes } from 'node:crypto';
import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Context } from 'hono';
import { type Route, signedIn } from '../accounts/access.ts';
import type { ConvertResult, PdfPages } from '../base/records.ts';
import { refuse } from '../base/refusal.ts';
import { cut } from '../base/text.ts';
import { takingTurns } from '../base/turns.ts';
import { addItem } from '../library/items.ts';
import { sendFile } from '../library/send-file.ts';
import { countPages, isCutOff, pagesAsJpeg } from '../media/pdf.ts';
import { modalityOf } from '../media/types.ts';
import { zip } from '../media/zip.ts';
import type { NewFile } from '../store/files.ts';
import type { Store } from '../store/store.ts';
import { type Input, type Order, TOOLS } from './tools.ts';

/**
 * Counts the first file as well.
 */
const MOST_FILES = 200;

/** The name without folder and extension, fit to be a file's on any system. It is shown, and never opened. */
function stemOf(name: string): string {
  // NFC joins Hangul that some systems send as separate letters. Both kinds of slash divide
  // folders, as the sender's system is unknown.
  const last = name.normalize('NFC').split(/[\\/]/).at(-1) ?? '';
  // Dots and spaces are trimmed after the cut, which may itself leave one at the end. A name like
  // .pdf leaves nothing and becomes 파일.
  return (
    cut(last.replace(/\.\w{1,5}$/, '').replace(/[\p{Cc}\p{Bidi_Control}<>:"|?*]/gu, '_'), 100).replace(
      /^[.\s]+|[.\s]+$/g,
      '',
    ) || '파일'
  );
}

async function packed(files: readonly NewFile[], stem: string): Promise<NewFile> {
  // A single file goes out as it is, and none at all is refused.
  if (files.length <= 1) return files[0] ?? refuse(400, '이 파일에는 변환할 내용이 없어요.');
  // Zeros in front keep names in page order when sorted: 11 files run from 01 to 11.
  const numbered = (index: number) => String(index + 1).padStart(String(files.length).length, '0');
  const entries = files.map(({ bytes, extension }, index) => ({
    name: `${stem}-${numbered(index)}.${extension}`,
    bytes,
  }));
  return { bytes: await zip(entries), extension: 'zip' };
}

/** `signal` ends conversions with the service. A caller who leaves ends none, and finds the result in the library. */
export function convertRoutes(store: Store, signal: AbortSignal): Route[] {
  const { db, files } = store;
  // Made once for all routes and callers, so the limit of four holds for them together.
  const inTurn = takingTurns(4);

  async function withOrder<Result>(
    http: Context,
    work: (order: Order, stem: string) => Promise<Result>,
  ): Promise<Result> {
    // The form is read before a turn is taken, so a slow upload holds up nobody else's conversion.
    const form = await http.req.formData().catch(() => refuse(400, '보낸 파일을 읽을 수 없어요.'));
    const [first, ...others] = form.getAll('file').filter((entry) => typeof entry !== 'string');
    if (!first) refuse(400, '변환할 파일이 없어요.');
    // The first file is not among the others, so 199 others pass and 200 are refused.
    if (others.length >= MOST_FILES) refuse(400, `파일은 한 번에 ${MOST_FILES}개까지 보낼 수 있어요.`);
    return inTurn(() =>
      files.inWorkFolder(async (folder) => {
        // Without an extension, so that the content alone says what it is.
        async function lay(sent: File, index: number): Promise<Input> {
          if (sent.size === 0) refuse(400, '빈 파일은 변환할 수 없어요.');
          // The sender's name stays off the disk; programs see in0, in1 and so on.
          const input = { file: `in${index}`, bytes: new Uint8Array(await sent.arrayBuffer()) };
          if (isCutOff(input.bytes)) refuse(400, 'PDF가 중간에 끊겨 있어요 — 다시 내려받아 보내 주세요.');
          await writeFile(join(folder, input.file), input.bytes);
          return input;
        }
        const inputs: [Input, ...Input[]] = [await lay(first, 0)];
        // One after another, since the length so far gives the next file its number and the order
        // of sending must last for merging.
        for (const other of others) inputs.push(await lay(other, inputs.length));
        return work({ inputs, format: form.get('format'), place: { folder, signal } }, stemOf(first.name));
      }),
    );
  }

  return [
    ...Object.entries(TOOLS).map(([path, tool]) =>
      signedIn(`POST /tools/${path}`, ({ http, me }) =>
        withOrder(http, async (order, stem) => {
          const { files: made, note = '' } = await tool(order);
          const result = await packed(made, stem);
          const download_name = `${stem}.${result.extension}`;
          // The item is added in the callback because the stored name is known there, and both the
          // item and the URL need it.
          return files.keep([result], ([stored = '']): ConvertResult => {
            addItem(store, me.id, {
              modality: modalityOf(result.extension),
              model_id: 'file-tool',
              prompt: download_name,
              outputs: [stored],
              session_id: `s_tool_${randomBytes(8).toString('hex')}`,
            });
            return { ok: true, download_name, download_url: `/tools/file/${stored}`, stored, note };
          });
        }),
      ),
    ),

    signedIn('POST /tools/pdf/to-pages', ({ http, me }) =>
      withOrder(http, async ({ inputs: [{ file }], place }) => {
        // Counts the whole document, of which at most four pages are drawn below.
        const total = await countPages(file, place);
        return files.keep(await pagesAsJpeg(file, 1280, place, 4), (names): PdfPages => {
          // No item is made here, so the account itself holds the pages; without a holder the
          // download route would not find them.
          files.hold('accounts', me.id, names.join());
          return { ok: true, pages: names.map((name) => `/tools/file/${name}`), total };
        });
      }),
    ),

    signedIn('GET /tools/file/:stored', ({ http, me, param }) => {
      // A file is one's own if one's item or one's account holds it. The LEFT JOIN keeps the rows
      // held by accounts, which match no item.
      const isOwn = db.get(
        `SELECT 1 FROM file_holders LEFT JOIN items ON kind = 'items' AND items.id = holder
         WHERE name = ? AND (items.account = ? OR (kind = 'accounts' AND holder = ?))`,
        param('stored'),
        me.id,
        me.id,
      );
      // A file of somebody else and one that does not exist get the same answer.
      return sendFile(http, isOwn ? files.pathOf(param('stored')) : undefined);
    }),
  ];
}
