/**
 * One workflow in several windows: each saves only what its user has changed there. A node's words, its result and its
 * place are merged one by one, each against what this window knew of it:
 *
 *                       as it was here      changed here
 *   as it was there     stays               stays
 *   changed there       becomes as there    stays; of words this is a clash, about which the next save asks
 *
 * Of two results for the same words, the one that was chosen later counts.
 */
import { sourcesOf, valueAt } from '../../../lib/runs/references.ts';
import { placeAsText, placeForNew, wordsOf } from './layout.ts';
import { renameReferences, stripReferences } from './links.ts';
import { type CanvasNode, freeId, idsOf } from './nodes.ts';
import { only, type Results, without } from './results.ts';

export type Page = Results & { nodes: CanvasNode[] };

/** Each is missing where the node isn't there. */
interface Versions {
  was: CanvasNode | undefined;
  own: CanvasNode | undefined;
  theirs: CanvasNode | undefined;
}

function merged(textOf: (node: CanvasNode) => string, { was, own, theirs }: Versions) {
  const [before, here, there] = [was, own, theirs].map((node) => node && textOf(node));
  return here !== before || here === there ? own : theirs;
}

const isClash = ({ was, own, theirs }: Versions) =>
  new Set([was, own, theirs].map((node) => node && wordsOf(node))).size === 3;

/**
 * Each window counts its new nodes by itself. Where another one has saved a new node under the same id, the page's gets
 * the next free one.
 */
export function setApart(known: readonly CanvasNode[], page: Page, theirs: readonly CanvasNode[]) {
  const ids = idsOf([...known, ...page.nodes, ...theirs]);
  const newIds = new Map<string, string>();
  for (const { id, since } of page.nodes) {
    const isTaken = theirs.some((node) => node.id === id && node.since !== since);
    if (isTaken && !idsOf(known).includes(id)) newIds.set(id, freeId([...ids, ...newIds.values()]));
  }
  const newId = (id: string) => newIds.get(id) ?? id;
  const renamed = <Value>(record: Record<string, Value>): Record<string, Value> =>
    Object.fromEntries(Object.entries(record).map(([id, value]) => [newId(id), value]));
  const { nodes, outputs, chats, states } = page;
  const apart = {
    nodes: nodes.map((node) => ({
      ...renameReferences(node, newIds),
      id: newId(node.id),
      // It lies where the other window has put its own.
      ...(newIds.has(node.id) && placeForNew(nodes)),
    })),
    outputs: renamed(outputs),
    chats: renamed(chats),
    states: renamed(states),
  };
  return { page: newIds.size > 0 ? apart : page, newId };
}

/** `known` are the workflow's nodes as this window last read them; those that it gives take their place. */
export function mergeStored(known: readonly CanvasNode[], page: Page, stored: Page) {
  const ids = [...new Set(idsOf([...page.nodes, ...stored.nodes]))];
  const versions = ids.map((id) => {
    const nodeIn = (nodes: readonly CanvasNode[]) => nodes.find((node) => node.id === id);
    return { id, was: nodeIn(known), own: nodeIn(page.nodes), theirs: nodeIn(stored.nodes) };
  });
  const bringsResult = ({ id, was, own, theirs }: (typeof versions)[number]) => {
    if (own?.since !== theirs?.since) return own?.since === was?.since;
    const isBlank = (own?.told === undefined || own.told === theirs?.told) && !valueAt(page.outputs, id);
    return (theirs?.told ?? 0) > (own?.told ?? 0) || (isBlank && valueAt(stored.outputs, id) !== '');
  };
  const news = idsOf(versions.filter(bringsResult));
  const nodes = versions.flatMap((node) => {
    const words = merged(wordsOf, node);
    if (!words) return [];
    const { since, told, sid } = (news.includes(node.id) ? node.theirs : node.own) ?? words;
    const { x, y, w, h } = merged(placeAsText, node) ?? words;
    return { ...words, since, told, sid, x, y, w, h };
  });
  const isLeft = (id: string) => idsOf(nodes).includes(id);
  const withNews = <Value>(own: Record<string, Value>, theirs: Record<string, Value>) => ({
    ...without(own, news),
    ...only(theirs, (id) => news.includes(id) && isLeft(id)),
  });
  const isGone = (id: string) => ids.includes(id) && !isLeft(id);
  return {
    page: {
      nodes: nodes.map((node) => sourcesOf(node).filter(isGone).reduce(stripReferences, node)),
      outputs: withNews(page.outputs, stored.outputs),
      chats: withNews(page.chats, stored.chats),
      states: withNews(page.states, stored.states),
    },
    known: versions.flatMap((node) => (isClash(node) ? node.was : node.theirs) ?? []),
    clashes: idsOf(versions.filter(isClash)),
  };
}
