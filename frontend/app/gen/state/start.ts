/** How a tab comes to be: its catalog, what it restores, and what the address lays over that. */
import {
  type Generation,
  type Model,
  reasonOf,
  studioApi,
  type WorkflowNode,
} from '../../../lib/api/index.ts';
import { parseTranscript } from '../../../lib/chat/transcript.ts';
import { tellHost } from '../../../lib/host/messages.ts';
import { listWhole, pagesOf } from '../../../lib/library/whole.ts';
import { isMadeFor } from '../../../lib/runs/marks.ts';
import { isUnderWay, type Order, openOrders } from '../../../lib/runs/orders.ts';
import { claimAutorun, type RunStep, stepOf } from '../../../lib/runs/steps.ts';
import {
  accepts,
  defaultParams,
  feedPicture,
  paramsWhere,
  restorableParams,
  textList,
  withPicturesPlaced,
} from '../rules/models.ts';
import type { PageRequest } from '../rules/request.ts';
import { newestOutput } from '../rules/results.ts';
import { hasGallery, isGenerated } from '../rules/tabs.ts';
import { isToolFile } from '../rules/tiles.ts';
import { bind, chatIn, judgeRunRequest, type RunBinding, stepSession } from './binding.ts';
import { chatFrom } from './chat.ts';
import { resumeJob, submitGeneration } from './generate.ts';
import { inSession, takeUpJobs } from './job.ts';
import { change, selectModel, setParams, settle, showError, workspace } from './workspace.ts';

/** A generation to go on from, with the items of its session when they were read already. */
interface Found {
  generation: Generation;
  items?: Generation[];
}

/** A page that went on without what it should have found would have the same work paid for again. */
async function orFail<Result>(open: () => Promise<Result>): Promise<Result | undefined> {
  try {
    const result = await open();
    settle();
    change({ ready: true });
    return result;
  } catch (error) {
    change({ failure: reasonOf(error) });
    return undefined;
  }
}

async function loadCatalog(): Promise<void> {
  const { controls = [], models = [] } = await studioApi.listModels(workspace().tab);
  change({ controls, models });
}

/** What a session holds, for a step only what was made since its node was last cleared. */
export async function sessionWork(
  session: string,
  tab: string,
  node?: WorkflowNode,
): Promise<Found | undefined> {
  const items = (await listWhole({ session_id: session })).filter((item) => !node || isMadeFor(node, item));
  const generation = items.findLast(({ modality }) => modality === tab) ?? items.at(-1);
  return generation && { generation, items };
}

async function reusedWork(id: string, tab: string): Promise<Found | undefined> {
  for await (const page of pagesOf({ modality: tab })) {
    const generation = page.find((item) => String(item.id) === id);
    if (generation) return { generation };
  }
  return undefined;
}

/** A step goes on from its own session, and only without one from what the address names. */
async function lookUp(
  { tab, session, reuse }: PageRequest,
  binding: RunBinding | undefined,
): Promise<Found | undefined> {
  const own = binding && (await sessionWork(stepSession(binding), tab, binding.node));
  if (own || (!session && !reuse)) return own;
  return session ? sessionWork(session, tab, binding?.node) : reusedWork(reuse, tab);
}

function selectMade({ model_id, params }: Pick<Generation, 'model_id' | 'params'>): Model | undefined {
  const { controls, models } = workspace();
  const model = models.find(({ id }) => id === model_id) ?? models[0];
  change({ prompt: '' });
  selectModel(model, { ...defaultParams(controls), ...restorableParams(params) });
  return model;
}

/** What the library has of a session. What the user has prepared for the next job stays. */
export function showSession(session: string, items: readonly Generation[]): void {
  const { tab } = workspace();
  const results = items.filter(({ modality }) => modality === tab);
  if (tab === 'text') change({ session, stored: results.map(({ id }) => id), ...chatFrom(results) });
  else change({ session, results, lastPrompt: results.findLast(({ prompt }) => prompt)?.prompt ?? '' });
}

/** The next picture is made from the newest. */
export function feedNewest(): void {
  const { tab, model, results } = workspace();
  if (tab === 'image') setParams(feedPicture(model, newestOutput(results)));
}

async function restore({ generation, items }: Found): Promise<void> {
  const { session_id, modality, outputs } = generation;
  const model = selectMade(generation);
  // What is made of a converted file begins a session of its own.
  if (!session_id || isToolFile(generation)) {
    if (modality === 'text') return change(parseTranscript(generation));
    change({ results: [generation] });
    if (modality === 'image' && outputs[0])
      setParams(accepts(model, 'ref_images') ? { ref_images: [outputs[0]] } : { init_image: outputs[0] });
    return;
  }
  showSession(session_id, items ?? (await listWhole({ session_id })));
  change(({ results }) => ({ optionsOpen: results.length === 0 }));
  feedNewest();
}

/** A session whose first job has no result yet is on no list. */
function goOnFrom(order: Order): void {
  selectMade(order);
  change({ session: order.session_id ?? '' });
}

