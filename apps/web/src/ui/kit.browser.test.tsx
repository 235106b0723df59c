import { useState } from 'react';
import { toast } from 'sonner';
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { waitFor } from '../../../../tests/patience.ts';
import { pressOnToast } from '../../testing/toasts.ts';
import { show } from '../../testing/view.tsx';
import { useKeybindingsStore } from '../actions/keybindings-store.ts';
import { ColorPicker, type ColorPickerProps } from './color-picker.tsx';
import { Dialog, DialogContent, DialogTitle } from './dialog.tsx';
import {
  DropdownMenu,
  DropdownMenuCheckboxItem,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuTrigger,
} from './dropdown-menu.tsx';
import { Input } from './input.tsx';
import { NumberField } from './number-field.tsx';
import { Popover, PopoverContent, PopoverTrigger } from './popover.tsx';
import { Section, SectionContent, SectionField, SectionHeader, SectionTitle } from './section.tsx';
import { Toaster } from './toaster.tsx';

const button = (name: string) => page.getByRole('button', { name, exact: true });
const openOverlays = () => useKeybindingsStore.getState().overlayDepth;

function Search() {
  const [text, setText] = useState('산');
  return (
    <Input
      aria-label="검색"
      value={text}
      showClearIcon
      onClear={() => setText('')}
      onChange={(event) => setText(event.target.value)}
    />
  );
}

/** A colour field whose owner keeps every value. */
function Picker({
  start,
  onChange,
  onChangeEnd,
}: { start: string } & Pick<ColorPickerProps, 'onChange' | 'onChangeEnd'>) {
  const [color, setColor] = useState(start);
  const change = (next: string) => {
    onChange?.(next);
    setColor(next);
  };
  return <ColorPicker value={color} onChange={change} onChangeEnd={onChangeEnd} />;
}

/** Moves a pressed pointer over the given points (client coordinates) and lets go. */
function drag(target: Element, ...points: [x: number, y: number][]) {
  const fire = (type: string, at: EventTarget, [clientX, clientY]: [number, number], buttons: number) =>
    at.dispatchEvent(
      new PointerEvent(type, { bubbles: true, cancelable: true, button: 0, buttons, clientX, clientY }),
    );
  const first = points[0] ?? [0, 0];
  fire('pointerdown', target, first, 1);
  for (const point of points.slice(1)) fire('pointermove', document, point, 1);
  fire('pointerup', document, points.at(-1) ?? first, 0);
}

test('a panel opened inside a dialog lies above it; both pause the shortcuts, also when they vanish', async () => {
  const remove = show(
    <Dialog defaultOpen>
      <DialogContent>
        <DialogTitle>내보내기</DialogTitle>
        <Popover>
          <PopoverTrigger>설정</PopoverTrigger>
          <PopoverContent>화질</PopoverContent>
        </Popover>
      </DialogContent>
    </Dialog>,
  );
  await button('설정').click();
  const panel = page.getByText('화질').element();
  const { left, top } = panel.getBoundingClientRect();
  expect(document.elementFromPoint(left + 5, top + 5)).toBe(panel);
  expect(openOverlays()).toBe(1);
  remove();
  expect(openOverlays()).toBe(0);
});

test('pressing a toast leaves an open dialog open; pressing beside the dialog closes it', async () => {
  const retry = vi.fn();
  const closed = vi.fn();
  show(
    <>
      <Toaster />
      <Dialog open onOpenChange={closed}>
        <DialogContent>
          <DialogTitle>내보내는 중</DialogTitle>
        </DialogContent>
      </Dialog>
    </>,
  );
  toast.error('저장하지 못했어요', { action: { label: '다시', onClick: retry }, duration: 60_000 });
  await pressOnToast('다시');
  await waitFor(() => expect(retry).toHaveBeenCalledOnce());
  expect(closed).not.toHaveBeenCalled();
  await userEvent.click(document.documentElement, { position: { x: 5, y: 5 } });
  await waitFor(() => expect(closed).toHaveBeenCalledWith(false));
});

