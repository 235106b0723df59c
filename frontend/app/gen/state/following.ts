/** What other pages do for the session that is shown, and for the node whose window this is. */
import type { WorkflowNode } from '../../../lib/api/index.ts';
import { isCutFrom } from '../../../lib/runs/chats.ts';
import type { RunMirror } from '../../../lib/runs/mirrors.ts';
import { valueAt } from '../../../lib/runs/references.ts';
import { followRun } from '../../../lib/runs/run-store.ts';
import { feedPicture } from '../rules/models.ts';
import { newestOutput } from '../rules/results.ts';
import { boundSession, chatIn, type RunBinding, useBinding } from './binding.ts';
import { chatFrom } from './chat.ts';
import { feedNewest, sessionWork, showSession } from './start.ts';
import { change, hasUnsent, isBusy, type Workspace, workspace } from './workspace.ts';

const { getState: bound, setState: changeBound } = useBinding;

/** The run keeps only the end of a chat, and long turns cut short: the library has what was said whole. */
async function takeChat(run: RunMirror, node: WorkflowNode): Promise<void> {
  const state = workspace();
  const { tab, session, messages, summary } = state;
  // A call goes on from the messages that it began with, and stores them when it ends.
  if (tab !== 'text' || isBusy(state)) return;
  const chat = chatIn(run, node, bound().seenChats);
  if (!chat || isCutFrom(chat, messages)) return;
  const { items = [] } = (await sessionWork(session, tab, node).catch(() => undefined)) ?? {};
  if (workspace().messages !== messages) return;
  const whole = chatFrom(items);
  if (isCutFrom(chat, whole.messages)) change({ ...whole, stored: items.map(({ id }) => id) });
  else change({ messages: chat, summary: summary && { ...summary, upto: 0 } });
}

/** A trial that an empty card shows was never sent. */
const sentIn = ({ graph, outputs }: RunMirror, { id }: WorkflowNode) =>
  graph.nodes.some((node) => node.id === id && node.told === 0) ? '' : valueAt(outputs, id);

/** Gives what ends it. */
export const followCanvas = ({ runId, node }: RunBinding) =>
  followRun(runId, async (reading) => {
    const before = bound().sent;
    const run = await reading;
    if (!run) return;
    if (bound().sent === before) changeBound({ sent: sentIn(run, node) });
    await takeChat(run, node);
  });

/** Whether the next picture is made from the newest, and not from an older one that the user has chosen, or from none. */
const followsNewest = ({ model, params, results }: Workspace) =>
  Object.entries(feedPicture(model, newestOutput(results)) ?? {}).every(
    ([key, fed]) => String(params[key]) === String(fed),
  );

/** Whoever comes back sees what another window has made in the session since. Gives what ends it. */
export function followSession(): () => void {
  const onFocus = async () => {
    const { ready, session, tab, stored, messages, results } = workspace();
    if (!ready || !session || boundSession()) return;
    const { items = [] } = (await sessionWork(session, tab).catch(() => undefined)) ?? {};
    const known = [...stored, ...results.map(({ id }) => id)];
    const isNew = items.some(({ id, modality }) => modality === tab && !known.includes(id));
    const now = workspace();
    const isAsBefore = now.messages === messages && now.results === results && now.session === session;
    if (!isNew || !isAsBefore || isBusy(now) || hasUnsent(now)) return;
    showSession(session, items);
    if (followsNewest(now)) feedNewest();
  };
  addEventListener('focus', onFocus);
  return () => removeEventListener('focus', onFocus);
}
