import { toast } from 'sonner';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { clip, editorWith, makeGate } from '../../../testing/editor.ts';
import { filmFile } from '../../../testing/media.ts';
import { clip as buildClip, sceneTracks } from '../../../testing/scenes.ts';
import { pressOnToast } from '../../../testing/toasts.ts';
import { show } from '../../../testing/view.tsx';
import { EditorCore } from '../../editor/core.ts';
import type { ExportResult } from '../../export/types.ts';
import { UNFINISHED_LOCK } from '../../lib/host-contract.ts';
import { readFreeDiskBytes } from '../../storage/quota.ts';
import { Toaster } from '../../ui/toaster.tsx';
import { ExportButton } from './export-button.tsx';

vi.mock('../../storage/quota.ts', { spy: true });

let lab: Awaited<ReturnType<typeof editorWith>>;
let download: ReturnType<typeof vi.spyOn>;

beforeEach(async () => {
  await page.viewport(1280, 900);
  lab = await editorWith(clip('A', { from: 0, to: 5 }));
  vi.spyOn(EditorCore, 'getInstance').mockReturnValue(lab.editor);
  vi.spyOn(console, 'error').mockImplementation(() => {});
  vi.spyOn(lab.editor.renderer, 'renderFrameDataUrl').mockResolvedValue({ success: false, error: 'none' });
  download = vi.spyOn(HTMLAnchorElement.prototype, 'click').mockImplementation(() => {});
  show([<ExportButton key="button" />, <Toaster key="toasts" />]);
  await page.getByRole('button', { name: '내보내기' }).click();
});
afterEach(() => {
  toast.dismiss();
  vi.restoreAllMocks();
});

const dialog = page.getByRole('dialog');
const start = dialog.getByRole('button', { name: '내보내기', exact: true });
const box = (name: RegExp) => dialog.getByRole('checkbox', { name });
const makeFilm = async (): Promise<ExportResult> => ({
  success: true,
  file: await filmFile({ frames: 5 }),
  removeFile: async () => {},
});
const isPageHeld = async () =>
  ((await navigator.locks.query()).held ?? []).some(({ name }) => name === UNFINISHED_LOCK) &&
  !window.dispatchEvent(new Event('beforeunload', { cancelable: true }));

test('the film goes to each chosen place, and the dialog closes when all have it', async () => {
  const exportProject = vi.spyOn(lab.editor.renderer, 'exportProject').mockImplementation(makeFilm);
  await dialog.getByRole('textbox', { name: '이름' }).fill('여행: 제주');
  const fps = { numerator: 25, denominator: 1 };
  await lab.editor.project.updateSettings({ settings: { fps } });
  await start.click();
  await expect.element(page.getByText('내보냈어요 — 파일 · 편집기 미디어')).toBeVisible();
  await expect.element(dialog).not.toBeInTheDocument();
  expect(download.mock.contexts[0]).toMatchObject({ download: '여행 제주.mp4' });
  expect(lab.editor.media.getAssets()).toMatchObject([{ name: '여행 제주.mp4', type: 'video' }]);
  expect(exportProject.mock.calls[0]?.[0].options).toMatchObject({
    width: 1920,
    height: 1080,
    videoBitrate: 10_000_000,
    audioBitrate: 192_000,
    fps,
  });
});

test('the export gets the chosen frame rate, and the size that the dialog shows', async () => {
  const exportProject = vi.spyOn(lab.editor.renderer, 'exportProject').mockImplementation(makeFilm);
  await userEvent.keyboard('{Escape}');
  await lab.editor.project.updateSettings({ settings: { canvasSize: { width: 12_000, height: 9000 } } });
  await page.getByRole('button', { name: '내보내기' }).click();
  await dialog.getByRole('combobox', { name: '프레임 속도' }).click();
  await page.getByRole('option', { name: '24fps' }).click();
  const resolution = dialog.getByRole('combobox', { name: '해상도' });
  await expect.element(resolution).not.toHaveTextContent('12000×9000');
  const shown = resolution.element().textContent;
  await start.click();
  await expect.element(dialog).not.toBeInTheDocument();
  const { width, height, fps } = exportProject.mock.calls[0]?.[0].options ?? {};
  expect([shown, fps]).toEqual([`원본 · ${width}×${height}`, { numerator: 24, denominator: 1 }]);
});

test('the film and its cover are those of the scene and canvas that were open, whatever opens behind', async () => {
  const { media, project, renderer, scenes, timeline } = lab.editor;
  const title = buildClip('text', [0, 0.5], { content: '제목', fontFamily: 'Arial' });
  vi.mocked(renderer.renderFrameDataUrl).mockRestore();
  await userEvent.keyboard('{Escape}');
  await project.updateSettings({ settings: { canvasSize: { width: 320, height: 180 } } });
  timeline.updateTracks(sceneTracks([title]));
  await page.getByRole('button', { name: '내보내기' }).click();

  await project.updateSettings({ settings: { canvasSize: { width: 1080, height: 1920 } } });
  await scenes.switchToScene({ sceneId: await scenes.createScene({ name: '숏폼 1' }) });
  await dialog.getByRole('button', { name: '재생헤드 장면' }).click();
  const picture = dialog.getByRole('img', { name: '커버' });
  await expect.element(picture).toHaveProperty('naturalWidth', 320);
  await start.click();
  await expect.element(dialog).not.toBeInTheDocument();
  expect(media.getAssets()).toMatchObject([{ width: 320, height: 180, duration: expect.closeTo(0.5) }]);
});

