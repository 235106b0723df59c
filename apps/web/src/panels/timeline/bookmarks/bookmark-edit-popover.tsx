import { Trash2, Undo2 } from 'lucide-react';
import { useEffect, useId, useState } from 'react';
import { useEditor } from '../../../editor/use-editor.ts';
import { clamp } from '../../../lib/numbers.ts';
import { mediaTimeFromSeconds, mediaTimeToSeconds } from '../../../model/time/media-time.ts';
import { DEFAULT_TIMELINE_BOOKMARK_COLOR } from '../../../model/timeline/layout.ts';
import type { Bookmark } from '../../../model/timeline/types.ts';
import { Button } from '../../../ui/button.tsx';
import { ColorPicker } from '../../../ui/color-picker.tsx';
import { Input } from '../../../ui/input.tsx';
import { Label } from '../../../ui/label.tsx';
import { PopoverContent } from '../../../ui/popover.tsx';

const toDigits = (color: string) => color.replace('#', '').toUpperCase();

interface EditProps {
  bookmark: Bookmark;
  onPopoverClose: () => void;
}

/** Note, colour and length of a marker; each change counts at once. */
export const BookmarkEditPopover = (props: EditProps) => (
  <PopoverContent
    side="bottom"
    align="start"
    sideOffset={8}
    className="flex w-64 flex-col gap-3"
    onOpenAutoFocus={(event) => event.preventDefault()}
  >
    <BookmarkFields {...props} />
  </PopoverContent>
);

function BookmarkFields({ bookmark, onPopoverClose }: EditProps) {
  const { scenes } = useEditor();
  const id = useId();
  const { time, note = '', duration = 0 } = bookmark;

  const update = (updates: Partial<Bookmark>) => {
    const changed = Object.entries(updates).filter(
      ([field, value]) => bookmark[field as keyof Bookmark] !== value,
    );
    if (changed.length) void scenes.updateBookmark({ time, updates: Object.fromEntries(changed) });
  };

  return (
    <>
      <div className="flex flex-col gap-1.5">
        <Label htmlFor={`${id}-note`}>메모</Label>
        <Input
          id={`${id}-note`}
          size="sm"
          placeholder="메모 추가…"
          value={note}
          onChange={(event) => update({ note: event.target.value })}
        />
      </div>
      <ColorField color={bookmark.color} onChange={(color) => update({ color })} />
      <DurationField time={time} duration={duration} onChange={(next) => update({ duration: next })} />
      <Button
        variant="outline"
        size="sm"
        aria-label="마커 삭제"
        className="text-destructive hover:text-destructive"
        onClick={() => {
          void scenes.removeBookmark({ time });
          onPopoverClose();
        }}
      >
        <Trash2 />
        삭제
      </Button>
    </>
  );
}

interface ColorFieldProps {
  color: string | undefined;
  onChange: (color: string | undefined) => void;
}

function ColorField({ color, onChange }: ColorFieldProps) {
  const stored = toDigits(color ?? DEFAULT_TIMELINE_BOOKMARK_COLOR);
  const [shown, setShown] = useState(stored);
  useEffect(() => setShown(stored), [stored]);
  return (
    <div className="flex flex-col gap-1.5">
      <Label>색상</Label>
      <div className="flex items-center gap-2">
        <ColorPicker
          value={shown}
          onChange={(digits) => setShown(toDigits(digits))}
          onChangeEnd={(digits) => {
            if (toDigits(digits) !== toDigits(color ?? '')) onChange(`#${toDigits(digits)}`);
          }}
        />
        {stored !== toDigits(DEFAULT_TIMELINE_BOOKMARK_COLOR) && (
          <Button variant="text" aria-label="기본 색으로" onClick={() => onChange(undefined)}>
            <Undo2 />
          </Button>
        )}
      </div>
    </div>
  );
}

interface DurationFieldProps {
  time: number;
  duration: number;
  onChange: (duration: number) => void;
}

function DurationField({ time, duration, onChange }: DurationFieldProps) {
  const id = useId();
  const timelineDuration = useEditor(({ timeline }) => timeline.getTotalDuration());
  /** What is being typed: "1." on the way to "1.5" must not be tidied away. */
  const [draft, setDraft] = useState<string | null>(null);
  const enter = (text: string) => {
    setDraft(text);
    const max = Math.max(0, mediaTimeToSeconds({ time: timelineDuration - time }));
    const seconds = clamp({ value: Number.parseFloat(text) || 0, min: 0, max });
    onChange(mediaTimeFromSeconds({ seconds }));
  };
  return (
    <div className="flex flex-col gap-1.5">
      <Label htmlFor={id}>길이</Label>
      <Input
        id={id}
        type="number"
        size="sm"
        min={0}
        step={0.1}
        value={draft ?? mediaTimeToSeconds({ time: duration })}
        onChange={(event) => enter(event.target.value)}
        onBlur={() => setDraft(null)}
      />
    </div>
  );
}
