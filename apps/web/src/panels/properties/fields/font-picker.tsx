/*
 * Shows the current font family on a button that opens a list, and reports a chosen family only
 * when its font has loaded. A click in the list goes to `pick`, which waits for the load, hands
 * the family to the newest `onValueChange` and closes the popover. A ref with the last choice
 * decides which of several overlapping loads may still report.
 */
import { ChevronDown, Type } from 'lucide-react';
import { useEffect, useRef, useState } from 'react';
import { cn } from '../../../lib/cn.ts';
import { useCommittedRef } from '../../../lib/use-committed-ref.ts';
import {
  loadFullFont,
  pickerFontNames,
  RECOMMENDED_FONTS,
  recommendedFont,
  SYSTEM_FONTS,
} from '../../../model/text/fonts.ts';
import { quoteFontFamily } from '../../../model/text/layout.ts';
import { useFieldName } from '../../../ui/field-name.ts';
import { leaveFocus } from '../../../ui/layers.tsx';
import { Popover, PopoverContent, PopoverTrigger } from '../../../ui/popover.tsx';

interface FontPickerProps {
  defaultValue?: string;
  onValueChange?: (family: string) => void;
  className?: string;
}

/**
 * With `sans-serif` behind the family, the text stays readable while the font itself is not
 * available.
 */
const inFont = (family: string) => ({ fontFamily: `${quoteFontFamily(family)}, sans-serif` });

/** Each family is written in itself. */
export function FontPicker({ defaultValue, onValueChange, className }: FontPickerProps) {
  const [isOpen, setIsOpen] = useState(false);
  const name = useFieldName({});
  const change = useCommittedRef(onValueChange); // the clip may be edited while the font loads

  // A ref and not state, because a `pick` that is still waiting has to see choices made after it
  // started.
  const lastPicked = useRef('');
  // A system font skips the wait, so it is reported within the click itself.
  const pick = async (family: string) => {
    lastPicked.current = family;
    // The title changes once it can be drawn in the new font.
    if (!SYSTEM_FONTS.has(family))
      await loadFullFont({ family, weights: recommendedFont({ family })?.weights });
    // Loads can end in another order than the clicks. If A is clicked, then B, and B arrives
    // first, B is reported and the later arrival of A is dropped here.
    if (lastPicked.current !== family) return;
    change.current?.(family);
    setIsOpen(false);
  };

  return (
    <Popover open={isOpen} onOpenChange={setIsOpen}>
      <PopoverTrigger
        {...name}
        className={cn(
          '@container flex h-7 w-full min-w-0 cursor-pointer items-center gap-1 rounded-md border bg-accent px-2 text-left text-xs outline-none hover:bg-accent/80 focus-visible:ring-2 focus-visible:ring-ring',
          className,
        )}
      >
        <Type className="@max-[9rem]:hidden size-3.5 shrink-0 text-muted-foreground" />
        <span className="flex-1 truncate" style={defaultValue ? inFont(defaultValue) : undefined}>
          {defaultValue || '글꼴 고르기'}
        </span>
        <ChevronDown className="size-3.5 shrink-0 text-muted-foreground" />
      </PopoverTrigger>
      <PopoverContent side="left" align="start" className="w-80 p-1" onCloseAutoFocus={leaveFocus}>
        <FontList current={defaultValue} onPick={pick} />
      </PopoverContent>
    </Popover>
  );
}

function FontList({ current, onPick }: { current?: string; onPick: (family: string) => void }) {
  // Starts loading the recommended fonts once, when the list mounts. Nothing waits for them: the
  // names are listed at once and take on their own look as the fonts arrive.
  useEffect(() => {
    for (const font of RECOMMENDED_FONTS) void loadFullFont(font);
  }, []);
  return pickerFontNames({ current }).map((family) => {
    // Undefined for a family that is not recommended. A family with a note also gets a few Hangul
    // syllables as a sample, which is why the button's `aria-label` holds the bare name.
    const note = recommendedFont({ family })?.note;
    return (
      <button
        key={family}
        type="button"
        aria-label={family}
        aria-pressed={family === current}
        className={cn(
          'flex w-full cursor-pointer items-baseline gap-2 rounded-sm px-2.5 py-1.5 text-left text-sm outline-none hover:bg-popover-hover focus-visible:bg-popover-hover',
          family === current && 'bg-primary/15 text-primary',
        )}
        onClick={() => onPick(family)}
      >
        <span className="flex-1 truncate" style={inFont(family)}>
          {note ? `${family} 가나다` : family}
        </span>
        {note && <span className="shrink-0 text-muted-foreground text-xs">{note}</span>}
      </button>
    );
  });
}
