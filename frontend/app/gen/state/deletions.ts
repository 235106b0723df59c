/** What is deleted goes from every page that shows it, also out of sight and in other windows. */
import { type Generation, isUnanswered, studioApi } from '../../../lib/api/index.ts';
import { tellHost } from '../../../lib/host/messages.ts';
import { isPutAway } from '../../../lib/host/sending.ts';
import { renameSession } from '../../../lib/library/titles.ts';
import { listWhole } from '../../../lib/library/whole.ts';
import { saveNodeChat } from '../../../lib/runs/chats.ts';
import { parseNodeSessionId, runOfTag } from '../../../lib/runs/ids.ts';
import { withoutPictures } from '../rules/models.ts';
import { type Deletion, outputKey, type ResultRecord, withoutDeleted } from '../rules/results.ts';
import { boundSession } from './binding.ts';
import { tellPlace } from './host.ts';
import { change, isBusy, useWorkspace, type Workspace, workspace } from './workspace.ts';

const CHANNEL = 'gen_deletions';
/** The page that tells hears it too: a channel is deaf only to itself. */
const telling = new BroadcastChannel(CHANNEL);
const tell = (deletion: Deletion) => telling.postMessage(deletion);

/** Gives what ends it. */
export function hearDeletions(take: (deletion: Deletion) => void): () => void {
  const hearing = new BroadcastChannel(CHANNEL);
  hearing.onmessage = ({ data }) => take(data);
  return () => hearing.close();
}

export const tellItems = (items: readonly Generation[]) =>
  tell({
    ids: new Set(items.map(({ id }) => id)),
    urls: new Set(items.flatMap(({ modality, outputs }) => (modality === 'text' ? [] : outputs))),
  });

/** A run keeps the chats of its nodes, and would give them back to the next page. */
async function forgetChats(sessions: readonly string[]): Promise<void> {
  for (const session of new Set(sessions)) {
    const { run, node } = parseNodeSessionId(session) ?? {};
    if (run && node) await saveNodeChat(runOfTag(run), node, []);
  }
}

/** A session, or a run by its tag. */
export async function removeWhole(of: Parameters<typeof listWhole>[0]): Promise<void> {
  const items = await listWhole(of);
  const wasThere = ({ id }: Generation) => items.some((item) => item.id === id);
  const deletion =
    'run' in of ? studioApi.deleteRunGenerations(of.run) : studioApi.deleteSessionGenerations(of.session_id);
  await deletion.catch(async (error) => {
    // Only the answer may have been lost.
    if (!isUnanswered(error) || (await listWhole(of)).some(wasThere)) throw error;
  });
  if ('session_id' in of) renameSession(of.session_id, '');
  await forgetChats('run' in of ? items.map(({ session_id }) => session_id) : [of.session_id]);
  tellItems(items);
}

export async function removeItem(item: Generation): Promise<void> {
  await studioApi.deleteGeneration(item.id);
  tellItems([item]);
}

export async function removeOutput(id: number, url: string): Promise<void> {
  await studioApi.deleteGeneration(id, url);
  tell({ ids: new Set([outputKey(id, url)]), urls: new Set([url]) });
}

const outputsOf = (results: readonly ResultRecord[]) => results.flatMap(({ outputs }) => outputs);

/** What the next job is to be made of. */
const chosenIn = ({ chatImages, params }: Workspace) => [chatImages, Object.values(params)].flat(2);

/** The page with only these of its results. The next job is made neither of the others nor of a missing file. */
export function withResults(now: Workspace, results: ResultRecord[], missing: readonly unknown[] = []) {
  const left = outputsOf(results);
  const gone = [...missing, ...outputsOf(now.results).filter((url) => !left.includes(url))];
  return {
    results,
    chatImages: now.chatImages.filter((url) => !gone.includes(url)),
    params: withoutPictures(now.params, gone),
  };
}

/** The page without deleted items and missing files; nothing when it shows none of them. */
function cleaned(
  now: Workspace,
  ids: Deletion['ids'],
  missing: ReadonlySet<unknown>,
): Partial<Workspace> | undefined {
  const { messages, stored, session } = now;
  const results = withoutDeleted(now.results, ids);
  const isWhole = outputsOf(results).length === outputsOf(now.results).length;
  const isMissing = chosenIn(now).some((url) => missing.has(url));
  // A chat is deleted as a whole. What was said since stays.
  const goneTurns = messages.findLastIndex(({ item }) => ids.has(item)) + 1;
  if (isWhole && !isMissing && goneTurns === 0) return undefined;
  return {
    ...withResults(now, results, [...missing]),
    ...(isMissing && { error: '넣어 둔 이미지가 삭제돼서 뺐어요.' }),
    ...(goneTurns > 0 && {
      messages: messages.slice(goneTurns),
      summary: undefined,
      stored: stored.filter((id) => !ids.has(id)),
    }),
    ...((goneTurns > 0 || ids.has(now.results.at(-1)?.id)) && {
      lastPrompt: '',
      session: isBusy(now) ? session : boundSession(),
    }),
  };
}

const isFileMissing = (url: unknown) =>
  fetch(String(url), { method: 'HEAD', cache: 'no-store' }).then(
    ({ status }) => status === 404,
    () => false,
  );

/** From now on: what is still on its way may bring it back. Gives what ends it. */
export function followDeletions(): () => void {
  const ids = new Set<unknown>();
  /** Files of deleted items. Whether they are gone too is asked once the page has use for them. */
  const doubtful = new Set<unknown>();
  const missing = new Set<unknown>();
  const clean = () => {
    const changes = cleaned(workspace(), ids, missing);
    if (changes) {
      change(changes);
      tellPlace(workspace()); // its address may have brought that along, and would do so again
    }
    for (const url of chosenIn(workspace())) if (doubtful.delete(url)) void check(url);
  };
  const check = async (url: unknown) => {
    if (!(await isFileMissing(url))) return;
    missing.add(url);
    clean();
  };
  const unsubscribe = useWorkspace.subscribe(clean);
  const stopHearing = hearDeletions((deletion) => {
    for (const id of deletion.ids) ids.add(id);
    for (const url of deletion.urls) doubtful.add(url);
    clean();
    // The host's list of sessions reloads on this.
    if (!isPutAway()) tellHost({ type: 'qd:credit' });
  });
  return () => {
    unsubscribe();
    stopHearing();
  };
}
