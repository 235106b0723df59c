/*
 * Mounts a small selectable list in a real browser, drives it with synthetic mouse events, clicks
 * and keys, and checks which ids end up selected. Each test builds its own list through one
 * helper, which records the last reported selection and takes pointer positions relative to the
 * list's corner. Results of a band are mostly polled, not read at once. Cancelling, the page-wide
 * selection scope and the end of a reveal are covered as well.
 */
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { waitFor } from '../../../../../tests/patience.ts';
import { show } from '../../../testing/view.tsx';
import { cancelInteraction } from '../../lib/cancel-registry.ts';
import { activateScope, clearActiveScope } from '../../lib/selection-scope.ts';
import { SelectableItem } from './selectable-item.tsx';
import { SelectableSurface } from './selectable-surface.tsx';
import type { ListSelection } from './selection.ts';
import { useSelectionScope } from './use-selection-scope.ts';

const IDS = ['a', 'b', 'c', 'd'];

/**
 * A component of its own because the hook reads the list's context, so it has to be rendered
 * inside the surface.
 */
function Scope() {
  useSelectionScope();
  return null;
}

/** Four items of 50 pixels, one below the other, with room at their right. */
function showList(props: { revealId?: string; onRevealComplete?: () => void } = {}) {
  let selected: readonly string[] = [];
  const keep = (selection: ListSelection) => {
    selected = selection.selectedIds;
  };
  show(
    <SelectableSurface orderedIds={IDS} onSelectionChange={keep} className="h-60 w-75" {...props}>
      <Scope />
      {IDS.map((id) => (
        <SelectableItem key={id} id={id} className="h-12.5 w-25">
          {id}
        </SelectableItem>
      ))}
    </SelectableSurface>,
  );
  const list = page.getByRole('listbox').element();
  const { left, top } = list.getBoundingClientRect();
  const mouse = (type: string, x: number, y: number, target: EventTarget = list, keys: MouseEventInit = {}) =>
    target.dispatchEvent(
      new MouseEvent(type, { bubbles: true, cancelable: true, clientX: left + x, clientY: top + y, ...keys }),
    );
  return {
    selected: () => selected,
    item: (id: string) => page.getByRole('option', { name: id }),
    press: (x: number, y: number, keys?: MouseEventInit) => mouse('mousedown', x, y, list, keys),
    // Dispatched on `window`, not on the list, with `buttons: 1` to say that the primary button is
    // still held.
    move: (x: number, y: number) => mouse('mousemove', x, y, window, { buttons: 1 }),
    release: (x: number, y: number) => {
      // Synthetic events do not produce a click by themselves, so the one a browser sends after
      // mouseup is dispatched by hand.
      mouse('mouseup', x, y);
      mouse('click', x, y);
    },
  };
}

test('a rubber band follows the pointer; the click that ends it keeps what it selected', async () => {
  const { press, move, release, selected } = showList();
  press(200, 10);
  // The band is still right of the items, which end at x 100, so it touches none.
  move(203, 12);
  expect(selected()).toEqual([]);
  // The band now covers y 10 to 120: it touches a (0–50), b (50–100) and c (100–150), but not d,
  // which starts at 150.
  move(50, 120);
  await waitFor(() => expect(selected()).toEqual(['a', 'b', 'c']));
  move(50, 70);
  release(50, 70);
  await waitFor(() => expect(selected()).toEqual(['a', 'b']));

  await new Promise(requestAnimationFrame);
  // With Ctrl the band adds: y 170 to 180 lies in d alone, which joins a and b.
  press(200, 180, { ctrlKey: true });
  move(50, 170);
  release(50, 170);
  await waitFor(() => expect(selected()).toEqual(['a', 'b', 'd']));

  await new Promise(requestAnimationFrame);
  press(200, 10);
  release(200, 10);
  await waitFor(() => expect(selected()).toEqual([]));
});

test('Escape during a band gives back the selection it began with', async () => {
  const { press, move, item, selected } = showList();
  await item('d').click();
  press(200, 10);
  move(50, 70);
  await waitFor(() => expect(selected()).toEqual(['a', 'b']));
  expect(cancelInteraction()).toBe(true);
  await waitFor(() => expect(selected()).toEqual(['d']));
  // The button is still down here, but a cancelled band must not come back to life on the next
  // move.
  move(50, 120);
  expect(selected()).toEqual(['d']);
});

test('a right click keeps a selection that holds its item, and replaces any other', async () => {
  const { item, selected } = showList();
  await item('a').click();
  await userEvent.click(item('b'), { modifiers: ['Control'] });
  await item('b').click({ button: 'right' });
  expect(selected()).toEqual(['a', 'b']);
  await item('c').click({ button: 'right' });
  expect(selected()).toEqual(['c']);
});

test('the page has one selection: taking it clears the one before', async () => {
  const clearClips = vi.fn();
  activateScope({ entry: { hasSelection: () => true, clear: clearClips } });
  const { item, selected } = showList();
  // Mounting an empty list must not take the scope; that happens only once something is selected.
  expect(clearClips).not.toHaveBeenCalled();
  (item('a').element() as HTMLElement).focus();
  await userEvent.keyboard('{Enter}');
  expect(clearClips).toHaveBeenCalledOnce();
  expect(clearActiveScope()).toBe(true);
  await waitFor(() => expect(selected()).toEqual([]));
  expect(clearActiveScope()).toBe(false);
});

test('a reveal ends by itself, also that of an item which is not there', async () => {
  const ended = vi.fn();
  showList({ revealId: 'gone', onRevealComplete: ended });
  await waitFor(() => expect(ended).toHaveBeenCalledOnce());
});
