import { cancelInteraction, runEscapeFallbacks } from '../lib/cancel-registry.ts';
import { isComposing, isTyping } from '../lib/dom.ts';
import type { ActionId } from './actions.ts';
import { invokeAction } from './bus.ts';
import { useKeybindingsStore } from './keybindings-store.ts';

/** On a control that always keeps Space and Enter, also after a mouse click. */
export const KEEPS_KEYS_ATTRIBUTE = 'data-keeps-keys';

const PRESSABLE = 'button, a[href], summary, [role="button"]';

/** How far the keys for seeking go. */
const SECONDS = { 'seek-forward': 1, 'seek-backward': 1, 'jump-forward': 5, 'jump-backward': 5 } as const;

const isPaused = () => {
  const { overlayDepth, isLoadingProject, isRecording } = useKeybindingsStore.getState();
  return overlayDepth > 0 || isLoadingProject || isRecording;
};

/**
 * Turns key presses into actions until the returned function is called.
 *
 * A control reached with Tab hears its keys first, so that arrows move a slider and Space presses a button. After
 * a mouse click the same control has the focus too, but the keys stay shortcuts.
 */
export function listenForShortcuts({ canPaste }: { canPaste: () => boolean }): () => void {
  const controller = new AbortController();
  const { signal } = controller;
  let isFocusFromKeyboard = false;
  /** The key went to a field, which may have given the focus away since. */
  let isTypedKey = false;

  const act = (event: KeyboardEvent) => {
    const { keybindings, getKeybindingString } = useKeybindingsStore.getState();
    const key = getKeybindingString(event);
    if (isTyping()) return;
    // The key itself, whatever it is bound to, and not its repeats: a fallback may remove something.
    if (key === 'escape' && !event.repeat && runEscapeFallbacks()) return event.preventDefault();
    // Shift is held to drag past the snap points.
    if (key === 'shift+escape' && cancelInteraction()) return event.preventDefault();
    const action = key && keybindings.get(key);
    if (!action) return;
    // Without clips to paste the browser goes on to its own paste, which can bring files.
    if (action === 'paste-copied' && !canPaste()) return;
    event.preventDefault();
    run(action);
  };

  const first = (event: KeyboardEvent) => {
    isTypedKey = isTyping();
    if (event.key === 'Tab') isFocusFromKeyboard = true;
    if (isTypedKey || isFocusFromKeyboard || isPaused() || isKeptByControl(event, false)) return;
    act(event);
  };

  const last = (event: KeyboardEvent) => {
    if (event.defaultPrevented || isPaused()) return;
    // After the field's own handling, which may put an old text back before it loses the focus.
    if (isTypedKey) {
      const isLeaving = event.key === 'Escape' && !isComposing(event) && isTyping();
      if (isLeaving) (document.activeElement as HTMLElement).blur();
    } else if (isFocusFromKeyboard && !isKeptByControl(event, true)) act(event);
  };

  const press = () => {
    isFocusFromKeyboard = false;
    // Surfaces such as the ruler leave the focus where it is, which may be the page around this frame.
    if (!document.hasFocus()) window.focus();
  };
  window.addEventListener('pointerdown', press, { capture: true, signal });
  window.addEventListener('keydown', first, { capture: true, signal });
  window.addEventListener('keydown', last, { signal });
  return () => controller.abort();
}

function isKeptByControl(event: KeyboardEvent, isFocusFromKeyboard: boolean): boolean {
  const focused = document.activeElement;
  if (!focused) return false;
  const { key, ctrlKey, metaKey, altKey } = event;
  if (key === ' ' || key === 'Enter') {
    if (focused.closest(`[${KEEPS_KEYS_ATTRIBUTE}]`)) return true;
    return isFocusFromKeyboard && focused.matches(PRESSABLE);
  }
  // A letter chooses the option that begins with it.
  const isLetter = key.length === 1 && !ctrlKey && !metaKey && !altKey;
  return isFocusFromKeyboard && isLetter && focused.matches('[role="combobox"]');
}

function run(action: ActionId): void {
  if (action in SECONDS) {
    const seeking = action as keyof typeof SECONDS;
    invokeAction(seeking, { seconds: SECONDS[seeking] }, 'keypress');
  } else invokeAction(action, undefined, 'keypress');
}