function beginAnew({ tab, prepared }: PageRequest): void {
  const { controls, models } = workspace();
  const toGallery = hasGallery(tab) && !prepared;
  selectModel(toGallery ? undefined : models[0], defaultParams(controls));
  change({ optionsOpen: !toGallery });
}

function applyRequest({ tab, modelId, params, frame }: PageRequest): void {
  const { controls, models, model: selected } = workspace();
  if (models.length === 0) return;
  const named = models.find(({ id }) => id === modelId);
  if (modelId && !named) showError(`워크플로우가 지정한 모델(${modelId})이 없어 기본 모델로 엽니다.`);
  const values = paramsWhere(params, (key) => controls.some((control) => control.key === key));
  const chosen = named ?? selected;
  const framed =
    tab === 'video' && frame ? [chosen, ...models].find((one) => accepts(one, 'start_frame')) : undefined;
  const model = framed ?? chosen;
  const given = { ...values, ...(framed && { start_frame: frame }) };
  selectModel(model, withPicturesPlaced({ controls, model, params: given }));
}

/** An address is too short for a step's prompt and parameters: they come from its node and its run. */
function asStep(request: PageRequest, { model, prompt, frame, params }: RunStep): PageRequest {
  change({ prompt, ...(request.tab === 'text' && { chatImages: textList(params.images) }) });
  return { ...request, modelId: model, prompt, frame, params, prepared: true };
}

/** What the address names, the run that it is a step of, and what was made of it before. */
async function openRequest(request: PageRequest, orders: readonly Order[]) {
  const { tab, session, reuse } = request;
  const judging = judgeRunRequest(request);
  const looking = judging.then((accepted) => lookUp(request, accepted?.binding));
  const [accepted, found] = await Promise.all([judging, looking, loadCatalog()]);
  const { binding, run } = accepted && !accepted.isDone ? accepted : {};
  const chat = tab === 'text' && binding && run ? chatIn(run, binding.node) : undefined;
  const hasBegun = Boolean(found || chat);
  const wanted =
    binding && run && !hasBegun ? asStep(request, stepOf(binding.node, binding.step, run)) : request;
  const [order] = inSession(session, orders);
  if (found) await restore(found);
  else if (binding || (!session && !reuse)) beginAnew(wanted);
  else if (order) goOnFrom(order);
  else showError('이전 작업을 찾지 못했어요 — 새 세션으로 시작합니다.');
  if (!found && chat) change({ prompt: '', messages: chat });
  // What the address prepares for a step has been used once the step has results.
  if (!found || !accepted) applyRequest(wanted);
  if (binding) bind(binding);
  if (!workspace().session && !request.prepared) await takeUpLostSession(orders);
  return { binding, hasBegun, prompt: wanted.prompt };
}

/** Where the first job has failed, and its page has gone, the next new one of its kind has the question back, and why. */
async function takeUpLostSession(orders: readonly Order[]): Promise<void> {
  const { models } = workspace();
  // The pages beside this one have theirs.
  const beside = [...(frameElement?.parentElement?.querySelectorAll('iframe') ?? [])];
  const openedAt = (page?: Window | null) => page?.performance.timeOrigin ?? Number.POSITIVE_INFINITY;
  const oldest = Math.min(
    ...beside.map((frame) => openedAt(frame.contentDocument?.defaultView)),
    openedAt(window),
  );
  const isLost = (order: Order) =>
    order.at < oldest && !isUnderWay(order) && !order.made && models.some(({ id }) => id === order.model_id);
  const lost = orders.findLast(isLost);
  if (!lost?.session_id) return;
  const items = await studioApi
    .listGenerations({ session_id: lost.session_id, limit: 1 })
    .catch(() => undefined);
  if (items?.length === 0) goOnFrom(lost);
}

/** Runs once for a page, when its user is known. */
export async function startWorkspace(request: PageRequest): Promise<void> {
  const { query, tab, prompt } = request;
  change({ tab, prompt, ready: tab === 'library' });
  if (tab === 'library') return;
  const orders = openOrders();
  const opened = await orFail(() => openRequest(request, orders));
  if (!opened) return;

  const { binding, hasBegun } = opened;
  // A step that is done, or was never reached, has no bar: what it made would be paid for and reach no node.
  const isLost = query.has('rid') && !binding;
  if (isLost || binding?.canvas) tellHost({ type: 'qd:passed' });
  const isUnderWay = await takeUpJobs(orders, resumeJob);
  const isWanted = claimAutorun(query) && Boolean(prompt);
  if (!isWanted || isLost || hasBegun || isUnderWay) return;
  change({ prompt: opened.prompt });
  await submitGeneration();
}

/** Turns the library into the tab that made an item, and goes on from it. */
export async function reuseGeneration(generation: Generation): Promise<void> {
  const tab = generation.modality;
  if (!isGenerated(tab)) return;
  change({ tab, ready: false, ...(tab !== 'text' && { session: '' }) });
  tellHost({ type: 'qd:place', app: tab });
  await orFail(async () => {
    await loadCatalog();
    await restore({ generation });
  });
}
