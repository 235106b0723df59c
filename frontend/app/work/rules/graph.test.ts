import { describe, expect, test, vi } from 'vitest';
import { type Model, type NodeType, studioApi, type WorkflowNode } from '../../../lib/api/index.ts';
import { HOME_VIEW, toCanvas, toScreen, wheelFactor, zoomAbout } from './geometry.ts';
import { autoLayout, contentOf, mergedNodes, placeForNew, storedNodes } from './layout.ts';
import { ignoresLink, planLink, withModel } from './linking.ts';
import { deriveLinks, detached, downstreamOf, slotOf, sourcesFirst, stripReferences } from './links.ts';
import { inputSlots, modelIdOf } from './models.ts';
import { idsOf, type Slot, unsavedWorkflow } from './nodes.ts';
import { failureOf, valuesAfterSave } from './results.ts';

const node = (id: string, type: NodeType = 'text', more: Partial<WorkflowNode> = {}): WorkflowNode => ({
  id,
  type,
  prompt: '',
  ...more,
});
const ref = (id: string) => `{{${id}.output}}`;
const after = (id: string, ...sources: string[]) => node(id, 'text', { prompt: sources.map(ref).join(' ') });
const laidOut = (...nodes: WorkflowNode[]) => autoLayout({ graph: { nodes } });
const placesOf = (nodes: { x: number; y: number }[]) => nodes.map(({ x, y }) => [x, y]);

describe('links', () => {
  const target = node('n3', 'image', {
    prompt: ` {{ n2.output }} ${ref('n9')} ${ref('n2')}`,
    params: {
      ref_images: [ref('n1'), 'kept'],
      init_image: ref('n1'),
      deep: { text: `a ${ref('n1')}` },
      count: 2,
    },
  });

  test('follow from references, each once', () => {
    expect(deriveLinks([node('n1'), node('n2'), target])).toEqual([
      { from: 'n2', to: 'n3' },
      { from: 'n1', to: 'n3' },
    ]);
    expect(['n1', 'n2', 'n4'].map((id) => slotOf(target, id))).toEqual(['ref_images', 'prompt', undefined]);
  });

  test('are cut out of prompts, lists and nested values', () => {
    expect(stripReferences(target, 'n2').prompt).toBe(ref('n9'));
    expect(stripReferences(target, 'n1').params).toEqual({
      ref_images: ['kept'],
      init_image: '',
      deep: { text: 'a' },
      count: 2,
    });
    const alone = node('n3', 'image', {
      prompt: `a\n\n${ref('n1')}\n\nb`,
      params: { init_image: ref('n1') },
    });
    expect(detached(alone)).toStrictEqual(node('n3', 'image', { prompt: 'a\n\nb' }));
  });

  test('put sources first, and hang nothing when they form a loop', () => {
    expect(
      idsOf(sourcesFirst([node('a'), after('b', 'd'), after('c', 'b', 'gone'), node('d'), node('e')])),
    ).toEqual([...'adbce']);
    const loop = [after('a', 'b'), after('b', 'a'), after('c', 'c'), node('d')];
    expect(idsOf(sourcesFirst(loop))).toEqual([...'dabc']);
    expect(downstreamOf(loop, 'a')).toEqual(['a', 'b']);
    expect(laidOut(...loop)).toHaveLength(4);
  });
});

describe('linking', () => {
  const model = (id: string, used: number, ...capabilities: string[]): Model => ({
    id,
    name: id,
    used,
    capabilities,
  });
  const models = {
    image: [model('upscale', 0, 'init_image'), model('paint', 5, 'prompt')],
    video: [
      model('glide', 1, 'prompt', 'start_frame', 'end_frame'),
      model('mix', 0, 'prompt', 'start_frame', 'ref_images'),
      model('plain', 0, 'prompt'),
    ],
  };
  const sources = [
    node('text'),
    node('a', 'image'),
    node('b', 'image'),
    node('c', 'image'),
    node('film', 'video'),
  ];

  /** Links one source after the other into the target; gives what it has become, and the last message. */
  function link(start: WorkflowNode, ...links: (string | [string, Slot])[]) {
    let target = start;
    let message: string | undefined;
    for (const one of links) {
      const [source, slot] = typeof one === 'string' ? [one] : one;
      const plan = planLink([...sources, target], models, source, target.id, slot);
      target = { ...target, ...plan.changes };
      message = plan.error ?? plan.info;
    }
    return { ...target, message };
  }
  const video = (modelId?: string) => node('v', 'video', { model: modelId, prompt: 'go' });

  test('the most used model is the default, and decides the slots', () => {
    expect(modelIdOf({ type: 'image' }, models)).toBe('paint');
    expect(inputSlots(video(), models)).toEqual(['prompt', 'start_frame', 'end_frame']);
    expect(inputSlots(node('u', 'image', { model: 'upscale' }), models)).toEqual(['init_image']);
  });

  test('pictures fill the slots of the model in order', () => {
    expect(link(video('mix'), 'a', 'b', 'c', 'a')).toMatchObject({
      model: 'mix',
      params: { start_frame: ref('a'), ref_images: [ref('b'), ref('c')] },
      message: undefined,
    });
    expect(link(video('glide'), 'a', 'b', 'c')).toMatchObject({
      params: { start_frame: ref('a'), end_frame: ref('b') },
      message: expect.stringContaining('자리가 남은 모델이 없어요'),
    });
  });

  test('a model that cannot take the source gives way', () => {
    expect(link(node('i', 'image', { model: 'paint' }), 'a')).toMatchObject({
      model: 'upscale',
      message: 'i 모델을 upscale(으)로 정했어요 — 이미지 입력을 받는 모델이에요.',
    });
    expect(link(node('i', 'image', { model: 'upscale' }), 'text').model).toBe('paint');
    expect(link(video(), 'text')).toMatchObject({ model: undefined, prompt: `${ref('text')}\ngo` });
  });

  test.each<[Parameters<typeof link>[1][], string]>([
    [['film'], '비디오 결과를 입력으로 받을 수 있는 비디오 모델이 아직 없어'],
    [[['a', 'prompt']], '이미지 결과는 프롬프트 자리에'],
    [[['text', 'end_frame']], '채팅 결과는 이 자리에'],
    [['a', ['a', 'end_frame']], '이미 연결돼 있어요'],
    [['a', ['b', 'start_frame']], '시작 프레임 자리에 이미 연결이 있어요'],
  ])('%j is refused', (links, words) => expect(link(video('glide'), ...links).message).toContain(words));

  test.each<[string, string | undefined, Record<string, unknown>, object, boolean]>([
    [
      'mix',
      'glide',
      { start_frame: ref('a'), ref_images: [ref('b'), 'kept'] },
      { end_frame: ref('b'), ref_images: ['kept'] },
      false,
    ],
    ['glide', 'mix', { end_frame: ref('b') }, { start_frame: ref('b'), end_frame: '' }, false],
    [
      'mix',
      undefined,
      { ref_images: [ref('a'), ref('b'), ref('c')] },
      { end_frame: ref('b'), ref_images: [ref('c')] },
      true,
    ],
    ['glide', 'plain', { start_frame: ref('a') }, { start_frame: ref('a') }, true],
    ['glide', 'unlisted', { start_frame: ref('a') }, { start_frame: ref('a') }, false],
  ])('from %s to %s, %j becomes %j; links are ignored: %s', (from, to, params, expected, ignored) => {
    const before = node('v', 'video', { model: from, prompt: 'go', params });
    const after = { ...before, ...withModel(before, to, models).changes };
    expect(after).toMatchObject({ model: to, params: expected });
    expect(ignoresLink(after, models)).toBe(ignored);
  });

  test('a link may close no loop, however long', () => {
    expect(planLink([node('a'), after('b', 'a'), after('c', 'b')], models, 'c', 'a').error).toContain('고리');
  });
});

