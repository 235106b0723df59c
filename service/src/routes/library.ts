/*
 * Lists a user's stored generations and takes in files uploaded from the editor. An upload arrives
 * as a data URL in JSON, is split into type and bytes, saved as a file and then recorded as a
 * generation. The record refers to its file by a "file:" prefix, which the listing turns into a
 * public address. Items are appended, so their order in the store is their order in time, and the
 * listing relies on that.
 */
import { mediaExtensionOf } from '../files.ts';
import { Refusal, readJson, textOf } from '../http.ts';
import { accountOf } from '../sessions.ts';
import type { StoredGeneration } from '../store.ts';
import type { Routes } from './route.ts';

function parseDataUrl(text: string): { type: string; extension: string; bytes: Buffer } {
  const comma = text.indexOf(',');
  // Parameters between type and encoding are skipped: "data:audio/webm;codecs=opus;base64" gives
  // "audio/webm". Anything that isn't base64 gives '' and has no type to go by.
  const type = /^data:([^;]+);(?:.*;)?base64$/i.exec(text.slice(0, comma))?.[1]?.toLowerCase() ?? '';
  const extension = mediaExtensionOf(type);
  if (!extension) throw new Refusal(400, '이미지·영상·오디오 파일만 올릴 수 있어요.');
  const bytes = Buffer.from(text.slice(comma + 1), 'base64');
  // Buffer.from ignores characters that aren't base64 instead of throwing, so pure rubbish shows
  // up here as zero bytes.
  if (bytes.length === 0) throw new Refusal(400, '빈 파일은 올릴 수 없어요.');
  return { type, extension, bytes };
}

export const libraryRoutes: Routes = {
  'GET /api/generations': ({ store, request, url, settings }) => {
    const { user_id } = accountOf(store, request);
    const query = (key: string) => url.searchParams.get(key) ?? '';
    // Falls back on missing, negative, broken or non-numeric input: "abc" and "-3" both give the
    // default. "0" is a non-empty string and stays 0.
    const whole = (key: string, otherwise: number) => {
      const value = Number(query(key) || otherwise);
      return Number.isInteger(value) && value >= 0 ? value : otherwise;
    };
    const [modality, q, session, folder, run] = [
      query('modality'),
      query('q').toLowerCase(),
      query('session_id'),
      query('folder'),
      query('run'),
    ];
    // An empty filter lets everything through. A run matches by prefix, so "a" finds the session
    // "a_1" but not "ab_1"; "inbox" stands for items in no folder.
    const found = store.data.generations.filter(
      (item: StoredGeneration) =>
        item.user_id === user_id &&
        (!modality || item.modality === modality) &&
        (!q || item.prompt.toLowerCase().includes(q)) &&
        (!session || item.session_id === session) &&
        (!run || item.session_id.startsWith(`${run}_`)) &&
        (!folder || (folder === 'inbox' ? item.folder_id === null : String(item.folder_id) === folder)),
    );
    // Stored oldest first, as a session or run is read; every other list begins with the newest.
    const ordered = session || run ? found : found.toReversed();
    const offset = whole('offset', 0);
    // The slice comes after filtering and ordering: offset 24 with limit 24 gives the items at 24
    // to 47. The owner's user_id is left out of the answer.
    return ordered.slice(offset, offset + whole('limit', 24)).map(({ user_id: _, outputs, ...item }) => ({
      ...item,
      outputs: outputs.map((output) => output.replace(/^file:/, `${settings.publicOrigin}/files/`)),
    }));
  },

  'GET /api/workflows': ({ store, request }) => {
    // The account isn't used; the call is here so that the route asks for a signed-in caller like
    // the others.
    accountOf(store, request);
    return [];
  },

  'POST /api/uploads/editor': async ({ store, request }) => {
    const { user_id } = accountOf(store, request);
    const body = await readJson(request);
    const { type, extension, bytes } = parseDataUrl(textOf(body, 'data_url'));
    // The file is saved before its record, so a listed item doesn't point at a file still to be
    // written.
    const file = store.saveFile(bytes, extension);
    // The id is one above the last item's, or 1 in an empty store: after 41 comes 42. Nothing is
    // awaited between reading that id and the change below, so two uploads can't take the same
    // one. The modality is the first half of the type, "image" for "image/png".
    const item: StoredGeneration = {
      id: (store.data.generations.at(-1)?.id ?? 0) + 1,
      user_id,
      modality: type.split('/')[0] as string,
      model_id: 'editor',
      prompt: textOf(body, 'name').slice(0, 200),
      params: {},
      outputs: [`file:${file}`],
      session_id: '',
      folder_id: null,
      workflow_id: '',
      created_at: new Date().toISOString(),
    };
    store.change({ generations: [...store.data.generations, item] });
    return { id: item.id };
  },
};
