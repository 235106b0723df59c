/*
 * Mounts controls in a real browser, presses keys on them and checks whether each press became an
 * action or stayed with the control. The tests share `called`, filled by handlers bound to the
 * bus, and `canPaste`, which the listener asks about through a callback. Setup starts the listener
 * and returns the teardown, so that neither listener nor handlers live on into the next test. Many
 * expectations compare the control's own effect and `called` together, so a key that is handled
 * twice fails them.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { show } from '../../testing/view.tsx';
import { registerCanceller } from '../lib/cancel-registry.ts';
import { Select, SelectContent, SelectItem, SelectTrigger, SelectValue } from '../ui/select.tsx';
import { Slider } from '../ui/slider.tsx';
import type { ActionId } from './actions.ts';
import { bindAction, unbindAction } from './bus.ts';
import { KEEPS_KEYS_ATTRIBUTE, listenForShortcuts } from './key-listener.ts';
import { useKeybindingsStore } from './keybindings-store.ts';

/**
 * An action missing from this list leaves no trace in `called`, so a test that expects another one
 * has to add it here.
 */
const ACTIONS: ActionId[] = [
  'toggle-play',
  'goto-start',
  'frame-step-forward',
  'jump-forward',
  'paste-copied',
  'split',
];
let called: string[];
let canPaste: boolean;

beforeEach(() => {
  called = [];
  canPaste = false;
  const handlers = ACTIONS.map((action) => {
    // Arguments become part of the entry, so a jump reads `jump-forward {"seconds":5}` while an
    // action without any is just its name.
    const handler = (args?: object) => called.push(args ? `${action} ${JSON.stringify(args)}` : action);
    bindAction(action, handler);
    // Unbinding compares functions by identity, so the very handler that was bound has to be kept.
    return () => unbindAction(action, handler);
  });
  // Read at each press, which lets a test change `canPaste` while the listener runs.
  const stop = listenForShortcuts({ canPaste: () => canPaste });
  return () => {
    stop();
    for (const remove of handlers) remove();
  };
});

const find = (name: string) => document.querySelector(`[aria-label="${name}"]`) as HTMLElement;

test('keys are shortcuts, with how far to seek; paste waits for something to paste', async () => {
  show(<p>편집기</p>);
  // The first Control+V leaves no entry because `canPaste` is still false; only the second one,
  // below, is logged.
  await userEvent.keyboard(' {Shift>}{ArrowRight}{/Shift}{Control>}v{/Control}');
  canPaste = true;
  await userEvent.keyboard('{Control>}v{/Control}');
  expect(called).toEqual(['toggle-play', 'jump-forward {"seconds":5}', 'paste-copied']);
});

test('Space presses a button reached with Tab; after a mouse click it is a shortcut again', async () => {
  const pressed = vi.fn();
  show(
    <button type="button" aria-label="음소거" onClick={pressed}>
      음소거
    </button>,
  );
  // Tab marks the focus as coming from the keyboard, so Space is left to the button: one press, no
  // action.
  await userEvent.keyboard('{Tab} ');
  expect([pressed.mock.calls.length, called]).toEqual([1, []]);
  // The click is itself the second press. It also clears the keyboard mark, so the next two keys
  // become actions and the count stays at 2.
  await userEvent.click(find('음소거'));
  await userEvent.keyboard(' {Enter}');
  expect([pressed.mock.calls.length, called]).toEqual([2, ['toggle-play', 'goto-start']]);
});

test('a button can keep its keys after a mouse click too', async () => {
  const pressed = vi.fn();
  show(
    <button type="button" aria-label="내보내기" onClick={pressed} {...{ [KEEPS_KEYS_ATTRIBUTE]: '' }}>
      내보내기
    </button>,
  );
  // The click is the first press and Enter the second, because the attribute counts whichever way
  // the focus came.
  await userEvent.click(find('내보내기'));
  await userEvent.keyboard('{Enter}');
  expect([pressed.mock.calls.length, called]).toEqual([2, []]);
});

