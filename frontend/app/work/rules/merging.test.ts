import { expect, test } from 'vitest';
import { mergeStored, type Page, setApart } from './merging.ts';
import type { CanvasNode } from './nodes.ts';

/** A node and its result; nothing where it isn't there. */
type Side = [value: string, node?: Partial<CanvasNode>] | undefined;

const node: CanvasNode = { id: 'n1', type: 'image', prompt: '산', since: 'a', x: 0, y: 0 };

const holding = (side: Side): Page => ({
  nodes: side ? [{ ...node, ...side[1] }] : [],
  outputs: side?.[0] ? { n1: side[0] } : {},
  chats: {},
  states: {},
});

const NEW_WORDS = { prompt: '들', since: 'b' };

test.each<[string, { own: Side; theirs: Side; merged: Side; clash?: true }]>([
  ['a later result from there', { own: ['1', { told: 1 }], theirs: ['2', { told: 2 }], merged: ['2'] }],
  ['an earlier one', { own: ['1', { told: 3 }], theirs: ['2', { told: 2 }], merged: ['1'] }],
  ['a result from before there were stamps', { own: [''], theirs: ['2'], merged: ['2'] }],
  [
    'a card that a whole run has emptied',
    { own: ['', { told: 2 }], theirs: ['2', { told: 2 }], merged: ['2'] },
  ],
  [
    'an import there, with its mark',
    { own: ['1'], theirs: ['2', { since: 'b' }], merged: ['2', { since: 'b' }] },
  ],
  ['a node cleared there', { own: ['1'], theirs: ['', { since: 'b' }], merged: ['', { since: 'b' }] }],
  [
    'a node cleared here',
    { own: ['', { since: 'b' }], theirs: ['2', { told: 2 }], merged: ['', { since: 'b' }] },
  ],
  ['words changed there', { own: ['1'], theirs: ['2', NEW_WORDS], merged: ['2', NEW_WORDS] }],
  ['words changed here', { own: ['', NEW_WORDS], theirs: ['2'], merged: ['', NEW_WORDS] }],
  [
    'words changed there, of a node cleared here',
    { own: ['', { since: 'c' }], theirs: ['2', NEW_WORDS], merged: ['', { prompt: '들', since: 'c' }] },
  ],
  [
    'other words on both sides',
    {
      own: ['', { prompt: '강', since: 'c' }],
      theirs: ['2', NEW_WORDS],
      merged: ['', { prompt: '강', since: 'c' }],
      clash: true,
    },
  ],
  ['a card moved there', { own: ['1'], theirs: ['1', { x: 9 }], merged: ['1', { x: 9 }] }],
  ['a card moved here', { own: ['1', { x: 5 }], theirs: ['1', { x: 9 }], merged: ['1', { x: 5 }] }],
  ['a node deleted there', { own: ['1'], theirs: undefined, merged: undefined }],
  ['a node deleted here', { own: undefined, theirs: ['1'], merged: undefined }],
  [
    'a node deleted here and changed there',
    { own: undefined, theirs: ['2', NEW_WORDS], merged: undefined, clash: true },
  ],
])('%s', (_, { own, theirs, merged, clash }) => {
  const { page, known, clashes } = mergeStored([node], holding(own), holding(theirs));
  expect(page).toMatchObject(holding(merged));
  expect(clashes).toEqual(clash ? ['n1'] : []);
  // What was told once is no news, and what clashes does so until it is saved.
  expect(mergeStored(known, page, holding(theirs))).toEqual({ page, known, clashes });
});

test('a node added there comes along, and what it took from one deleted here goes', () => {
  const added = { ...node, id: 'n2', prompt: '{{n1.output}} 그려줘' };
  const stored = { ...holding(['1']), nodes: [node, added] };
  expect(mergeStored([node], holding(undefined), stored).page).toMatchObject({
    nodes: [{ id: 'n2', prompt: '그려줘' }],
    outputs: {},
  });
});

test('a node that was added in each of two windows is kept twice', () => {
  const add = (prompt: string, since: string) => ({ ...node, id: 'n2', prompt, since, x: 300 });
  const user = { ...node, id: 'n3', since: 'd', prompt: '{{n2.output}} 그려줘' };
  const made = { outputs: { n1: '1', n2: '2' }, chats: { n2: [] } };
  const page = { ...holding(['1']), nodes: [node, add('강', 'b'), user], ...made };
  const stored = { ...holding(['1']), nodes: [node, add('들', 'c')] };
  const { page: own, newId } = setApart([node], page, stored.nodes);
  expect(newId('n2')).toBe('n4');
  expect(mergeStored([node], own, stored)).toMatchObject({
    page: {
      nodes: [
        { id: 'n1' },
        { id: 'n4', prompt: '강' },
        { id: 'n3', prompt: '{{n4.output}} 그려줘' },
        { id: 'n2' },
      ],
      outputs: { n1: '1', n4: '2' },
      chats: { n4: [] },
    },
    clashes: [],
  });
});