test('menu labels line up as soon as one item has an icon, and ticking leaves the menu open', async () => {
  const ticked = vi.fn();
  show(
    <DropdownMenu>
      <DropdownMenuTrigger>정렬</DropdownMenuTrigger>
      <DropdownMenuContent>
        <DropdownMenuItem icon={<svg aria-hidden="true" />}>복제</DropdownMenuItem>
        <DropdownMenuItem asChild>
          <a href="#info">정보</a>
        </DropdownMenuItem>
        <DropdownMenuCheckboxItem checked={false} onCheckedChange={ticked}>
          이름
        </DropdownMenuCheckboxItem>
      </DropdownMenuContent>
    </DropdownMenu>,
  );
  await button('정렬').click();
  const textLeft = (label: string) => {
    const range = document.createRange();
    const text = [...page.getByRole('menuitem', { name: label }).element().childNodes].at(-1);
    if (text) range.selectNode(text);
    return range.getBoundingClientRect().left;
  };
  expect(textLeft('정보')).toBe(textLeft('복제'));
  await page.getByRole('menuitemcheckbox', { name: '이름' }).click();
  expect(ticked).toHaveBeenCalledWith(true);
  expect(openOverlays()).toBe(1);
});

test('after a menu, nothing has the focus, and Tab goes on from where it was opened', async () => {
  show(
    <>
      <button type="button">처음</button>
      <DropdownMenu>
        <DropdownMenuTrigger>정렬</DropdownMenuTrigger>
        <DropdownMenuContent>
          <DropdownMenuItem>이름</DropdownMenuItem>
        </DropdownMenuContent>
      </DropdownMenu>
      <button type="button">다음</button>
    </>,
  );
  await userEvent.keyboard('{Tab}{Tab}{Enter}');
  await expect.element(page.getByRole('menuitem')).toBeVisible();
  await userEvent.keyboard('{Escape}');
  await waitFor(() => expect(openOverlays()).toBe(0));
  await waitFor(() => expect(document.activeElement).toBe(document.body));
  await userEvent.keyboard('{Tab}');
  expect(document.activeElement).toBe(button('다음').element());
});

test('a section is found as it was left, and its fields name their controls', async () => {
  const section = (
    <Section collapsible sectionKey="clip-1:speed">
      <SectionHeader>
        <SectionTitle>속도</SectionTitle>
      </SectionHeader>
      <SectionContent>
        <SectionField label="배속">
          <Input />
        </SectionField>
      </SectionContent>
    </Section>
  );
  const remove = show(section);
  expect(page.getByRole('textbox', { name: '배속' }).elements()).toHaveLength(1);
  await button('Collapse section').click();
  remove();
  show(section);
  expect(button('Expand section').elements()).toHaveLength(1);
  expect(page.getByRole('textbox').element().closest('[inert]')).not.toBeNull();
});

test('the clear button is there only with focus and text, and keeps the focus', async () => {
  show(<Search />);
  const field = page.getByRole('textbox', { name: '검색' });
  expect(button('Clear input').elements()).toHaveLength(0);
  await field.click();
  await button('Clear input').click();
  await expect.element(field).toHaveValue('');
  expect(document.activeElement).toBe(field.element());
  expect(button('Clear input').elements()).toHaveLength(0);
});

test('while a number is edited, the first press elsewhere only ends the edit', async () => {
  const pressed = vi.fn();
  show(
    <>
      <NumberField aria-label="회전" value="45" onChange={() => {}} />
      <button type="button" onMouseDown={pressed} onClick={pressed}>
        클립
      </button>
    </>,
  );
  const field = page.getByRole('textbox', { name: '회전' });
  await field.click();
  const { selectionStart, selectionEnd } = field.element() as HTMLInputElement;
  expect([selectionStart, selectionEnd]).toEqual([0, 2]);
  await button('클립').click({ force: true });
  expect(document.activeElement).toBe(document.body);
  expect(pressed).not.toHaveBeenCalled();
  await button('클립').click();
  expect(pressed).toHaveBeenCalledTimes(2);
});

