/** The user's library as something to choose from. */
import { type Generation, studioApi } from '../api/index.ts';

/** One choosable thing: an output of a library item, or a note's text. */
export interface PickerItem {
  key: string;
  kind: string;
  model: string;
  name: string;
  url?: string;
  text?: string;
}

const MODALITY_LABELS: Readonly<Record<string, string>> = {
  image: '이미지',
  video: '영상',
  audio: '오디오',
  note: '텍스트',
  document: '문서',
};
export const labelOf = (kind: string) => MODALITY_LABELS[kind] ?? kind;

const isMediaUrl = (output: unknown): output is string =>
  typeof output === 'string' && /^(https?:|data:image\/|\/(?!\/))/.test(output);

/** What a library item offers to choose. */
export function pickerItems(item: Generation, withNotes: boolean): PickerItem[] {
  const outputs: unknown[] = Array.isArray(item.outputs) ? item.outputs : [];
  if (withNotes && item.model_id === 'prompt_note') {
    const text = outputs[0];
    if (typeof text !== 'string' || !text) return [];
    return [{ key: `${item.id}`, kind: 'note', model: '저장한 글', name: item.prompt || '저장한 글', text }];
  }
  return outputs.filter(isMediaUrl).map((url, index) => ({
    key: `${item.id}-${index}`,
    kind: item.modality,
    model: item.model_id,
    name: item.prompt ?? '',
    url,
  }));
}

export interface Library {
  items: Generation[];
  /** How many kinds could not be loaded. */
  failed: number;
}

/** Asks for each kind at once; only when all of them fail is it a failure. */
export async function loadLibrary(modalities: readonly string[]): Promise<Library> {
  const answers = await Promise.allSettled(
    modalities.map((modality) => studioApi.listGenerations({ modality, limit: 200 })),
  );
  const lists = answers.flatMap((answer) => (answer.status === 'fulfilled' ? [answer.value] : []));
  const failure = answers.find((answer) => answer.status === 'rejected');
  if (lists.length === 0 && failure) throw failure.reason;
  const items = lists.flat();
  if (lists.length > 1)
    items.sort((a, b) =>
      a.created_at === b.created_at ? b.id - a.id : a.created_at < b.created_at ? 1 : -1,
    );
  return { items, failed: answers.length - lists.length };
}
