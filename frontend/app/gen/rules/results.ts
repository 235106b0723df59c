import type { Generation } from '../../../lib/api/index.ts';
import type { Params } from './models.ts';

/** One call's results. Of one made in this frame, `prompt` is what was typed; what was sent is in `params`. */
export type ResultRecord = Pick<
  Generation,
  'modality' | 'model_id' | 'prompt' | 'params' | 'outputs' | 'session_id'
> & { id: number | undefined };

/** One output, as a tile shows it. */
export interface ResultItem extends Pick<Generation, 'model_id' | 'prompt' | 'params'> {
  type: string;
  url: string;
  gid: number | undefined;
}

export const resultItems = ({ id, modality, outputs, ...made }: ResultRecord): ResultItem[] =>
  outputs.map((url) => ({ ...made, type: modality, url, gid: id }));

export interface Deletion {
  /** Of whole items, and the keys of single outputs. */
  ids: ReadonlySet<unknown>;
  /** The addresses of their files. What is saved from a message, for one, is an item of its own with the same file. */
  urls: ReadonlySet<unknown>;
}

export const outputKey = (id: unknown, url: string) => `${id} ${url}`;

/** An item goes with its last output. */
export const withoutDeleted = <Item extends Pick<ResultRecord, 'id' | 'outputs'>>(
  items: readonly Item[],
  ids: Deletion['ids'],
): Item[] =>
  items
    .filter(({ id }) => !ids.has(id))
    .map((item) => ({ ...item, outputs: item.outputs.filter((url) => !ids.has(outputKey(item.id, url))) }))
    .filter(({ outputs }) => outputs.length > 0);

export const newestOutput = (records: readonly ResultRecord[]): string | undefined =>
  records.findLast(({ outputs }) => outputs.length > 0)?.outputs[0];

/** Width over height. */
export function ratioStyle(params: Params | undefined): number | undefined {
  const [, width, height] = (/^(\d+):(\d+)$/.exec(String(params?.aspect_ratio)) ?? []).map(Number);
  return width && height ? width / height : undefined;
}

const EXTENSIONS: Readonly<Record<string, string>> = { image: 'png', video: 'mp4', audio: 'mp3' };

export function downloadName({ type, prompt }: Pick<ResultItem, 'type' | 'prompt'>): string {
  const stem = (prompt ?? '')
    .replace(/[^\w가-힣 -]/g, '')
    .trim()
    .slice(0, 40);
  return `${stem || 'zumble'}.${EXTENSIONS[type] ?? 'bin'}`;
}
