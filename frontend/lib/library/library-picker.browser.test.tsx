import { afterEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { serve } from '../../testing/service.ts';
import { show } from '../../testing/view.tsx';
import type { Generation } from '../api/index.ts';
import { LibraryPicker, type LibraryPickerProps } from './library-picker.tsx';

const PICTURE = 'data:image/gif;base64,R0lGODlhAQABAIAAAAAAAAAAACH5BAEAAAAALAAAAAABAAEAAAIBRAA7';

const item = (id: number, modality: string, more: Partial<Generation> = {}): Partial<Generation> => ({
  id,
  modality,
  model_id: 'm',
  prompt: `${modality} ${id}`,
  outputs: [PICTURE],
  created_at: `2026-01-0${id}`,
  ...more,
});

/** The picker over a library of these items; a kind without any can't be loaded. */
function open(items: Partial<Generation>[], props: Partial<LibraryPickerProps> = {}) {
  const onPick = vi.fn();
  const onClose = vi.fn();
  serve({
    'GET /generations': ({ path }) => {
      const kind = new URLSearchParams(path.split('?')[1]).get('modality');
      const found = items.filter(({ modality }) => modality === kind);
      return found.length > 0 ? found : 500;
    },
  });
  const close = show(<LibraryPicker onPick={onPick} onClose={onClose} {...props} />);
  return { onPick, onClose, close };
}

const tiles = () =>
  page
    .getByRole('dialog')
    .getByRole('button', { name: /\d$/ })
    .elements()
    .map((tile) => tile.getAttribute('aria-label'));

afterEach(() => vi.restoreAllMocks());

test('a kind that cannot be loaded leaves the others to choose from, newest first', async () => {
  const library = [
    item(1, 'image', { outputs: [PICTURE, '//elsewhere.example/a.png', '/files/b.png'] }),
    item(3, 'image'),
    item(2, 'video', { outputs: ['/files/a.mp4'] }),
  ];
  const { onPick } = open(library, { modality: ['image', 'video', 'audio'] });
  await expect
    .element(page.getByRole('alert'))
    .toHaveTextContent('일부 종류(1건)를 불러오지 못했어요 — 보이는 것만 표시 중');
  expect(tiles()).toEqual(['이미지 image 3', '영상 video 2', '이미지 image 1', '이미지 image 1']);

  await page.getByRole('button', { name: '오디오', exact: true }).click();
  await expect.element(page.getByText('아직 오디오 항목이 없어요.')).toBeVisible();
  await page.getByRole('button', { name: '영상', exact: true }).click();
  await page.getByRole('button', { name: '영상 video 2' }).click();
  expect(onPick).toHaveBeenCalledWith('/files/a.mp4', expect.objectContaining({ name: 'video 2' }));
});

test('when nothing can be loaded it says why', async () => {
  open([], { modality: ['image', 'video'] });
  await expect.element(page.getByRole('alert')).toHaveTextContent('불러오지 못했어요 — Status 500');
});

test('the keyboard stays inside, Escape closes, and the focus goes back', async () => {
  show(<button type="button">앞</button>);
  const before = page.getByRole('button', { name: '앞' }).element() as HTMLElement;
  before.focus();
  const { onClose, close } = open([item(1, 'image')]);
  await expect.poll(tiles).toHaveLength(1);
  await userEvent.keyboard('{Shift>}{Tab}{/Shift}');
  await expect.element(page.getByRole('button', { name: '이미지 image 1' })).toHaveFocus();
  await userEvent.keyboard('{Tab}');
  await expect.element(page.getByRole('button', { name: '닫기' })).toHaveFocus();
  await userEvent.keyboard('{Escape}');
  expect(onClose).toHaveBeenCalledOnce();
  close();
  expect(document.activeElement).toBe(before);
});