test('arrows move a slider reached with Tab, and the playhead after a mouse click on it', async () => {
  const moved = vi.fn();
  show(<Slider aria-label="음량" value={50} onValueChange={moved} />);
  // The slider goes from 50 to 51 and cancels the event, which is why the listener's bubbling half
  // does not act on it as well.
  await userEvent.keyboard('{Tab}{ArrowRight}');
  expect([moved.mock.calls, called]).toEqual([[[51]], []]);
  await userEvent.click(find('음량'));
  // The click may have moved the slider; only what the arrow does is to be counted.
  moved.mockClear();
  await userEvent.keyboard('{ArrowRight}');
  expect([moved.mock.calls, called]).toEqual([[], ['frame-step-forward']]);
});

test('letters choose an option of a list reached with Tab, and are shortcuts everywhere else', async () => {
  show(
    <Select defaultValue="a">
      <SelectTrigger aria-label="글꼴">
        <SelectValue />
      </SelectTrigger>
      <SelectContent>
        <SelectItem value="a">Arial</SelectItem>
        <SelectItem value="s">Serif</SelectItem>
      </SelectContent>
    </Select>,
  );
  // The event must bubble to reach the listener's second half on the window, and be cancelable for
  // `preventDefault` to count.
  const press = (key: KeyboardEventInit) =>
    (document.activeElement ?? window).dispatchEvent(
      new KeyboardEvent('keydown', { code: 'KeyS', bubbles: true, cancelable: true, ...key }),
    );
  press({ key: 'Process', keyCode: 229 }); // as some input methods send it, whatever has the focus
  expect(called).toEqual(['split']);
  // Now the list has keyboard focus and a plain letter belongs to it: Serif is chosen, and
  // `called` still holds just the earlier `split`.
  await userEvent.keyboard('{Tab}s');
  expect([find('글꼴').textContent, called]).toEqual(['Serif', ['split']]);
});

test('typing is no shortcut; Escape lets the field finish first, then leaves it', async () => {
  const kept: string[] = [];
  show(
    <input
      aria-label="이름"
      defaultValue="옛 이름"
      onKeyDown={(event) => {
        // This runs before the window's bubbling listener takes the focus away, so the blur
        // handler already sees the old text.
        if (event.key === 'Escape') event.currentTarget.value = '옛 이름';
      }}
      onBlur={(event) => kept.push(event.currentTarget.value)}
    />,
  );
  find('이름').focus();
  await userEvent.keyboard('새 k{Escape}');
  expect([kept, called]).toEqual([['옛 이름'], []]);
  expect(document.activeElement).toBe(document.body);
});

test('a key that makes its field give the focus away goes no further', async () => {
  show(
    <input
      aria-label="너비"
      onKeyDown={({ key, currentTarget }) => key === 'Enter' && currentTarget.blur()}
    />,
  );
  // Enter is otherwise `goto-start`. By the time the event bubbles to the window no field has the
  // focus, so only the note made in the capture phase stops it.
  await userEvent.keyboard('{Tab}12{Enter}');
  expect([document.activeElement, called]).toEqual([document.body, []]);
});

test('Escape gives a drag up while Shift is held', async () => {
  const cancel = vi.fn();
  onTestFinished(registerCanceller({ fn: cancel }));
  // Two presses but one call: the first uses the canceller up.
  await userEvent.keyboard('{Shift>}{Escape}{Escape}{/Shift}');
  expect(cancel).toHaveBeenCalledOnce();
});

test('nothing happens while a dialog is open', async () => {
  const { openOverlay, closeOverlay } = useKeybindingsStore.getState();
  openOverlay('dialog');
  // The store is shared by the tests of this file, so an overlay left open would pause the
  // shortcuts in later ones.
  onTestFinished(() => closeOverlay('dialog'));
  await userEvent.keyboard('k');
  expect(called).toEqual([]);
});