test('a film that did not reach the media keeps the dialog open and says so', async () => {
  vi.spyOn(lab.editor.renderer, 'exportProject').mockImplementation(makeFilm);
  lab.stored.isFull = true;
  await start.click();
  await expect.element(page.getByText('내보낸 영상을 편집기 미디어에 담지 못했어요.')).toBeVisible();
  await expect.element(start).toBeEnabled();
  expect(page.getByText('내보냈어요').elements()).toHaveLength(0);
});

test('a film that did not reach the library is sent again, without being made anew or stored twice', async () => {
  const removeFile = async () => {};
  const exportProject = vi
    .spyOn(lab.editor.renderer, 'exportProject')
    .mockImplementation(async () => ({ ...(await makeFilm()), removeFile }));
  const timers = vi.spyOn(window, 'setTimeout');
  const isRemoved = () => timers.mock.calls.some(([work]) => work === removeFile);
  const gates = [makeGate(), makeGate(), makeGate()];
  const library: { id: number; prompt: string }[] = [];
  const uploads = [
    () => Response.json({ detail: '서버에 연결하지 못했습니다' }, { status: 502 }),
    () => {
      library.push({ id: 1, prompt: 'Test' });
      throw new TypeError('Failed to fetch');
    },
  ];
  let sent = 0;
  vi.spyOn(window, 'fetch').mockImplementation(async (address) => {
    if (!String(address).includes('/uploads/')) return Response.json(library);
    const upload = uploads[sent];
    await gates[sent++]?.opened;
    return upload?.() ?? Response.json({});
  });
  await box(/파일로/).click();
  await box(/편집기 미디어/).click();
  await box(/라이브러리/).click();
  await dialog.getByRole('textbox', { name: '이름' }).fill('Test');
  await start.click();
  await expect.element(page.getByText('TAVO 라이브러리에 저장 중…')).toBeVisible();
  await expect.element(start).toBeDisabled();
  gates[0]?.open();
  await expect.element(page.getByText('서버에 연결하지 못했습니다')).toBeVisible();
  await expect.element(start).toBeEnabled();
  expect([await isPageHeld(), isRemoved()]).toEqual([true, false]);
  await userEvent.keyboard('{Escape}');
  await expect.element(dialog).not.toBeInTheDocument();
  const again = page.getByRole('button', { name: '다시 시도' });
  expect(getComputedStyle(again.element()).backgroundColor).not.toBe('rgba(0, 0, 0, 0)');
  await pressOnToast('다시 시도');
  await expect.poll(() => sent).toBe(2);
  expect(await isPageHeld()).toBe(true);
  gates[1]?.open();
  await expect.element(page.getByText('서버에 연결하지 못했어요')).toBeVisible();
  await expect.element(page.getByText('서버에 연결하지 못했습니다')).not.toBeInTheDocument();
  await pressOnToast('다시 시도');
  await expect.element(page.getByText(/라이브러리에 저장했어요/)).toBeVisible();
  await expect.poll(isPageHeld).toBe(false);
  expect(isRemoved()).toBe(true);
  expect([sent, exportProject.mock.calls.length]).toEqual([2, 1]);
});

test('a film counts as saved once its download has arrived, and is offered again when it has not', async () => {
  vi.spyOn(lab.editor.renderer, 'exportProject').mockImplementation(makeFilm);
  let state = 'running';
  vi.spyOn(window, 'fetch').mockImplementation(async () => Response.json({ state }));
  await box(/편집기 미디어/).click();
  await start.click();
  await expect.element(page.getByText('파일로 저장 중…')).toBeVisible();
  expect(await isPageHeld()).toBe(true);
  state = 'failed';
  await expect.element(page.getByText(/영상이 파일로 저장되지 않았어요/)).toBeVisible();
  expect(page.getByText('내보냈어요').elements()).toHaveLength(0);
  state = 'arrived';
  await pressOnToast('다시 시도');
  await expect.element(page.getByText('내보냈어요 — 파일')).toBeVisible();
  await expect.poll(isPageHeld).toBe(false);
  expect(download).toHaveBeenCalledTimes(2);
});

