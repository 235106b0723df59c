import { expect, test } from 'vitest';
import type { WorkflowNode } from '../api/index.ts';
import { nodesWith, resultOf, stampFor } from './told.ts';

const node = (more: Partial<WorkflowNode>): WorkflowNode => ({
  id: 'n1',
  type: 'image',
  prompt: '',
  ...more,
});

test.each([
  ['a node from before there were stamps', {}, { at: 5 }, { told: 5 }],
  ['what was asked for later', { told: 4 }, { at: 5 }, { told: 5 }],
  ['the same once more', { told: 5 }, { at: 5 }, { told: 5 }],
  ['what was asked for before the node got what it has', { told: 6 }, { at: 5 }, undefined],
  ['what was made for the node before an edit', { since: 'b' }, { at: 5 }, undefined],
  ['an import, from where on nothing older counts', { told: 4 }, { at: 5, since: 'b' }, { since: 'b' }],
  ['that import once more', { told: 5, since: 'b' }, { at: 5, since: 'b' }, { since: 'b' }],
])('%s', (_, held, told, wanted) => {
  const [taken] = nodesWith([node(held)], { id: 'n1' }, { value: '산', ...told }) ?? [];
  if (wanted) expect(taken).toMatchObject(wanted);
  else expect(taken).toBeUndefined();
});

test('a clock that was ahead elsewhere keeps no later result away', () => {
  const held = node({ told: Date.now() + 3_600_000 });
  expect(nodesWith([held], held, { value: '산', at: stampFor(held) })).toBeDefined();
});

test('an answer in several pieces is kept whole', () => {
  expect(resultOf({ modality: 'text', outputs: ['가', '나'] })).toBe('가\n나');
});