describe('places', () => {
  test('a new node stands beside the last, or around the point', () => {
    expect(
      placesOf([placeForNew([]), placeForNew(laidOut(node('n1'))), placeForNew([], { x: 500, y: 300.2 })]),
    ).toEqual([
      [60, 90],
      [360, 90],
      [385, 254],
    ]);
  });

  test('nodes without a place go in columns by depth; what is saved comes back the same', () => {
    const pos = { x: 5, y: 6, w: 200, h: 100 };
    const nodes = laidOut(
      after('c', 'b', 'a'),
      node('a'),
      after('b', 'a'),
      node('d', 'text', { pos }),
      node('e'),
    );
    expect(placesOf(nodes)).toEqual([
      [660, 90],
      [60, 90],
      [360, 90],
      [5, 6],
      [60, 280],
    ]);
    const moved = nodes.map((one) => ({ ...one, x: one.x + 0.4 }));
    expect(storedNodes(moved)[3]).toEqual(node('d', 'text', { pos }));
    expect(contentOf(laidOut(...storedNodes(moved)))).toBe(contentOf(moved));
  });

  test('merged nodes take free ids, keep their links and their arrangement', () => {
    const incoming = [
      node('n1', 'image', { pos: { x: 300, y: 500 } }),
      node('n3', 'text', { pos: { x: 100, y: 700 }, params: { images: [ref('n1')] } }),
      after('n4', 'n1', 'n3'),
    ];
    const merged = mergedNodes(
      laidOut(node('n1'), node('n2')),
      { ...unsavedWorkflow('B', '', incoming), id: 'u2' },
      { x: 10, y: 20 },
    );
    expect(merged).toMatchObject([
      { id: 'n3', x: 210, y: 20, from: { wf: 'u2', node: 'n1', name: 'B' } },
      { id: 'n4', x: 10, y: 220, params: { images: [ref('n3')] } },
      { id: 'n5', x: 10, y: 20, prompt: `${ref('n3')} ${ref('n4')}` },
    ]);
  });

  test('zooming keeps what is under the pointer, within its limits', () => {
    const point = toScreen({ x: 330, y: 280 }, { x: 100, y: 50 }, 1.15);
    const view = zoomAbout(HOME_VIEW, wheelFactor({ deltaY: -2, deltaMode: 2 }), point);
    expect(view.z).toBe(2);
    expect(toCanvas(point, view)).toEqual({ x: expect.closeTo(200), y: expect.closeTo(200) });
    expect(zoomAbout(view, 1.2, { x: 0, y: 0 })).toBe(view);
  });
});

test('after a save, a text shows as the service has cut it', () => {
  expect(valuesAfterSave({ a: 'long text', b: 'new' }, { a: 'long', b: 'old', c: 'kept' })).toEqual({
    a: 'long',
    b: 'new',
    c: 'kept',
  });
});

test.each([
  [200, { state: 'failed', error: '모델이 쉬어요.' }, 'failed', '실행 실패: 모델이 쉬어요.'],
  [402, { detail: '모자라요.' }, 'failed', '실행 실패: 모자라요.'],
  [502, { detail: 'ECONNRESET' }, 'stopped', '응답을 받지 못했습니다 (ECONNRESET).'],
  [504, {}, 'stopped', '응답을 받지 못했습니다 (504).'],
])('a run that the service answers with %i and %j has %s', async (status, body, state, words) => {
  vi.stubGlobal('fetch', async () => Response.json(body, { status }));
  const failure = await studioApi.runGeneration('paint', {}).catch(failureOf);
  expect(failure).toEqual([state, expect.stringContaining(words)]);
});
