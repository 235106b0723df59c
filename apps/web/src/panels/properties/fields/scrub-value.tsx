/*
 * Shows one number as a button that can be dragged, and swaps it for a text input when it is
 * clicked. Both ways work in shown units and go through the same `parse`, so a drag obeys the step
 * and range that typing does. Values on the way leave by `onPreview`, and one `onCommit` ends the
 * change. A drag keeps its number in `dragged`, while typing leaves that bookkeeping to
 * `useTypedEdit`.
 */
import { type KeyboardEvent, useContext, useId, useLayoutEffect, useRef, useState } from 'react';
import { flushSync } from 'react-dom';
import { useEditor } from '../../../editor/use-editor.ts';
import { cn } from '../../../lib/cn.ts';
import { isComposing } from '../../../lib/dom.ts';
import { useGestureController } from '../../../lib/gesture-controller.ts';
import { formatNumberForDisplay } from '../../../lib/numbers.ts';
import { FieldLabelId } from '../../../ui/field-name.ts';
import { ScrubController } from '../../../ui/scrub-controller.ts';
import { useTypedEdit } from './use-typed-edit.ts';

export const SCRUB_HINT = '끌어서 조절, 누르면 직접 입력';

export interface ScrubValueProps {
  /** In shown units. */
  value: number;
  format: (value: number) => string;
  suffix?: string;
  axis?: string;
  stepPerPixel: number;
  /** Null refuses a text. */
  parse: (text: string) => number | null;
  onPreview: (value: number) => void;
  onCommit: () => void;
  title?: string;
  className?: string;
}

const LOOK = 'flex h-7 min-w-0 flex-1 items-center gap-px rounded-md border px-1 text-xs tabular-nums';

const Unit = ({ suffix, axis }: Pick<ScrubValueProps, 'suffix' | 'axis'>) => (
  <>
    {suffix && <span className="shrink-0 text-muted-foreground">{suffix}</span>}
    {axis && <span className="ml-auto text-[10px] text-muted-foreground">{axis}</span>}
  </>
);

/** A number of the properties panel: dragged sideways, or clicked and typed. */
export function ScrubValue(props: ScrubValueProps) {
  const { value, format, suffix, axis, stepPerPixel, parse, onPreview, onCommit, className } = props;
  const { title = SCRUB_HINT } = props;
  const { timeline } = useEditor();
  // The last number that the drag previewed, shown in place of `value`. Null when no drag has
  // changed anything.
  const [dragged, setDragged] = useState<number | null>(null);
  const [isTyping, setIsTyping] = useState(false);
  const button = useRef<HTMLButtonElement>(null);
  const id = useId();
  // The id of the label of the surrounding row, if there is one.
  const labelId = useContext(FieldLabelId);

  const scrub = useGestureController(ScrubController, {
    value,
    sensitivity: stepPerPixel,
    onScrub: (moved) => {
      const next = parse(formatNumberForDisplay({ value: moved })); // never "5e-17", which is no number to type
      // Movement within one step sends nothing: with a step of 1, going from 50 to 50.3 parses to
      // 50 again and is dropped.
      if (next === null || next === (dragged ?? value)) return;
      setDragged(next);
      onPreview(next);
    },
    // Clearing `dragged` hands the display back to `value`, which the commit has just settled.
    onScrubEnd: () => {
      onCommit();
      setDragged(null);
    },
    onClick: () => setIsTyping(true),
    // A cancelled drag must not commit. It discards the preview on the timeline, and the button
    // shows `value` again.
    onCancel: () => {
      timeline.discardPreview();
      setDragged(null);
    },
  });

  // The button is unmounted while the input is shown, so its ref is empty until typing ends. The
  // hooks above run in both modes.
  if (isTyping) {
    return (
      <TypedNumber
        {...{ suffix, axis, title, className, parse, onPreview, onCommit }}
        initialText={format(value)}
        onLeave={() => setIsTyping(false)}
        onLeaveByKey={() => button.current?.focus()}
      />
    );
  }
  return (
    <button
      ref={button}
      type="button"
      id={id}
      title={title}
      aria-labelledby={labelId && `${labelId} ${id}`}
      className={cn(
        LOOK,
        'cursor-ew-resize touch-none bg-accent outline-none hover:border-foreground/25 focus-visible:ring-2 focus-visible:ring-ring',
        className,
      )}
      // The press takes neither the focus nor a text selection.
      onMouseDown={(event) => event.preventDefault()}
      onPointerDown={(event) => {
        // Only the main button starts a gesture, which then tells a click from a drag.
        if (event.button === 0) scrub.press(event.currentTarget);
      }}
      onClick={(event) => {
        if (event.detail === 0) setIsTyping(true); // by keyboard; the mouse is the gesture's
      }}
    >
      <span className="truncate">{format(dragged ?? value)}</span>
      <Unit suffix={suffix} axis={axis} />
    </button>
  );
}

interface TypedNumberProps
  extends Pick<
    ScrubValueProps,
    'suffix' | 'axis' | 'title' | 'className' | 'parse' | 'onPreview' | 'onCommit'
  > {
  initialText: string;
  onLeave: () => void;
  /** Called once the number is shown at rest again. */
  onLeaveByKey: () => void;
}

function TypedNumber(props: TypedNumberProps) {
  const { initialText, suffix, axis, title, className, parse, onPreview, onCommit } = props;
  // The raw text is kept apart from the number, so that unfinished input can stay in the box. A
  // lone "-" is refused by `parse` and previews nothing, and "-5" then goes through.
  const [text, setText] = useState(initialText);
  const input = useRef<HTMLInputElement>(null);
  const edit = useTypedEdit({ field: input, onPreview, onCommit });

  // Runs before the browser paints. With the whole number selected, the first key replaces it.
  useLayoutEffect(() => {
    input.current?.focus();
    input.current?.select();
  }, []);

  const onKeyDown = (event: KeyboardEvent) => {
    // Enter and Escape both leave the field and keep what was typed. While an input method is
    // composing, the keys belong to it and are left alone.
    if ((event.key !== 'Enter' && event.key !== 'Escape') || isComposing(event)) return;
    event.preventDefault();
    // The blur finishes the edit and switches back to the button. `flushSync` renders that at
    // once; otherwise the button would not exist yet when the next line asks for the focus.
    flushSync(() => input.current?.blur());
    props.onLeaveByKey();
  };

  return (
    <span className={cn(LOOK, 'cursor-text border-primary bg-accent', className)}>
      <input
        ref={input}
        value={text}
        inputMode="decimal"
        autoComplete="off"
        aria-label={title}
        className="w-full min-w-0 bg-transparent outline-none"
        onChange={(event) => {
          setText(event.target.value);
          const value = parse(event.target.value);
          // A refused text leaves the last accepted number in the preview, and that number is what
          // gets committed.
          if (value !== null) edit.type(value);
        }}
        onKeyDown={onKeyDown}
        onBlur={() => {
          // Finishing first clears the typed value, so the cleanup that runs when the input
          // unmounts does not commit a second time.
          edit.finish();
          props.onLeave();
        }}
      />
      <Unit suffix={suffix} axis={axis} />
    </span>
  );
}
