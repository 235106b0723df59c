import { type Generation, studioApi } from '../api/index.ts';

const PAGE = 200;

/** The items in their order, each once: a page repeats one when the list has grown since the page before. */
export const distinctItems = (items: readonly Generation[]): Generation[] => [
  ...new Map(items.map((item) => [item.id, item])).values(),
];

/** Every item of one session, or of one run by its tag, oldest first. */
export async function listWhole(of: { session_id: string } | { run: string }): Promise<Generation[]> {
  const items: Generation[] = [];
  for (;;) {
    const page = await studioApi.listGenerations({ ...of, limit: PAGE, offset: items.length });
    items.push(...page);
    if (page.length < PAGE) return distinctItems(items);
  }
}
