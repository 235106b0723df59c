import { beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { askDialog, confirmDialog, sayDialog } from './dialogs.ts';

const open = () => document.querySelectorAll('.modal').length;

beforeEach(() => {
  document.body.innerHTML = '<button id="before">앞</button>';
  document.getElementById('before')?.focus();
});

test('each way to answer gives its own result, and the focus returns', async () => {
  const answers: [Promise<unknown>, string, unknown][] = [
    [confirmDialog('지울까요?'), '{Enter}', true],
    [confirmDialog('지울까요?'), '{Escape}', false],
    [confirmDialog('지울까요?'), '{Shift>}{Tab}{/Shift}{Enter}', false],
    [askDialog('이름', '옛 이름'), '{Backspace}{Enter}', ''],
    [askDialog('이름', '옛 이름'), '새 이름{Enter}', '새 이름'],
    [askDialog('이름'), '{Escape}', null],
    [sayDialog('끝났어요'), '{Escape}', true],
    [sayDialog('끝났어요'), '{Enter}', true],
  ];
  // Opened one over another: each key press answers the topmost alone.
  for (const [answer, keys, expected] of answers.toReversed()) {
    const before = open();
    await userEvent.keyboard(keys);
    expect(await answer).toBe(expected);
    expect(open()).toBe(before - 1);
  }
  expect(document.activeElement?.id).toBe('before');
});

test('a message is text, never markup, and Tab stays inside', async () => {
  const answer = confirmDialog('<b>굵게</b>');
  expect(document.querySelector('.dlg-msg')?.textContent).toBe('<b>굵게</b>');
  const inBox = () => document.querySelector('.modal')?.contains(document.activeElement);
  for (let press = 0; press < 5; press++) {
    await userEvent.keyboard('{Tab}');
    expect(inBox()).toBe(true);
  }
  await userEvent.keyboard('{Escape}');
  expect(await answer).toBe(false);
});

test.each([
  ['held', '{Enter>20/}', 1, 0],
  ['held on after an answer', '7{Enter>20/}', 0, 1],
  ['hurried', '7{Enter}{Enter}{Enter}', 0, 1],
  ['pressed for each', '7{Enter}|{Enter}|8{Enter}', 0, 2],
])('Enter that is %s opens and answers one dialog a press', async (_, keys, isOpen, answers) => {
  const given: unknown[] = [];
  const grant = async () => given.push(await askDialog('얼마나 줄까요?', '100'));
  const button = document.getElementById('before');
  button?.addEventListener('click', grant);
  if (keys.startsWith('7')) await userEvent.click(button as HTMLElement);
  for (const press of keys.split('|')) {
    // On a busy machine, the next key would else be no hurried one.
    const clock = vi.spyOn(performance, 'now').mockReturnValue(performance.now());
    await userEvent.keyboard(press);
    clock.mockRestore();
    await new Promise((resolve) => setTimeout(resolve, 500));
  }
  expect([open(), given]).toEqual([isOpen, ['7', '8'].slice(0, answers)]);
  await userEvent.keyboard('{Escape}');
});

test('Enter that is held in a text makes line after line', async () => {
  document.body.innerHTML = '<textarea></textarea>';
  const field = document.querySelector('textarea') as HTMLTextAreaElement;
  field.focus();
  await userEvent.keyboard('a{Enter>5/}b');
  expect(field.value).toBe('a\n\n\n\n\nb');
});

test('a double click opens or closes a dialog, and presses nothing in or behind it', async () => {
  const button = document.getElementById('before') as HTMLElement;
  button.addEventListener('click', () => confirmDialog('지울까요?'));
  await userEvent.dblClick(button);
  expect(open()).toBe(1);
  await userEvent.dblClick(document.querySelector('.dlg-btn') as HTMLElement);
  expect(open()).toBe(0);
});
