import { expect, test } from 'vitest';
import type { Generation, LibraryFolder, Room } from '../../../lib/api/index.ts';
import { belongsTo, editorLink, folderGroups, libraryTiles, roomName, tileDragData } from './tiles.ts';

const item = (id: number, session_id: string, more?: Partial<Generation>) =>
  ({
    id,
    session_id,
    modality: 'image',
    model_id: 'm',
    prompt: 'p',
    outputs: [`/${id}`],
    workflow_id: '',
    ...more,
  }) as Generation;

const items = [
  item(1, 'wr_a_n3', { modality: 'text' }),
  item(2, 's_a'),
  item(3, 'wr_a_n2'),
  item(4, 's_a'),
  item(5, 'wr_a_n1', { workflow_id: 'u1' }),
  item(6, ''),
  item(7, '', { outputs: [] }),
  item(8, 'wr_b_n1'),
];

test('a run is one tile that shows its first picture; inside a folder each of its sessions is', () => {
  const tiles = libraryTiles(items, '', (runId) => `of ${runId}`);
  expect(tiles.map(({ key, id, count, wfId }) => [key, id, count, wfId])).toEqual([
    ['wr_a', 3, 3, 'u1'],
    ['s_a', 2, 2, ''],
    ['row-6', 6, 1, ''],
    ['wr_b', 8, 1, 'of r_b'],
  ]);
  expect(tiles.slice(0, 3).map((tile) => JSON.stringify(tileDragData(tile)))).toEqual([
    '{"modality":"image","session_id":"wr_a_n2","id":3,"prompt":"p","model_id":"m","run":"wr_a","sessions":["wr_a_n3","wr_a_n2","wr_a_n1"],"wf":"u1"}',
    '{"modality":"image","session_id":"s_a","id":2,"prompt":"p","model_id":"m","sessions":["s_a"]}',
    '{"modality":"image","session_id":"","id":6,"prompt":"p","model_id":"m"}',
  ]);
  const inFolder = libraryTiles(items, 'inbox', () => 'u9');
  expect(inFolder.map(({ id }) => id)).toEqual([1, 2, 3, 5, 6, 8]);
  expect(inFolder.filter(({ run, wfId }) => run || wfId)).toEqual([]);
});

test('a tile takes only its own items along', () => {
  expect(belongsTo({ run: 'wr_a' }, item(1, 'wr_ab_n1'))).toBe(false);
  expect(items.filter((one) => belongsTo({ id: 6, session_id: '' }, one))).toHaveLength(1);
});

test("the editor's project is named after the prompt, even when the cut halves an emoji", () => {
  const name = (prompt: string) => new URLSearchParams(editorLink({ url: '/a', prompt })).get('name');
  expect([name(''), name(`${'가'.repeat(59)}🐈`)]).toEqual(['TAVO 생성물', '가'.repeat(59)]);
});

test('groups and rooms have their order and names', () => {
  const folders = ['하', '', '가', '하'].map((group_name) => ({ group_name }) as LibraryFolder);
  expect(folderGroups(folders).map((group) => group.name + group.folders.length)).toEqual([
    '1',
    '가1',
    '하2',
  ]);
  const members = [
    { user_id: 'me', nickname: '나' },
    { user_id: 'you', nickname: '' },
  ];
  expect(['dm', 'group'].map((kind) => roomName({ kind, name: '', members } as Room, 'me'))).toEqual([
    'you',
    '단톡방',
  ]);
});
