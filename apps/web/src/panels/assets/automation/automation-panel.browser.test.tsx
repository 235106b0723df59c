import { toast } from 'sonner';
import { afterEach, expect, onTestFinished, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { asset, clip, makeGate, seconds, spansOf } from '../../../../testing/editor.ts';
import { filmFile, soundFile, toneBuffer } from '../../../../testing/media.ts';
import { sceneTracks } from '../../../../testing/scenes.ts';
import { toyShotModel } from '../../../../testing/toy-models.ts';
import { show } from '../../../../testing/view.tsx';
import { useToolRuns } from '../../../automation/tool-runs.ts';
import { EditorCore } from '../../../editor/core.ts';
import type { VideoElement } from '../../../model/elements/types.ts';
import { videoCache } from '../../../storage/video-cache.ts';
import { insertCaptionChunksAsTextTrack } from '../../../transcription/insert-captions.ts';
import type { TranscriptionResult } from '../../../transcription/speech/messages.ts';
import { transcriptionService } from '../../../transcription/speech/service.ts';
import { TooltipProvider } from '../../../ui/tooltip.tsx';
import { AutomationPanel } from './automation-panel.tsx';

afterEach(() => vi.restoreAllMocks());

const showPanel = () =>
  show(
    <TooltipProvider>
      <AutomationPanel />
    </TooltipProvider>,
  );
const button = (name: string | RegExp) => page.getByRole('button', { name });

async function choose(name: string, option: string) {
  await page.getByRole('combobox', { name, exact: true }).click();
  await page.getByRole('option', { name: option }).click();
}

/** The file as the selected clip "a", and a second of it right behind. */
async function openWith(file: File, length: number, more: Partial<VideoElement> = {}) {
  await page.viewport(400, 900);
  EditorCore.reset();
  const editor = EditorCore.getInstance();
  await editor.project.createNewProject({ name: 'Test' });
  const mediaId = crypto.randomUUID();
  editor.media.setAssets({ assets: [asset({ id: mediaId, file })] });
  const a = clip('a', { from: 0, to: length }, { mediaId, ...more });
  const end = a.startTime + a.duration;
  const tracks = sceneTracks([a, clip('b', { from: 0, to: 1 }, { mediaId, startTime: end })]);
  editor.timeline.updateTracks(tracks);
  const ref = { trackId: tracks.main.id, elementId: 'a' };
  editor.selection.setSelectedElements({ elements: [ref] });
  const close = showPanel();
  const toldBefore = new Set(toast.getHistory());
  const told = () =>
    toast
      .getHistory()
      .flatMap((one) =>
        toldBefore.has(one) || !('title' in one) || one.type === 'loading' ? [] : String(one.title),
      );
  const untilIdle = () =>
    expect
      .poll(() => {
        const { job, speech } = useToolRuns.getState();
        return [job, ...Object.values(speech).flatMap((steps) => Object.values(steps))].filter(Boolean);
      })
      .toEqual([]);
  const press = async (name: string | RegExp) => {
    await button(name).click();
    await untilIdle();
  };
  const trim = () => editor.timeline.updateTracks(sceneTracks([{ ...a, duration: a.duration - 1 }]));
  return { editor, tracks, close, told, press, untilIdle, trim };
}

const near = (...spans: number[][]) => spans.map((span) => span.map((time) => expect.closeTo(time, 1.5)));
/** Ten seconds, silent from 4 to 5. */
const talk = () => soundFile(toneBuffer({ frequencies: [220, 220, 220, 220, 0, 220, 220, 220, 220, 220] }));

test.for([
  { reversed: false, cut: 4.08 },
  { reversed: true, cut: 5.08 },
])('a pause is cut out, in one step; reversed: $reversed', async ({ reversed, cut }) => {
  const { editor, tracks, press, told } = await openWith(await talk(), 10, { reversed });
  await press('무음 구간 제거');
  expect(spansOf(editor)).toEqual(near([0, cut], [cut, 9.16], [9.16, 10.16]));
  expect(told()).toEqual(['무음 1곳을 지웠어요 — 0.8초 짧아짐']);
  editor.command.undo();
  expect(editor.scenes.getActiveScene().tracks).toBe(tracks);
});

test('of the quiet before and after a talk, no moment is left over as a clip of its own', async () => {
  const sound = toneBuffer({ frequencies: [0, 220, 220, 0] });
  const { editor, press, told } = await openWith(await filmFile({ frames: 121, sound }), 121 / 30);
  await press('무음 구간 제거');
  expect(spansOf(editor)).toEqual(near([0, 2.16], [2.16, 3.16]));
  expect(told()).toEqual(['무음 2곳을 지웠어요 — 1.9초 짧아짐']);
});

test.for([0.7, 1.1])('what was cut out is not found again, at speed %s', async (rate) => {
  const retime = { rate, maintainPitch: false };
  const { editor, press, told } = await openWith(await talk(), 9, { retime });
  await press('무음 구간 제거');
  await press('무음 구간 제거');
  expect(told()[1]).toBe('무음 구간이 없어요');
  editor.command.undo();
  expect(editor.command.canUndo()).toBe(false);
});

test.for([
  { frequencies: [0, 0], more: {}, says: '클립 전체가 무음이라 지우지 않았어요' },
  { frequencies: [220, 220, 0], more: {}, says: '무음 구간이 없어요' },
  { frequencies: [220, 0], more: { freezeSourceTime: 0 }, says: '소리를 읽지 못했어요' },
  { frequencies: [220, 0], more: { mediaId: 'gone' }, says: '소리를 읽지 못했어요' },
])('nothing is cut: $says', async ({ frequencies, more, says }) => {
  const { editor, press, told } = await openWith(await soundFile(toneBuffer({ frequencies })), 2, more);
  await press('무음 구간 제거');
  expect([told(), editor.command.canUndo()]).toEqual([[says], false]);
});

test('beats are marked once, where the clip plays them', async () => {
  const sound = toneBuffer({ frequencies: [440, 440, 440, 440], gain: 0.05 });
  for (const second of [0.5, 2, 3]) sound.getChannelData(0).fill(0.9, second * 48000, second * 48000 + 99);
  const retime = { rate: 2, maintainPitch: false };
  const more = { startTime: seconds(3), trimStart: seconds(1), retime };
  const { editor, press, told } = await openWith(await soundFile(sound), 1.5, more);
  const marked = () => editor.scenes.getActiveScene().bookmarks.map(({ time }) => time);
  await editor.scenes.toggleBookmark({ time: seconds(4) });
  await press('비트에 표시 찍기');
  await press('비트에 표시 찍기');
  expect(marked()).toEqual([seconds(3.5), seconds(4)]);
  expect(told()).toEqual(['비트 1개에 마커를 찍었어요 (1개는 이미 있음)', '비트 2개는 이미 마커가 있어요']);
  editor.command.undo();
  expect(marked()).toEqual([seconds(4)]);
});

/** Five seconds; new shots begin at these frames. */
const filmOfShots = (starts: readonly number[], more: { fps: number; codec?: 'vp8' }) =>
  filmFile({
    ...more,
    frames: 5 * more.fps,
    draw(context, frame) {
      context.fillStyle = starts.filter((start) => frame >= start).length === 1 ? '#cff' : '#200';
      context.fillRect(0, 0, 320, 180);
    },
  });

/** New shots begin at 1.1 and 3.1 seconds. */
const threeShots = () => filmOfShots([11, 31], { fps: 10 });

function serveShotModel(answer: () => Promise<Response>) {
  const { fetch } = window;
  vi.spyOn(window, 'fetch').mockImplementation((url, init) =>
    String(url).endsWith('.onnx') ? answer() : fetch(url, init),
  );
}

const SLOW_AND_TRIMMED = { trimStart: seconds(0.55), retime: { rate: 0.5, maintainPitch: false } };

test.for([
  { by: 'colours', model: null, cuts: [1.1, 3.1] },
  { by: 'colours, reversed', model: null, more: { reversed: true }, cuts: [1.9, 3.9] },
  { by: 'colours, slow and trimmed', model: null, more: SLOW_AND_TRIMMED, length: 6, cuts: [1.1, 5.1] },
  { by: 'the model', model: toyShotModel(), cuts: [1.1, 3.1] },
  { by: 'colours, as the model is damaged', model: 'no model', cuts: [1.1, 3.1] },
])('a film is split at its shots by $by', async ({ model, more, length = 5, cuts }) => {
  const [first = 0, second = 0] = cuts;
  const closeReader = vi.spyOn(videoCache, 'closeReader');
  serveShotModel(async () => new Response(model, { status: model ? 200 : 404 }));
  const { editor, press, told } = await openWith(await threeShots(), length, more);
  await press('장면 바뀔 때마다 자르기');
  expect(spansOf(editor)).toEqual(near([0, first], [first, second], [second, length], [length, length + 1]));
  expect(told()).toEqual(['3개 장면으로 나눴어요']);
  expect(closeReader).toHaveBeenCalledWith(expect.objectContaining({ requesterId: 'scene-split:a' }));
});

test('a film whose times are rounded to milliseconds is split at its frames', async () => {
  serveShotModel(async () => Response.error());
  const { editor, press } = await openWith(await filmOfShots([32, 94], { fps: 30, codec: 'vp8' }), 5);
  await press('장면 바뀔 때마다 자르기');
  expect(spansOf(editor).map(([start]) => start)).toEqual([0, 32 / 30, 94 / 30, 5]);
});

test('a search outlives its panel, and cuts nothing into a clip that was trimmed meanwhile', async () => {
  const gate = makeGate();
  serveShotModel(() => gate.opened.then(() => Response.error()));
  const { editor, close, told, trim, untilIdle } = await openWith(await threeShots(), 5);
  await button('장면 바뀔 때마다 자르기').click();
  close();
  showPanel();
  await expect.element(button('장면 찾는 중…')).toBeDisabled();
  await expect.element(button('무음 구간 제거')).toBeDisabled();
  trim();
  gate.open();
  await untilIdle();
  expect([told(), editor.command.canUndo()]).toEqual([['클립이 바뀌었어요 — 다시 해 보세요'], false]);
});

const textsOf = (editor: EditorCore) =>
  editor.scenes
    .getActiveScene()
    .tracks.overlay.flatMap(({ elements }) => elements.map(({ params }) => params.content));

/** The model itself is tested with the service. */
function hear(result: Partial<TranscriptionResult>, when: Promise<void> = Promise.resolve()) {
  return vi.spyOn(transcriptionService, 'transcribe').mockImplementation(async ({ onProgress }) => {
    onProgress?.({ status: 'transcribing', progress: 0, message: '' });
    await when;
    return { text: '', language: 'en', segments: [], ...result };
  });
}
const segments = [{ text: 'one two three four', start: 0, end: 4 }];

test('speech becomes captions; while it is heard, no short is begun', async () => {
  const gate = makeGate();
  const transcribe = hear({ segments }, gate.opened);
  const { editor, untilIdle } = await openWith(await talk(), 10);
  await button(/^숏폼 만들기 긴/).click();
  await button('자막 자동 만들기').click();
  await choose('언어', 'English');
  await button('자막 생성').click();
  await expect.element(button('받아쓰는 중…')).toBeDisabled();
  await expect.element(button(/^숏폼 만들기$/)).toBeDisabled();
  gate.open();
  await untilIdle();
  expect(textsOf(editor)).toEqual(['one two three', 'four']);
  const [heard] = transcribe.mock.lastCall ?? [];
  expect([heard?.audioData.length, heard?.language]).toEqual([11 * 16000, 'en']);
});

test('short sentences at the end leave no caption behind it', async () => {
  const yes = (start: number) => ({ text: `네 ${start}`, start, end: start + 0.2 });
  hear({ segments: [10, 10.2, 10.4, 10.8].map(yes), language: 'ko' });
  const { editor, press } = await openWith(await talk(), 10);
  await button('자막 자동 만들기').click();
  await press('자막 생성');
  expect(textsOf(editor)).toEqual(['네 10', '네 10.2 네 10.4 네 10.8']);
});

test.for([
  {
    sound: 'silence',
    file: () => soundFile(toneBuffer({ frequencies: [0] })),
    says: '자막이 만들어지지 않았어요',
  },
  { sound: 'a broken file', file: async () => new File(['x'], 'a.wav'), says: '소리를 읽지 못했어요' },
])('no captions come of $sound: $says', async ({ file, says }) => {
  hear({});
  const { press } = await openWith(await file(), 1);
  await button('자막 자동 만들기').click();
  await press('자막 생성');
  await expect.element(page.getByRole('alert')).toHaveTextContent(says);
});

test('captions go into no other scene than their own', async () => {
  const gate = makeGate();
  hear({ segments }, gate.opened);
  const { editor } = await openWith(await talk(), 10);
  await button('자막 자동 만들기').click();
  await button('자막 생성').click();
  await expect.element(button('받아쓰는 중…')).toBeVisible();
  await editor.scenes.switchToScene({ sceneId: await editor.scenes.createScene({ name: 'Other' }) });
  gate.open();
  await expect
    .element(page.getByRole('alert'))
    .toHaveTextContent('다른 프로젝트나 장면이 열려 있어 넣지 않았어요');
  expect(textsOf(editor)).toEqual([]);
  await expect.element(button('No audio detected.')).toBeVisible();
  await expect.element(button('자막 생성')).toBeDisabled();
});

test('a project that is opened while another one is heard gets its captions', async () => {
  const first = Promise.withResolvers<TranscriptionResult>();
  const transcribe = vi.spyOn(transcriptionService, 'transcribe').mockReturnValueOnce(first.promise);
  vi.spyOn(transcriptionService, 'cancel').mockImplementation(() => {
    if (transcribe.mock.calls.length > 0) first.reject(new Error('Transcription cancelled'));
  });
  transcribe.mockResolvedValueOnce({ text: '', language: 'en', segments });
  const { editor, tracks, press, told } = await openWith(await talk(), 10);
  await button('자막 자동 만들기').click();
  await button('자막 생성').click();
  await expect.poll(() => transcribe.mock.calls.length).toBe(1);

  const assets = editor.media.getAssets();
  await editor.project.createNewProject({ name: 'Other' });
  editor.media.setAssets({ assets: [...assets] });
  editor.timeline.updateTracks(tracks);
  await press('자막 생성');
  expect(textsOf(editor)).toEqual(['one two three', 'four']);
  expect(told()).toEqual(['다른 프로젝트나 장면이 열려 있어 넣지 않았어요']);
});

test('a subtitle file is imported as far as it can be read', async () => {
  const { editor } = await openWith(await talk(), 10);
  await button('자막 자동 만들기').click();
  const choose = (text: string) =>
    page
      .elementLocator(document.querySelector('input[type=file]') as Element)
      .upload(new File([text], 'a.srt'));
  await choose('1\n00:00:01,000 --> 00:00:02,000\n안녕\n\n2\nbroken');
  await expect
    .element(page.getByRole('listitem'))
    .toHaveTextContent('Imported 1 subtitle cue(s) and skipped 1 malformed cue(s).');
  await choose('nothing');
  await expect
    .element(page.getByRole('alert'))
    .toHaveTextContent('자막 파일에서 읽을 수 있는 자막을 찾지 못했어요');
  expect(textsOf(editor)).toEqual(['안녕']);
});

/** Eight seconds, loud in the second half; what there is to see soon moves to the right. At a fifth of its speed 40. */
const longFilm = () =>
  filmFile({
    frames: 16,
    fps: 2,
    sound: toneBuffer({ frequencies: [0, 0, 0, 0, 220, 220, 220, 220] }),
    draw(context, frame) {
      context.fillStyle = '#fff';
      for (const x of frame < 4 ? [0, 20] : [290, 310]) context.fillRect(x, 0, 10, 180);
    },
  });
const SLOW = {
  startTime: seconds(7),
  retime: { rate: 0.2, maintainPitch: false },
  params: {
    ...{ 'color.saturation': 20, opacity: 0.5, 'crop.left': 0.4, 'crop.bottom': 0.2 },
    ...{ 'mosaic.enabled': true, 'mosaic.height': 0.75 },
  },
};
/** The same part of the picture without its crop. */
const HIDDEN = {
  'mosaic.enabled': true,
  'mosaic.x': expect.closeTo(0.55),
  'mosaic.y': expect.closeTo(0.2),
  'mosaic.width': expect.closeTo(0.3),
  'mosaic.height': expect.closeTo(0.6),
};

async function startShorts(count: string, { isUpright = true } = {}) {
  await button(/^숏폼 만들기 긴/).click();
  await choose('개수', count);
  await choose('길이', '짧게');
  await choose('말 언어', '영어');
  if (!isUpright) await page.getByRole('switch').click();
  await button(/^숏폼 만들기$/).click();
}

test('without speech, shorts go by loudness; undoing all gives the project back', async () => {
  const transcribe = vi
    .spyOn(transcriptionService, 'transcribe')
    .mockRejectedValue(new Error('Failed to fetch'));
  const { editor, told, untilIdle } = await openWith(await longFilm(), 40, { ...SLOW, reversed: true });
  const { scenes, settings } = editor.project.getActive();
  await startShorts('2개');
  await untilIdle();
  expect(told()).toEqual([
    '영상이 40초라 15초 넘는 구간을 1개만 만들 수 있어요',
    '받아쓰기는 못 했어요 — Failed to fetch. 소리 세기로 골랐어요.',
    '숏폼 1개를 장면으로 만들었어요 (소리 세기로)',
  ]);
  const [heard] = transcribe.mock.lastCall ?? [];
  expect([heard?.audioData.length, heard?.language]).toEqual([40 * 16000, 'en']);
  expect(editor.project.getActive().settings.canvasSize).toEqual({ width: 1080, height: 1920 });
  expect(editor.scenes.getActiveScene().name).toMatch(/^숏폼 1 · 0초부터 \(\d+점\)$/);
  expect(editor.scenes.getActiveScene().tracks.main.elements).toMatchObject([
    {
      ...{ reversed: true, duration: seconds(22.5), trimStart: seconds(3.5), trimEnd: 0 },
      params: { 'color.saturation': 20, opacity: 1, 'crop.left': 0, 'transform.positionX': -1166, ...HIDDEN },
    },
  ]);
  while (editor.command.canUndo()) editor.command.undo();
  expect(editor.project.getActive()).toMatchObject({ scenes, settings });
});

test('captions that lie over a film choose its shorts, and go with them', async () => {
  const transcribe = hear({});
  const { editor, told, untilIdle } = await openWith(await longFilm(), 40, SLOW);
  const captions = ['가나', '다라', '비밀 3가지', '마바'].map((text, index) => ({
    text,
    startTime: 7 + index * 10,
    duration: 10,
  }));
  const { selection } = editor;
  const snapshot = selection.getSnapshot();
  insertCaptionChunksAsTextTrack({ editor, captions });
  selection.restoreSnapshot({ snapshot });
  await startShorts('1개');
  await untilIdle();
  expect(told()).toEqual(['숏폼 1개를 장면으로 만들었어요 (있던 자막으로)']);
  expect(textsOf(editor)).toEqual(['비밀 3가지', '마바']);
  const { main, overlay } = editor.scenes.getActiveScene().tracks;
  expect(main.elements).toMatchObject([{ params: { 'transform.positionX': -1166 } }]);
  expect(overlay[0]?.elements.map(({ startTime }) => startTime)).toEqual([0, seconds(10)]);
  expect(transcribe).not.toHaveBeenCalled();
});

test('shorts that finish while someone types leave the scene and its selection alone', async () => {
  const gate = makeGate();
  hear({}, gate.opened);
  const { editor, told, untilIdle } = await openWith(await longFilm(), 40, SLOW);
  const { id, tracks } = editor.scenes.getActiveScene();
  const snapshot = editor.selection.getSnapshot();
  await startShorts('1개', { isUpright: false });
  await expect.element(button('받아쓰는 중…')).toBeVisible();
  const field = document.createElement('textarea');
  document.body.append(field);
  onTestFinished(() => field.remove());
  field.focus();
  gate.open();
  await untilIdle();
  expect(told()).toContain('숏폼 1개를 장면으로 만들었어요 (소리 세기로)');
  expect(editor.scenes.getScenes()).toHaveLength(2);
  expect(editor.scenes.getActiveScene()).toMatchObject({ id, tracks });
  expect(editor.selection.getSnapshot()).toBe(snapshot);
});

test('shorts go into no other project than their own', async () => {
  const gate = makeGate();
  hear({ segments }, gate.opened);
  const { editor, told, untilIdle } = await openWith(await longFilm(), 40, SLOW);
  await startShorts('1개');
  await expect.element(button('받아쓰는 중…')).toBeVisible();
  await editor.project.createNewProject({ name: 'Other' });
  gate.open();
  await untilIdle();
  expect(told()).toEqual(['숏폼을 못 만들었어요 — 다른 프로젝트나 장면이 열려 있어 넣지 않았어요']);
  expect(editor.command.canUndo()).toBe(false);
});

test('a film that is removed while it is heard gives no shorts', async () => {
  const gate = makeGate();
  hear({ segments }, gate.opened);
  const { editor, told, untilIdle } = await openWith(await longFilm(), 40, SLOW);
  await startShorts('1개');
  await expect.element(button('받아쓰는 중…')).toBeVisible();
  editor.media.setAssets({ assets: [] });
  gate.open();
  await untilIdle();
  expect(told()).toEqual(['숏폼을 못 만들었어요 — 영상 파일을 찾을 수 없어요']);
  expect(editor.command.canUndo()).toBe(false);
});
