import { expect, test } from 'vitest';
import type { WorkflowNode } from '../api/index.ts';
import { newRunId, nodeSessionId, parseNodeSessionId } from './ids.ts';
import { cleanParams, fillTemplate, missingOutputs } from './references.ts';

const outputs = {
  n1: ['https://a.test/1.png', 'https://a.test/2.png'],
  n2: 'data:image/png;base64,AA',
  n3: '$& {{n1.output}}',
  n4: [],
};
const nodeWith = (fields: Partial<WorkflowNode>): WorkflowNode => ({
  id: 'n9',
  type: 'image',
  prompt: '',
  ...fields,
});

test('a session names its run and node in at most 64 letters', () => {
  const runId = newRunId();
  expect(parseNodeSessionId(nodeSessionId(runId, 'n_2'))).toEqual({ run: `w${runId}`, node: 'n_2' });
  expect(nodeSessionId('r'.repeat(40), 'n'.repeat(24))).toBe(`w${'r'.repeat(38)}_${'n'.repeat(24)}`);
  expect(nodeSessionId('r'.repeat(40), 'n1')).toHaveLength(44);
  expect(['s_abc', 'wr_ab_2x', 'wr_AB_n1'].map(parseNodeSessionId)).toEqual([null, null, null]);
});

test.each([
  ['Hello {{ n1.output }}{{topic}}', 'Hello https://a.test/1.png'],
  ['{{n3.output}}', '$& {{n1.output}}'],
  ['[{{n4.output}}{{n5.output}}{{constructor.output}}{{toString}}]', '[]'],
  ['{{a\nb}}', '{{a\nb}}'],
])('%j is filled as %j', (text, filled) => expect(fillTemplate(text, { outputs })).toBe(filled));

test('references without a value are missing, each once', () => {
  const node = nodeWith({
    prompt: '{{n5.output}} {{n1.output}}',
    params: { images: ['{{n4.output}}', '{{ n5.output }}'] },
  });
  expect(missingOutputs(node, { outputs })).toEqual(['n5', 'n4']);
  expect(missingOutputs(node, null)).toEqual(['n5', 'n1', 'n4']);
});

test('a step takes plain values, short texts and web addresses', () => {
  const kept = { count: 0, mono: false, short: 'x'.repeat(120) };
  const params = {
    ...kept,
    long: 'x'.repeat(121),
    nested: {},
    start_frame: '{{n1.output}}',
    end_frame: '{{n1.output}}',
    init_image: '{{n2.output}}',
    ref_images: ['{{n1.output}}', '{{n2.output}}', null],
    images: ['javascript:alert(1)', '/files/a.png'],
  };
  expect(cleanParams(nodeWith({ params }), { outputs })).toEqual({
    ...kept,
    end_frame: 'https://a.test/1.png',
    ref_images: ['https://a.test/1.png'],
  });
});
