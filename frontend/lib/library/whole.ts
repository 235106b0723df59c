import { type Generation, studioApi } from '../api/index.ts';

const PAGE = 200;

/** The items in their order, each once: a page repeats one when the list has grown since the page before. */
export const distinctItems = (items: readonly Generation[]): Generation[] => [
  ...new Map(items.map((item) => [item.id, item])).values(),
];

/** The pages of a list, for as long as someone asks for more. */
export async function* pagesOf(
  of: Parameters<typeof studioApi.listGenerations>[0],
): AsyncGenerator<Generation[]> {
  for (let offset = 0; ; offset += PAGE) {
    const page = await studioApi.listGenerations({ ...of, limit: PAGE, offset });
    yield page;
    if (page.length < PAGE) return;
  }
}

/** Every item of one session, or of one run by its tag, oldest first. */
export async function listWhole(of: { session_id: string } | { run: string }): Promise<Generation[]> {
  const items: Generation[] = [];
  for await (const page of pagesOf(of)) items.push(...page);
  return distinctItems(items);
}
