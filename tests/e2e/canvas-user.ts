import type { Locator, Page } from 'playwright';
import { expect } from 'vitest';
import type {
  Generation,
  GenerationJob,
  StartJob,
  Workflow,
  WorkflowNode,
  WorkflowRun,
} from '../../frontend/lib/api/index.ts';
import { signUp, visit } from './visitor.ts';

export const ref = (id: string) => `{{${id}.output}}`;

export async function middleOf(locator: Locator): Promise<[number, number]> {
  const { x = 0, y = 0, width = 0, height = 0 } = (await locator.boundingBox()) ?? {};
  return [x + width / 2, y + height / 2];
}

/**
 * The sample models answer at once. In all windows of this user, a job seems to go on, and the library to have nothing of
 * it, until `isDone` says that one which began then is done.
 */
export async function stretchJobs(page: Page, isDone: (begun: number) => boolean): Promise<void> {
  const begun = new Map<number, number>();
  const isHidden = (id: number) => begun.has(id) && !isDone(begun.get(id) ?? 0);
  const change = (path: string, changed: (answer: unknown) => unknown) =>
    page.context().route(path, async (route) => {
      try {
        const response = await route.fetch();
        await route.fulfill({ response, json: changed(await response.json()) });
      } catch {
        // Its page has gone.
      }
    });
  await change('**/api/generate/jobs**', (answer) => {
    const job = answer as GenerationJob;
    const id = job.generation_id ?? 0;
    if (id && !begun.has(id)) begun.set(id, Date.now());
    return isHidden(id) ? { job_id: job.job_id, state: 'running' } : job;
  });
  await change('**/api/generations?*', (answer) =>
    (answer as Generation[]).filter(({ id }) => !isHidden(id)),
  );
}

/** Jobs go on until the given function is called. */
export async function holdJobs(page: Page) {
  let held = true;
  await stretchJobs(page, () => !held);
  return () => {
    held = false;
  };
}

/** What is written down of jobs whose result has not come home. */
export const openOrders = (page: Page) =>
  page.evaluate(() => Object.keys(localStorage).filter((key) => key.startsWith('qd_order')));

/** The jobs that are ordered there from now on. One that is sent again with its key, as after a reload, is the same. */
export function jobsOf(page: Page) {
  const jobs: StartJob[] = [];
  page.on('request', (request) => {
    if (!request.url().endsWith('/api/generate/jobs')) return;
    const job = request.postDataJSON();
    if (!jobs.some(({ idempotency_key: key }) => key && key === job.idempotency_key)) jobs.push(job);
  });
  return jobs;
}

/** The moves of someone who works in the Canvas, in one window. */
export function canvasIn(page: Page) {
  const jobs = jobsOf(page);
  const frame = page.frameLocator('iframe:visible');
  const board = frame.getByRole('region', { name: '캔버스' });
  const button = (name: string | RegExp) => frame.getByRole('button', { name, exact: true });
  const card = (id: string) => frame.locator(`[data-node=${id}]`);
  const select = (id: string) => card(id).getByRole('button').first().click();
  const sees = (text: string) => frame.getByText(text).first().waitFor();

  return {
    ...{ page, frame, board, jobs, button, card, select, sees },
    prompt: frame.getByRole('textbox', { name: /^(프롬프트|첫 메시지)$/ }), // not the library's search

    async open(wf: string) {
      await page.goto(`/studio/canvas?wf=${wf}`);
      await board.locator('[data-node]').first().waitFor();
    },

    /** Runs the selected node; ends once the service has its job. */
    begin: () => Promise.all([page.waitForResponse('**/api/generate/jobs'), button('▷ 실행').click()]),

    async run(id: string) {
      const before = jobs.length;
      await select(id);
      await button('▷ 실행').click();
      await expect.poll(() => jobs.length).toBe(before + 1);
      await sees(`${id} 노드 실행 완료`);
    },

    /** Ends when a double click counts again. */
    async drag(from: Locator, to: Locator | [number, number]) {
      const [x, y] = await middleOf(from);
      await page.mouse.move(x, y);
      await page.mouse.down();
      const [toX, toY] = Array.isArray(to) ? [x + to[0], y + to[1]] : await middleOf(to);
      await page.mouse.move(toX, toY, { steps: 3 });
      await page.mouse.up();
      await page.waitForTimeout(300);
    },

    /** Drops what the library would hand over. */
    dropTile: (target: Locator, tile: object) =>
      target.evaluate((element, text) => {
        const dataTransfer = new DataTransfer();
        dataTransfer.setData('application/x-zumble-gen', text);
        const { x, y } = element.getBoundingClientRect();
        element.dispatchEvent(
          new DragEvent('drop', { dataTransfer, bubbles: true, clientX: x + 200, clientY: y + 500 }),
        );
      }, JSON.stringify(tile)),

    /** Leaves the window and returns. */
    refocus: () => board.evaluate(() => dispatchEvent(new Event('focus'))),

    done: () => board.locator('[data-status=done]').evaluateAll((cards) => cards.map((one) => one.ariaLabel)),
    links: () => board.locator('[data-link]').evaluateAll((links) => links.map((one) => one.dataset.link)),
  };
}

/**
 * A new user of the Studio, with the moves of someone who works in the Canvas. Their clock may be ahead of the service's,
 * or behind.
 */
export async function canvasUser({ minutesAhead = 0 } = {}) {
  const page = await visit('/signup', { viewport: { width: 1800, height: 1000 } });
  await page.addInitScript((ahead) => {
    const now = Date.now;
    Date.now = () => now() + ahead;
  }, minutesAhead * 60_000);
  await signUp(page);
  const canvas = canvasIn(page);
  const read = async (path: string) => (await page.request.get(`/api${path}`)).json();
  const post = async (path: string, data: object) =>
    (await page.request.post(`/api${path}`, { data })).json();
  const runs = async (wf: string): Promise<(WorkflowRun & { id: string })[]> =>
    Promise.all(
      (await read(`/workflows/${wf}/runs`)).runs.map(async ({ id }: { id: string }) => ({
        id,
        ...(await read(`/workflows/runs/${id}`)),
      })),
    );
  const store = async (
    nodes: readonly Partial<WorkflowNode>[],
    name = '내 것',
    outputs = {},
  ): Promise<string> => (await post('/workflows', { name, graph: { nodes }, outputs })).id;

  return {
    ...canvas,
    ...{ read, post, runs, store },
    workflow: (id: string): Promise<Workflow> => read(`/workflows/${id}`),

    /** Saves these nodes as a workflow and opens it; gives its id. */
    async open(...nodes: Partial<WorkflowNode>[]): Promise<string> {
      const id = await store(nodes);
      await canvas.open(id);
      return id;
    },

    /** A second window of the same user. */
    otherWindow: async () => canvasIn(await page.context().newPage()),
  };
}
