import { beforeEach, expect, test } from 'vitest';
import { clip, editorWith } from '../../testing/editor.ts';
import { bindAction } from '../actions/bus.ts';
import type { EditorCore } from '../editor/core.ts';
import { answerHostCommand } from './host-commands.ts';

let editor: EditorCore;
beforeEach(async () => {
  ({ editor } = await editorWith(clip('a', { from: 0, to: 4 }), clip('b', { from: 6, to: 8.2345 })));
});

const send = (name: string, args?: unknown) => answerHostCommand({ editor, name, args });
/** What a command answers: its result, or the text of its failure. */
const ask = (name: string, args?: unknown) => {
  const answer = send(name, args);
  return answer.ok ? answer.result : answer.error;
};

test('the host sees the tracks after each command, in seconds', () => {
  expect(send('seek', { seconds: ' 2.5 ' }).state).toMatchObject({
    time: 2.5,
    duration: 8.23,
    tracks: [{ type: 'video', muted: false, elements: [{ id: 'a', start: 0, end: 4 }, { end: 8.23 }] }],
  });
  expect(ask('add_text', { text: 'hello', fontSize: 500, color: 'red', seconds: null })).toBeNull();
  const { tracks, selected } = send('state').state;
  expect(tracks[1]?.elements).toMatchObject([{ name: 'hello', text: 'hello', start: 2.5, end: 7.5 }]);
  expect(selected).toEqual([tracks[1]?.elements[0]?.id]);
  expect(editor.scenes.getActiveScene().tracks.overlay[0]?.elements[0]?.params).toMatchObject({
    fontSize: 200,
    color: '#ffffff',
  });
});

test.for([
  ['nope', {}, '모르는 명령: nope'],
  ['constructor', {}, '모르는 명령: constructor'],
  ['seek', { seconds: -1 }, '시간(초)이 이상해요: -1'],
  ['seek', {}, '시간(초)이 이상해요: undefined'],
  ['split', {}, '그 시각에 걸친 클립이 없어요'],
  ['split', { seconds: 1 }, { split: 1 }],
  ['delete', { elementIds: [7] }, '지울 클립 id 가 없어요'],
  ['delete', { elementIds: ['a', 7] }, { deleted: 1 }],
  ['delete', { elementIds: ['a', 'x'] }, '그런 클립이 없어요: x'],
  ['move', { elementId: 'a', seconds: 3 }, '그 자리에 다른 클립이 있어요'],
  ['move', { elementId: 'a', seconds: 9 }, null],
  ['set_text', { elementId: 'a', text: 'x' }, '글 클립이 아니에요'],
  ['add_text', { text: '' }, '넣을 글이 없어요'],
  ['add_text', { text: 'x', duration: 0 }, '시간(초)이 이상해요: 0'],
  ['set_volume', { elementIds: 'a', volume: 1.1 }, '볼륨은 0~1 사이'],
  ['action', { name: 'toggle-play' }, '허용되지 않은 동작: toggle-play'],
] as const)('%s %j answers %j', ([name, args, expected]) => {
  expect(ask(name, args)).toEqual(expected);
});

test('a volume from 0 to 1 becomes decibels, in one step', () => {
  const getVolumes = () => send('state').state.tracks[0]?.elements.map(({ volume }) => volume);
  ask('set_volume', { elementIds: ['a', 'b'], volume: 0.5 });
  expect(getVolumes()).toEqual([expect.closeTo(-6.02), expect.closeTo(-6.02)]);
  ask('set_volume', { elementIds: 'b', volume: 0 });
  expect(getVolumes()?.[1]).toBe(-60);
  editor.command.undo();
  editor.command.undo();
  expect(getVolumes()).toEqual([undefined, undefined]);
});

test('allowed actions go the way of all actions', () => {
  const called: unknown[] = [];
  bindAction('undo', (args, trigger) => called.push([args, trigger]));
  expect(ask('action', { name: 'undo' })).toBeNull();
  expect(called).toEqual([[undefined, undefined]]);
});