test('Escape ends the edit of a number, but not while a syllable is being composed', async () => {
  const ended = vi.fn();
  show(<NumberField aria-label="회전" value="45" onChange={() => {}} onBlur={ended} />);
  const field = page.getByRole('textbox', { name: '회전' });
  await field.click();
  field
    .element()
    .dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape', isComposing: true, bubbles: true }));
  expect(ended).not.toHaveBeenCalled();
  await userEvent.keyboard('{Escape}');
  expect(ended).toHaveBeenCalledOnce();
});

test('dragging a number ignores the first movement and counts anew from the start each time', async () => {
  const values: number[] = [];
  const ended = vi.fn();
  show(
    <NumberField
      aria-label="회전"
      value="10"
      onChange={() => {}}
      icon="↻"
      dragSensitivity="slow"
      onScrub={(value) => values.push(value)}
      onScrubEnd={ended}
    />,
  );
  const handle = button('Drag to adjust value').element();
  handle.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true, button: 0, buttons: 1 }));
  for (const movementX of [500, 4, 6, -10]) {
    document.dispatchEvent(new PointerEvent('pointermove', { movementX, buttons: 1 }));
  }
  document.dispatchEvent(new PointerEvent('pointerup'));
  expect(values).toEqual([12, 15, 10]);
  expect(ended).toHaveBeenCalledOnce();
});

test('a colour dragged to black and back keeps its hue, and ends as one change', async () => {
  const ended = vi.fn();
  show(<Picker start="00FF0080" onChangeEnd={ended} />);
  await button('색상 선택').click();
  const field = page.getByRole('slider', { name: '채도와 밝기' }).element();
  const { right, top, bottom } = field.getBoundingClientRect();
  drag(field, [right, top], [right, bottom + 50], [right, top]);
  expect(ended.mock.calls).toEqual([['00ff0080']]);
  drag(field, [right, bottom]);
  drag(field, [right, top]);
  expect(ended.mock.calls.at(-1)).toEqual(['00ff0080']);
});

test('the hue of a grey is only remembered, and used by the next press on the square', async () => {
  const changed = vi.fn();
  show(<Picker start="808080" onChange={changed} />);
  await button('색상 선택').click();
  const hue = page.getByRole('slider', { name: '색조' }).element();
  const bar = hue.getBoundingClientRect();
  drag(hue, [bar.left + (bar.width * 2) / 3, bar.top]);
  expect(changed).not.toHaveBeenCalled();
  await waitFor(() => expect(hue.getAttribute('aria-valuenow')).toBe('240'));
  const field = page.getByRole('slider', { name: '채도와 밝기' }).element();
  const square = field.getBoundingClientRect();
  drag(field, [square.right, square.top]);
  expect(changed).toHaveBeenCalledWith('0000ff');
});

test('a colour is typed once with Enter and moved with the arrow keys', async () => {
  const changed = vi.fn();
  const ended = vi.fn();
  show(<Picker start="FF000080" onChange={changed} onChangeEnd={ended} />);
  const entry = page.getByRole('textbox', { name: '색상 값' });
  await entry.click();
  await userEvent.keyboard('{Enter}');
  expect(changed).not.toHaveBeenCalled();
  await entry.fill('#0f0');
  await userEvent.keyboard('{Enter}');
  expect([changed.mock.calls, ended.mock.calls]).toEqual([[['00ff0080']], [['00ff0080']]]);

  await button('색상 선택').click();
  (page.getByRole('slider', { name: '불투명도' }).element() as HTMLElement).focus();
  await userEvent.keyboard('{Shift>}{ArrowRight}{/Shift}');
  expect(ended.mock.calls.at(-1)).toEqual(['00ff009a']);
});
