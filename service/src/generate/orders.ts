/*
 * Prepares what a sample model needs and then runs it. carryOut opens a work folder and hands it,
 * with the abort signal, to both the decoding of pictures and the model. orderOf loads the
 * pictures for all keys before the model starts, so one that fails to load ends the job there.
 */
import { readFile } from 'node:fs/promises';
import type { Workplace } from '../base/programs.ts';
import { refuse } from '../base/refusal.ts';
import { decoded } from '../media/decode.ts';
import { type Picture, readPicture } from '../media/pictures.ts';
import { parseDataUrl } from '../media/types.ts';
import type { Files } from '../store/files.ts';
import { addressesIn, optionsOf, type Params, pictureKeysOf } from './controls.ts';
import type { Order, PictureKey, SampleModel } from './model.ts';

/** A picture's bytes from a data URL or a file of ours. The service fetches nothing. */
async function bytesAt(files: Files, address: string): Promise<Uint8Array> {
  // A data URL that does not parse becomes an empty array here, not a refusal.
  if (address.startsWith('data:')) return parseDataUrl(address)?.bytes ?? new Uint8Array();
  const home = new URL(files.addressOf(''));
  // Relative addresses resolve against our own origin, so "/files/a.png" passes the origin check
  // below just as its full address does.
  const url = URL.canParse(address, home) ? new URL(address, home) : undefined;
  const name =
    url?.origin === home.origin && /^\/(?:files|(?:api\/)?tools\/file)\/(.+)$/.exec(url.pathname)?.[1];
  const path =
    (name && files.pathOf(name)) ||
    refuse(400, '다른 사이트의 이미지는 쓸 수 없어요 — 내려받아 첨부해 주세요.');
  return readFile(path).catch(() => refuse(404, '넣은 이미지가 삭제돼 찾을 수 없어요.'));
}

/** The job's values with their defaults, and its pictures read. */
async function orderOf(files: Files, model: SampleModel, params: Params, place: Workplace): Promise<Order> {
  const pictures = new Map<PictureKey, Picture[]>();
  for (const key of pictureKeysOf(model))
    pictures.set(
      key,
      await Promise.all(
        addressesIn(params, key).map(async (address) =>
          readPicture(await decoded(await bytesAt(files, address), place)),
        ),
      ),
    );
  // A key the model does not take gives an empty list, so samples can map over it without a check.
  return { ...optionsOf(model, params), pictures: (key) => pictures.get(key) ?? [] };
}

/** Has the model make what these values ask for. */
export const carryOut = (files: Files, model: SampleModel, params: Params, signal: AbortSignal) =>
  files.inWorkFolder(async (folder) => {
    const place = { folder, signal };
    return model.make(await orderOf(files, model, params, place), place);
  });
