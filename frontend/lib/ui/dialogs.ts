/** The Studio's own boxes in place of the browser's confirm, prompt and alert. */
import { tellUnseen } from '../host/sending.ts';
import { keepTabInside } from './focus-trap.ts';
import { spendPress } from './spent-press.ts';

interface DialogOptions {
  title?: string;
  placeholder?: string;
  okLabel?: string;
  cancelLabel?: string;
  danger?: boolean;
}

interface DialogRequest extends DialogOptions {
  kind: 'confirm' | 'ask' | 'say';
  message?: string;
  value?: unknown;
}

const TITLES = { confirm: '확인', ask: '입력', say: '알림' };

/** Open dialogs in the order they came; only the last one answers keys. */
const stack: HTMLElement[] = [];

function element<Tag extends keyof HTMLElementTagNameMap>(tag: Tag, className: string, text = '') {
  const made = document.createElement(tag);
  made.className = className;
  made.textContent = text;
  return made;
}

function openDialog(request: DialogRequest): Promise<string | boolean | null> {
  const { kind, message = '', title = TITLES[kind], danger = false } = request;
  tellUnseen(kind === 'say' ? message : '답해야 할 질문이 있어 멈췄어요.');
  const back = element('div', 'modal-back dlg-back');
  const box = element('div', 'modal dlg');
  box.setAttribute('role', kind === 'say' ? 'alertdialog' : 'dialog');
  box.setAttribute('aria-modal', 'true');
  box.setAttribute('aria-label', title);
  box.tabIndex = -1;

  const head = element('div', 'modal-head');
  head.append(element('h3', '', title));
  box.append(head, element('p', 'dlg-msg', message));
  const field = kind === 'ask' ? element('input', 'dlg-input') : undefined;
  if (field) {
    field.type = 'text';
    field.value = String(request.value ?? '');
    field.placeholder = request.placeholder ?? '';
    field.setAttribute('aria-label', message || title);
    box.append(field);
  }
  const cancel = element('button', 'dlg-btn', request.cancelLabel ?? '취소');
  const ok = element('button', `dlg-btn primary${danger ? ' danger' : ''}`, request.okLabel ?? '확인');
  const row = element('div', 'dlg-row');
  row.append(...(kind === 'say' ? [ok] : [cancel, ok]));
  box.append(row);
  back.append(box);

  const before = document.activeElement;
  return new Promise((resolve) => {
    const close = (answer: string | boolean | null) => {
      const place = stack.indexOf(back);
      if (place < 0) return;
      stack.splice(place, 1);
      spendPress();
      document.removeEventListener('keydown', onKey, true);
      back.remove();
      if (before instanceof HTMLElement) before.focus();
      resolve(answer);
    };
    const accept = () => close(field ? field.value : true);
    const refuse = () => close(kind === 'say' ? true : kind === 'ask' ? null : false);

    function onKey(event: KeyboardEvent) {
      if (stack.at(-1) !== back || event.isComposing) return;
      const take = () => {
        event.preventDefault();
        event.stopPropagation();
      };
      if (event.key === 'Escape') {
        take();
        refuse();
      } else if (event.key === 'Enter' && kind !== 'say' && document.activeElement !== cancel) {
        take();
        accept();
      } else if (event.key === 'Tab') keepTabInside(event, box);
    }

    ok.addEventListener('click', accept);
    cancel.addEventListener('click', refuse);
    back.addEventListener('mousedown', (event) => {
      if (event.target === back) refuse();
    });
    document.addEventListener('keydown', onKey, true);
    document.body.append(back);
    stack.push(back);
    spendPress();
    (field ?? ok).focus();
    field?.select();
  });
}

/** True when accepted. */
export const confirmDialog = (message: string, options?: Omit<DialogOptions, 'placeholder'>) =>
  openDialog({ kind: 'confirm', message, ...options }) as Promise<boolean>;

/** The text typed, or null when cancelled. */
export const askDialog = (message: string, value: unknown = '', options?: DialogOptions) =>
  openDialog({ kind: 'ask', message, value, ...options }) as Promise<string | null>;

/** Resolves true however it is closed. */
export const sayDialog = (message: string, options?: Pick<DialogOptions, 'title' | 'okLabel'>) =>
  openDialog({ kind: 'say', message, ...options }) as Promise<true>;
