import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { waitFor } from '../../../../../../tests/patience.ts';
import { makeGate } from '../../../../testing/editor.ts';
import { soundFile, toneBuffer } from '../../../../testing/media.ts';
import { show } from '../../../../testing/view.tsx';
import { EditorCore } from '../../../editor/core.ts';
import { LEAVE_EVENT } from '../../../lib/host-contract.ts';
import { storageService } from '../../../storage/storage-service.ts';
import { addSoundToTimeline } from './add-sound.ts';
import { BUNDLED_SOUNDS, type SoundEffect } from './sound-library.ts';
import { useSoundsStore } from './sounds-store.ts';
import { SoundsView } from './sounds-view.tsx';

const tone = await soundFile(toneBuffer({ frequencies: [440] }));
const applause = BUNDLED_SOUNDS[0] as SoundEffect;
let editor: EditorCore;

beforeEach(async () => {
  useSoundsStore.setState(useSoundsStore.getInitialState());
  EditorCore.reset();
  editor = EditorCore.getInstance();
  await editor.project.createNewProject({ name: 'Test' });
});
afterEach(() => vi.restoreAllMocks());

/** Shows the tab with a service that answers as told, and gives the queries that it gets. */
function openWith(answer: (query: URLSearchParams) => unknown) {
  const queries: string[] = [];
  vi.spyOn(window, 'fetch').mockImplementation(async (url) => {
    const { searchParams } = new URL(String(url), location.origin);
    queries.push(String(searchParams));
    return Response.json(await answer(searchParams));
  });
  show(
    <div className="h-100 w-80">
      <SoundsView />
    </div>,
  );
  return queries;
}

const pageOf = (name: string, first: number, next?: string) => ({
  results: Array.from({ length: 20 }, (_, index) => ({
    id: first + index,
    name: `${name} ${first + index}`,
  })),
  next,
});
const text = (content: string) => page.getByText(content, { exact: true });
const search = (query: string) => page.getByPlaceholder('효과음 검색').fill(query);

test('a search loads further pages at its end, and drops an answer that comes too late', async () => {
  const slow = makeGate();
  const queries = openWith(async (query) => {
    if (query.get('q') === 'slow') await slow.opened;
    return query.get('page') === '2' ? pageOf('more', 20) : pageOf(query.get('q') ?? 'top', 0, 'yes');
  });
  await expect.element(text('top 0')).toBeInTheDocument();
  await search('slow');
  await expect.element(text('검색 중…')).toBeVisible();
  await search('a&b');
  await expect.element(text('a&b 0')).toBeVisible();
  slow.open();
  text('a&b 19').element().scrollIntoView();
  await expect.element(text('more 39')).toBeInTheDocument();
  expect(text('slow 0').query()).toBeNull();
  expect(queries).toEqual([
    'page_size=50&sort=downloads&commercial_only=true',
    'q=slow&type=effects&page=1&commercial_only=true',
    'q=a%26b&type=effects&page=1&commercial_only=true',
    'page=2&type=effects&q=a%26b&commercial_only=true',
  ]);
});

test('a search that is given up, before or after its answer, leaves the list before it able to grow', async () => {
  const queries = openWith((query) => {
    if (query.get('q') === 'bell') return pageOf('bell', 0);
    return query.get('q') ? new Promise(() => {}) : pageOf('top', 20 * Number(query.get('page') ?? 0), 'yes');
  });
  await expect.element(text('top 0')).toBeInTheDocument();
  await search('rain');
  await waitFor(() => expect(queries).toHaveLength(2));
  await search('');
  text('top 19').element().scrollIntoView();
  await expect.element(text('top 59')).toBeInTheDocument();
  await search('bell');
  await expect.element(text('bell 19')).toBeInTheDocument();
  await search('');
  text('top 59').element().scrollIntoView();
  await expect.element(text('top 79')).toBeInTheDocument();
});

test("with a broken answer the editor's own sounds are there, to be saved and cleared", async () => {
  const queries = openWith(() => ({ results: 'none' }));
  await waitFor(() => expect(queries).toHaveLength(1));
  await page.getByTitle('효과음 저장').first().click();
  expect(useSoundsStore.getState().hasLoaded).toBe(false);
  await page.getByRole('tab', { name: '저장됨' }).click();
  await expect.element(text('1 saved sound')).toBeVisible();
  await text('모두 지우기').click();
  await text('Clear all sounds').click();
  await expect.element(text('저장한 사운드가 없어요')).toBeVisible();
  expect((await storageService.loadSavedSounds()).sounds).toEqual([]);
});

test('a sound plays on when its tab is left, but not when the editor is', async () => {
  const long = await soundFile(toneBuffer({ frequencies: Array(20).fill(440) }));
  const previewUrl = URL.createObjectURL(new Blob([long]));
  const play = vi.spyOn(HTMLMediaElement.prototype, 'play');
  openWith(() => ({ results: [{ id: 1, name: 'long', previewUrl }] }));
  await text('long').click();
  const [sound] = play.mock.contexts as HTMLAudioElement[];
  await expect.poll(() => sound?.currentTime).toBeGreaterThan(0);
  await page.getByRole('tab', { name: '저장됨' }).click();
  await expect.element(text('long')).not.toBeInTheDocument();
  expect(sound?.paused).toBe(false);
  dispatchEvent(new Event(LEAVE_EVENT));
  expect(sound?.paused).toBe(true);
});

test('a sound goes to where the playhead was, if it has a length and its scene is still open', async () => {
  vi.spyOn(window, 'fetch').mockImplementation(async () => new Response(tone));
  const add = (more: Partial<SoundEffect> = {}) =>
    addSoundToTimeline({ editor, sound: { ...applause, ...more } });
  expect([await add({ duration: 0 }), await add({ previewUrl: '' }), await add()]).toEqual([
    false,
    false,
    true,
  ]);
  expect(editor.scenes.getActiveScene().tracks.audio).toMatchObject([
    { elements: [{ sourceUrl: '/editor/sounds/applause.mp3', startTime: 0, duration: 958800 }] },
  ]);
  const sceneId = await editor.scenes.createScene({ name: 'Other' });
  const late = add();
  await editor.scenes.switchToScene({ sceneId });
  expect([await late, editor.scenes.getActiveScene().tracks.audio]).toEqual([false, []]);
});
