/*
 * Mounts the effects panel under a real timeline in the browser and checks what a card does to a
 * clip. openLibrary builds the scene and returns the timeline's own helpers along with lookups for
 * cards, the first picture and the selection. The tests then click or drag cards and read the
 * result from the editor's model or, for a refusal, from the message on screen.
 */
import { expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { clip, sceneTracks } from '../../../../testing/scenes.ts';
import { openTimeline } from '../../../../testing/timeline-page.tsx';
import { show } from '../../../../testing/view.tsx';
import type { ImageElement } from '../../../model/elements/types.ts';
import { Toaster } from '../../../ui/toaster.tsx';
import { usePropertiesStore } from '../../properties/properties-store.ts';
import { EffectsPanel } from './effects-panel.tsx';

/** Two pictures and a title. */
async function openLibrary() {
  // The pictures run from 0 to 4 and from 4 to 8, so they touch, and the tests address them as
  // "image 0" and "image 4".
  const pictures = [0, 4].map((from) => clip('image', [from, from + 4], {}, { mediaId: 'picture' }));
  const timeline = await openTimeline(sceneTracks(pictures, [clip('text', [0, 4], { content: 'title' })]));
  await page.viewport(1280, 1000);
  show(
    <div className="fixed bottom-0 h-120 w-300">
      <EffectsPanel />
      <Toaster />
    </div>,
  );
  const { editor } = timeline;
  return {
    ...timeline,
    // The anchor and the dash tie the pattern to the whole card name, so a card whose name merely
    // contains this one does not match.
    card: (name: string) => page.getByTitle(new RegExp(`^${name} — 클립을 고르고`)),
    // A function, so that each call reads the element as it is now and not as it was before an
    // edit.
    picture: () => editor.scenes.getActiveScene().tracks.main.elements[0] as ImageElement,
    // The track follows from the id: "text 0" lies on "above 0", anything else on "main". Called
    // without ids, it empties the selection.
    select: (...ids: string[]) =>
      editor.selection.setSelectedElements({
        elements: ids.map((elementId) => ({
          trackId: elementId.startsWith('text') ? 'above 0' : 'main',
          elementId,
        })),
      }),
  };
}

const texts = (selector: string) =>
  [...document.querySelectorAll(selector)].map(({ textContent }) => textContent);

test('the cards stand in their sections, and are found by name and keyword', async () => {
  await openLibrary();
  await expect
    .poll(() => texts('section h3'))
    .toEqual(['움직임 효과 16', '색감 6', '화면 효과 8', '장면 전환 15', '마스크 1']);
  expect(texts('[aria-label="화면 효과"] button > :last-child').join()).toBe(
    '블러,거울,둥근 모서리,RGB 분리,빛 번짐,모자이크,돋보기,스트로브',
  );
  const search = page.getByRole('textbox', { name: '효과 검색' });
  // The spaces around one query and the small letters of "rgb 분" must make no difference. The row
  // without a match comes last because the check after the loop needs its query still in the
  // field.
  for (const [query, found] of [
    ['블러', ['화면 효과 2', '장면 전환 1']],
    [' 가리기 ', ['화면 효과 1', '마스크 1']],
    ['등장', ['움직임 효과 7']],
    ['rgb 분', ['화면 효과 1']],
    ['없음', []],
  ] as const) {
    await search.fill(query);
    expect(texts('section h3')).toEqual(found);
  }
  await expect.element(page.getByText('“없음” 에 맞는 효과가 없어요')).toBeVisible();
});

test('a click adds to the selected clip; a drop replaces the effect of its folder', async () => {
  const { card, select, picture, button } = await openLibrary();
  select('image 0');
  // Three effects, then a mask, then a transition. The mask's tab must still be the active one
  // although the transition was clicked after it.
  for (const name of ['흑백', '반전', '스트로브', '마스크', '아래로 밀기']) await card(name).click();
  expect(picture()).toMatchObject({ masks: [{ type: 'rectangle' }], transitionOut: { type: 'slide-down' } });
  expect(usePropertiesStore.getState().activeTabPerType.image).toBe('masks');
  expect(picture().effects).toHaveLength(3);
  await userEvent.dragAndDrop(card('세피아'), button('image 0'));
  // Black-and-white and invert both gave way to sepia, which went to the end; the strobe, of
  // another folder, stayed. Three effects became two.
  expect(picture().effects?.map(({ type }) => type)).toEqual(['tavo-strobe', 'tavo-sepia']);
});

test('what would not show on a clip changes nothing', async () => {
  const { card, select, editor, button } = await openLibrary();
  for (const [selected, name, message] of [
    [[], '아래로 밀기', '전환을 넣을 클립을 먼저 고르세요'],
    [['image 0', 'image 4'], '블러', '클립을 하나 고른 뒤 누르세요'],
    [['text 0'], '마스크', '이 클립에는 마스크를 걸 수 없어요'],
    [['text 0'], '모자이크', '이 클립에는 이 효과를 걸 수 없어요'],
  ] as const) {
    select(...selected);
    await card(name).click();
    await expect.element(page.getByText(message)).toBeInTheDocument();
  }
  // A drop names its clip itself, so the refusal must hold here too, whatever is selected.
  for (const name of ['모자이크', '반전']) await userEvent.dragAndDrop(card(name), button('text 0'));
  // An empty undo history shows that none of the refused clicks and drops ran a command.
  expect(editor.command.canUndo()).toBe(false);

  select('image 0');
  // The second click on the same card must add no command: one undo is then enough to empty the
  // history.
  for (let click = 0; click < 2; click++) await card('모자이크').click();
  editor.command.undo();
  expect(editor.command.canUndo()).toBe(false);
});