test('what can not work is said before the work begins', async () => {
  const exportProject = vi.spyOn(lab.editor.renderer, 'exportProject').mockImplementation(makeFilm);
  lab.editor.timeline.updateTracks(sceneTracks([buildClip('video', [0, 100], {}, { mediaId: 'film' })]));
  await expect.element(dialog).toHaveTextContent('1분 40초 · 약 121 MB');
  const note = dialog.getByText('TAVO 라이브러리는 73 MB까지 받아요');
  expect(note.elements()).toHaveLength(0);
  await box(/라이브러리/).click();
  await expect.element(note).toBeVisible();
  await box(/라이브러리/).click();

  vi.mocked(readFreeDiskBytes).mockResolvedValueOnce(400 * 2 ** 20);
  await start.click();
  await expect.element(page.getByText(/약 364 MB가 필요한데 350 MB가 남았어요/)).toBeVisible();
  expect(exportProject).not.toHaveBeenCalled();
  toast.dismiss();
  await start.click();
  await expect.element(dialog).not.toBeInTheDocument();
});

test('a double press starts one export, and the film tells which sounds it lacks', async () => {
  const gate = makeGate();
  const exportProject = vi
    .spyOn(lab.editor.renderer, 'exportProject')
    .mockImplementation(async ({ onCancel }) => {
      await gate.opened;
      return onCancel?.()
        ? { success: false, cancelled: true }
        : { ...(await makeFilm()), missingSounds: ['노래'] };
    });
  await start.click();
  const cancel = dialog.getByRole('button', { name: '취소' });
  await expect.element(cancel).toBeVisible();
  cancel.element().dispatchEvent(new MouseEvent('click', { bubbles: true, detail: 2 }));
  gate.open();
  await expect.element(page.getByText('소리를 읽지 못해 빠진 클립이 있어요: 노래')).toBeVisible();
  await expect.element(page.getByText(/내보냈어요/)).toBeVisible();
  expect(exportProject).toHaveBeenCalledOnce();
});

test('without a place to go nothing is exported', async () => {
  const exportProject = vi.spyOn(lab.editor.renderer, 'exportProject');
  await box(/파일로/).click();
  await box(/편집기 미디어/).click();
  await start.click();
  await expect.element(page.getByText('어디로 보낼지 하나는 골라 주세요')).toBeVisible();
  expect(exportProject).not.toHaveBeenCalled();
});

test('a failure is shown with another try, whatever is reported after it', async () => {
  const exportProject = vi
    .spyOn(lab.editor.renderer, 'exportProject')
    .mockResolvedValueOnce({ success: false, error: 'No encoder' })
    .mockImplementation(makeFilm);
  await start.click();
  await expect.element(dialog.getByRole('alert')).toHaveTextContent('No encoder');
  exportProject.mock.calls[0]?.[0].onProgress?.({ progress: 0.06 });
  await expect.element(dialog.getByRole('alert')).toHaveTextContent('No encoder');
  await dialog.getByRole('button', { name: '다시 시도' }).click();
  await expect.element(page.getByText('내보냈어요 —')).toBeVisible();
});

test('closing cancels an export, which then disturbs no later one', async () => {
  const gate = makeGate();
  const cancelled: (() => boolean)[] = [];
  vi.spyOn(lab.editor.renderer, 'exportProject').mockImplementation(async ({ onCancel, onProgress }) => {
    if (onCancel) cancelled.push(onCancel);
    onProgress?.({ progress: 0.42 });
    await gate.opened;
    return onCancel?.() ? { success: false, cancelled: true } : { success: false, error: 'not cancelled' };
  });
  await start.click();
  await expect.element(dialog).toHaveTextContent('42%');
  expect(await isPageHeld()).toBe(true);
  await userEvent.keyboard('{Escape}');
  await expect.element(dialog).not.toBeInTheDocument();
  await page.getByRole('button', { name: '내보내기' }).click();
  await start.click();
  await expect.poll(() => cancelled.map((isCancelled) => isCancelled())).toEqual([true, false]);
  gate.open();
  await expect.element(dialog.getByRole('alert')).toHaveTextContent('not cancelled');
});

test('an uploaded cover is kept when an older frame arrives late, and after a failed export', async () => {
  const gate = makeGate();
  vi.spyOn(lab.editor.renderer, 'renderFrameDataUrl').mockImplementation(async () => {
    await gate.opened;
    return { success: true, dataUrl: 'data:image/png;base64,late' };
  });
  await dialog.getByRole('button', { name: '재생헤드 장면' }).click();
  const picture = new File(['<svg xmlns="http://www.w3.org/2000/svg"/>'], 'a.svg', { type: 'image/svg+xml' });
  await userEvent.upload(document.querySelector('[type=file]') as HTMLElement, picture);
  const cover = dialog.getByRole('img', { name: '커버' });
  await expect.element(cover).toHaveAttribute('src', expect.stringContaining('data:image/svg+xml'));
  gate.open();
  await expect.element(dialog).toHaveTextContent('올린 이미지');

  vi.spyOn(lab.editor.renderer, 'exportProject')
    .mockResolvedValueOnce({ success: false, error: 'No encoder' })
    .mockResolvedValueOnce({ success: false, cancelled: true });
  await start.click();
  await dialog.getByRole('button', { name: '다시 시도' }).click();
  await expect.element(cover).toHaveAttribute('src', expect.stringContaining('data:image/svg+xml'));
});
