/*
 * Shows a time as a button and swaps it for a text field while it is edited. The field hands its
 * text to apply, which parses it, snaps it when a duration is given, and reports it through
 * onTimeChange. The boolean that comes back decides whether the field closes or stays open marked
 * as invalid. Enter and losing the focus both apply; Escape closes without applying.
 */
import { type KeyboardEvent, useRef, useState } from 'react';
import { cn } from '../../../lib/cn.ts';
import { isComposing } from '../../../lib/dom.ts';
import {
  formatTimecode,
  parseMediaTimecode,
  snapSeekMediaTime,
  type TimecodeFormat,
} from '../../../model/time/media-time.ts';
import type { FrameRate, MediaTime } from '../../../model/time/types.ts';
import { useLeaveAtPressOutside } from '../../../ui/focus-lock.ts';

interface EditableTimecodeProps {
  time: MediaTime;
  /** Typed times end here. */
  duration?: MediaTime;
  format?: TimecodeFormat;
  fps: FrameRate;
  onTimeChange: (change: { time: MediaTime }) => void;
  disabled?: boolean;
}

/** A time that turns into a text field when it is pressed. */
export function EditableTimecode(props: EditableTimecodeProps) {
  const { time, duration, format = 'HH:MM:SS:FF', fps, onTimeChange, disabled = false } = props;
  const [isEditing, setIsEditing] = useState(false);
  const text = formatTimecode({ time, format, rate: fps }) ?? '';

  const apply = (timeCode: string): boolean => {
    const typed = parseMediaTimecode({ timeCode, format, fps });
    // False keeps the field open with the typed text in it, and onTimeChange isn't called.
    if (typed === null) return false;
    onTimeChange({ time: duration ? snapSeekMediaTime({ time: typed, duration, fps }) : typed });
    return true;
  };

  if (isEditing) return <TimecodeField shown={text} onApply={apply} onClose={() => setIsEditing(false)} />;
  return (
    <button
      type="button"
      title={disabled ? undefined : 'Click to edit time'}
      disabled={disabled}
      className="rounded-sm px-0.5 tabular-nums outline-none enabled:cursor-text enabled:hover:bg-accent focus-visible:ring-2 focus-visible:ring-ring"
      onClick={() => setIsEditing(true)}
    >
      {text}
    </button>
  );
}

interface TimecodeFieldProps {
  /** The time when editing began. */
  shown: string;
  /** Says whether the text was a time. */
  onApply: (text: string) => boolean;
  onClose: () => void;
}

function TimecodeField({ shown, onApply, onClose }: TimecodeFieldProps) {
  // Kept from the first render. The shown time can go on changing while the playhead moves, but
  // the placeholder, the width and the text to edit must stay as they were when editing began.
  const [start] = useState(shown);
  const [text, setText] = useState(start);
  const [isInvalid, setIsInvalid] = useState(false);
  // State and not a ref, because the hook below needs another render to receive the element once
  // it is on the page.
  const [field, setField] = useState<HTMLElement | null>(null);
  useLeaveAtPressOutside(field);
  /** A field that is taken from the page loses the focus too. */
  const isOpen = useRef(true);

  // The flag is lowered before onClose, since removing the input can blur it and call apply again.
  // Without this order Escape could still apply the text, and Enter could apply it twice. A ref is
  // needed because it changes at once, not at the next render.
  const close = () => {
    isOpen.current = false;
    onClose();
  };
  const apply = () => {
    if (!isOpen.current) return;
    if (onApply(text)) close();
    else setIsInvalid(true);
  };
  const press = (event: KeyboardEvent) => {
    // While an input method is composing, Enter and Escape belong to it, not to the field.
    if (isComposing(event) || (event.key !== 'Enter' && event.key !== 'Escape')) return;
    // The field may be gone when the page's shortcuts hear the key.
    event.preventDefault();
    if (event.key === 'Enter') apply();
    else close();
  };

  return (
    <input
      // biome-ignore lint/a11y/noAutofocus: it stands where the pressed time was
      autoFocus
      ref={setField}
      aria-label="Edit time"
      aria-invalid={isInvalid}
      placeholder={start}
      value={text}
      style={{ width: `${start.length + 1}ch` }}
      className={cn(
        'rounded-sm border bg-transparent px-0.5 tabular-nums outline-none focus:border-primary',
        isInvalid && 'border-destructive text-destructive focus:border-destructive',
      )}
      onFocus={(event) => event.currentTarget.select()}
      onChange={(event) => {
        // Typing clears the error mark; the text is judged again only when it is next applied.
        setText(event.target.value);
        setIsInvalid(false);
      }}
      onKeyDown={press}
      onBlur={apply}
    />
  );
}
