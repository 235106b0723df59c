/**
 * Someone with two windows and little patience works on one workflow, at random. After each step the cards of that window
 * show what their nodes were told last, the library holds what was paid for, and the balance agrees.
 */
import { expect, test } from 'vitest';
import type { Generation } from '../../frontend/lib/api/index.ts';
import { canvasIn, canvasUser, ref, stretchJobs } from './canvas-user.ts';

const PICTURE_CREDITS = 6;
const STEPS = 16;
const JOB_MS = 1500;

type Canvas = ReturnType<typeof canvasIn>;

/** Numbers from 0 to 1, the same for the same seed. */
function randomFrom(seed: number) {
  let state = seed;
  return () => {
    state = (Math.imul(state, 1_664_525) + 1_013_904_223) >>> 0;
    return state / 2 ** 32;
  };
}

test.each([92, 284])('walk %i through the Canvas loses no result and pays for none twice', async (seed) => {
  const random = randomFrom(seed);
  const pick = <One>(list: readonly One[]) => list[Math.floor(random() * list.length)] as One;
  const user = await canvasUser();
  await stretchJobs(user.page, (begun) => Date.now() - begun > JOB_MS);
  const wf = await user.store([
    { id: 'n1', type: 'image', prompt: '산', pos: { x: 60, y: 90 } },
    { id: 'n2', type: 'image', prompt: '강', params: { ref_images: [ref('n1')] }, pos: { x: 360, y: 90 } },
  ]);
  /** The pictures that the nodes were told. Without one, a card may show a trial. */
  const told: Record<string, string> = {};
  let ordered = 0;
  let edits = 0;
  const library = (): Promise<Generation[]> => user.read('/generations?limit=200');
  const newest = async () => (await library())[0]?.outputs[0] ?? '';

  async function settled({ frame, board }: Canvas) {
    await expect
      .poll(() => frame.getByRole('button', { name: /^▷ (전체|저장본) 실행$/ }).isEnabled())
      .toBe(true);
    await expect.poll(() => board.locator('[data-status=running], [data-status=queued]').count()).toBe(0);
  }
  async function order({ page, button }: Canvas, name: string) {
    await Promise.all([page.waitForResponse('**/api/generate/jobs'), button(name).click()]);
    ordered++;
  }
  async function save({ button, sees }: Canvas) {
    await button('저장').click();
    await sees('저장했습니다.');
  }

  const actions = {
    async run(canvas: Canvas, id: string) {
      await canvas.select(id);
      await order(canvas, '▷ 실행');
      if (random() < 0.5) await canvas.open(wf); // without waiting for the picture
      await settled(canvas);
      told[id] = await newest();
    },
    async tryInWindow(canvas: Canvas, id: string) {
      const { frame, card, button, prompt } = canvas;
      await card(id).dblclick();
      await frame.getByRole('group', { name: '워크플로우 단계' }).waitFor();
      await prompt.fill(`별 ${ordered}`);
      await order(canvas, '▷');
      if (random() < 0.7) {
        await frame
          .getByAltText(`별 ${ordered - 1}`)
          .first()
          .waitFor();
        await button(/^(결과를 Canvas 로|다시 보내기) →$/).click();
        await expect.poll(async () => (await user.workflow(wf)).outputs?.[id]).toBe(await newest());
        told[id] = await newest();
      }
      await canvas.open(wf);
      await settled(canvas);
    },
    async edit(canvas: Canvas, id: string) {
      await canvas.select(id);
      await canvas.prompt.fill(`들 ${++edits}`);
      for (const cleared of id === 'n1' ? ['n1', 'n2'] : ['n2']) delete told[cleared];
      await save(canvas);
      for (const { open } of windows) await open(wf);
    },
    async takeFromLibrary(canvas: Canvas, id: string) {
      const item = pick(await library());
      await canvas.dropTile(canvas.card(id), { modality: 'image', session_id: item.session_id, id: item.id });
      await canvas.sees(`${id} 노드에 라이브러리 결과를 가져왔습니다.`);
      if (id === 'n1') delete told.n2;
      told[id] = item.outputs[0] as string;
      await save(canvas);
    },
    async lookAtRound(canvas: Canvas) {
      const chooser = canvas.frame.getByTitle('이 워크플로우를 돌린 회차');
      await chooser.selectOption({ index: Math.floor(random() * (await chooser.locator('option').count())) });
      await settled(canvas);
      await canvas.open(wf);
    },
  };
  const kinds = Object.keys(actions) as (keyof typeof actions)[];

  const windows = [canvasIn(user.page), await user.otherWindow()];
  for (const { open } of windows) await open(wf);
  await actions.run(windows[0] as Canvas, 'n1');
  const steps: string[] = [];
  while (steps.length < STEPS) {
    const [canvas, kind] = [pick(windows), pick(['run', ...kinds] as const)];
    const id = told.n1 ? pick(['n1', 'n2']) : 'n1';
    steps.push(`${windows.indexOf(canvas) + 1}: ${kind} ${id}`);
    await actions[kind](canvas, id);
    for (const [node, value] of Object.entries(told))
      await expect
        .poll(() => canvas.card(node).locator('img').getAttribute('src'), { message: steps.join(', ') })
        .toBe(value);
    await expect.poll(library, { message: steps.join(', ') }).toHaveLength(ordered);
    expect(await user.read('/credits/balance')).toEqual({ balance: 1000 - PICTURE_CREDITS * ordered });
  }
});
