/*
 * Declares the library's routes: items, notes, folders and uploads. Bodies and queries pass a
 * schema first, and the work is done for the signed-in account's id. The path decides whether a
 * session or a whole run is meant; both become a Selection for deleting, or a list of sessions for
 * moving. Uploads share mediumOf, but differ in who holds the file afterwards.
 */
import { z } from 'zod';
import { type Route, signedIn } from '../accounts/access.ts';
import type { LibraryFolder } from '../base/records.ts';
import { refuse } from '../base/refusal.ts';
import { cut } from '../base/text.ts';
import { extensionOf, modalityOf, parseDataUrl } from '../media/types.ts';
import type { NewFile } from '../store/files.ts';
import type { Store } from '../store/store.ts';
import { listFolders, moveSessions, noSuchFolder, sessionsOfRun } from './folders.ts';
import { addItem, deleteItem, deleteItems, Listing, listItems, NOTE, ofRun, ofSession } from './items.ts';

/**
 * Compared with the decoded bytes. Base64 adds a third, so a full 50 MB file arrives as about 67
 * MB of text.
 */
const UPLOAD_LIMIT = 50 * 1024 * 1024;

const Upload = z.object({ data_url: z.string(), name: z.string().default('') });
const Note = z.object({
  text: z.string().regex(/\S/, '저장할 글이 없어요.').max(100_000, '글이 너무 길어 저장할 수 없어요.'),
});
/**
 * null means the inbox; leaving the key out is refused.
 */
const Move = z.object({ folder_id: z.int().nullable() });
/**
 * Trimmed before the length is checked, so a name of spaces counts as empty.
 */
const NewFolder = z.object({
  name: z.string().trim().min(1, '폴더 이름을 적어 주세요.').max(60, '폴더 이름은 60자까지 쓸 수 있어요.'),
  group_name: z.string().trim().max(60).default(''),
  workflow_id: z.string().max(64).default(''),
});

function mediumOf(dataUrl: string): NewFile {
  // A text that is no data URL leaves the type empty, so it gets the same refusal as a file that
  // is no medium.
  const { type = '', bytes } = parseDataUrl(dataUrl) ?? {};
  const extension = extensionOf(type);
  // Media types without a known extension are told to convert first; other types are told what may
  // be uploaded.
  if (!extension || modalityOf(extension) === 'document')
    refuse(
      400,
      /^(image|video|audio)\//.test(type)
        ? '이 형식은 올릴 수 없어요 — 파일 도구에서 먼저 변환해 주세요.'
        : '이미지·영상·오디오 파일만 올릴 수 있어요.',
    );
  return bytes?.length ? { bytes, extension } : refuse(400, '빈 파일은 올릴 수 없어요.');
}

export function libraryRoutes(store: Store): Route[] {
  const { db, files } = store;
  return [
    signedIn('GET /generations', ({ me, query }) => listItems(store, me.id, query(Listing))),

    signedIn('POST /generations/note', ({ me, body }) => {
      const { text } = body(Note);
      // The text goes in twice: the search looks at the prompt, while the outputs are what an item
      // shows as its result.
      addItem(store, me.id, { modality: 'text', model_id: NOTE, prompt: text, outputs: [text] });
    }),

    signedIn('DELETE /generations/:id', ({ me, id, query }) =>
      deleteItem(store, me.id, id, query(z.object({ output: z.string().optional() })).output),
    ),
    signedIn('DELETE /generations/session/:session', ({ me, param }) =>
      deleteItems(store, me.id, ofSession(param('session'))),
    ),
    signedIn('DELETE /generations/run/:tag', ({ me, param }) =>
      deleteItems(store, me.id, ofRun(param('tag'))),
    ),

    signedIn('PATCH /generations/session/:session/folder', ({ me, param, body }) =>
      moveSessions(db, me.id, [param('session')], body(Move).folder_id),
    ),
    signedIn('PATCH /generations/run/:tag/folder', ({ me, param, body }) =>
      moveSessions(db, me.id, sessionsOfRun(db, me.id, param('tag')), body(Move).folder_id),
    ),

    signedIn('GET /generations/folders', ({ me }) => listFolders(db, me.id)),
    signedIn('POST /generations/folders', ({ me, body }): LibraryFolder => {
      const folder = body(NewFolder);
      return { id: db.insert('folders', { ...folder, account: me.id }), ...folder, count: 0 };
    }),
    signedIn('DELETE /generations/folders/:id', ({ me, id }) => {
      // No row changed means the folder is missing or another account's, and both get the same
      // answer.
      if (!db.run('DELETE FROM folders WHERE id = ? AND account = ?', id, me.id)) noSuchFolder();
    }),

    signedIn('POST /uploads', ({ me, body }) => {
      const medium = mediumOf(body(Upload).data_url);
      if (medium.bytes.length > UPLOAD_LIMIT) refuse(413, '파일은 50MB 이하만 올릴 수 있어요.');
      // The file's name is first known inside the callback, so the account is made its holder
      // there. No item is created.
      return files.keep([medium], ([name = '']) => {
        files.hold('accounts', me.id, name);
        return { url: files.addressOf(name) };
      });
    }),

    signedIn('POST /uploads/editor', ({ me, body }) => {
      const { data_url, name } = body(Upload);
      const medium = mediumOf(data_url);
      // The film's name takes the place of a prompt, which lets the search find it.
      const item = { modality: modalityOf(medium.extension), model_id: 'editor', prompt: cut(name, 200) };
      // Here the new item holds the file, so the film shows up in the library.
      return files.keep([medium], (outputs) => ({ id: addItem(store, me.id, { ...item, outputs }) }));
    }),
  ];
}
