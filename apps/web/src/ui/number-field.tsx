import { RotateCcw } from 'lucide-react';
import { type ComponentProps, type ReactNode, useEffect, useRef, useState } from 'react';
import { cn } from '../lib/cn.ts';
import { isComposing } from '../lib/dom.ts';
import { useGestureController } from '../lib/gesture-controller.ts';
import { Button } from './button.tsx';
import { useFieldName } from './field-name.ts';
import { lockFocus } from './focus-lock.ts';
import type { ScrubLimits, ScrubRange } from './scrub.ts';
import { ScrubController } from './scrub-controller.ts';

export interface NumberFieldProps extends Omit<ComponentProps<'input'>, 'type' | 'size' | 'value' | 'ref'> {
  value?: number | string;
  /** With `onScrub` it is the handle that drags the value. */
  icon?: ReactNode;
  /** A unit, drawn right after the number. */
  suffix?: string;
  suffixClassName?: string;
  dragSensitivity?: 'default' | 'slow';
  scrubRanges?: readonly ScrubRange[];
  scrubClamp?: ScrubLimits;
  onScrub?: (value: number) => void;
  onScrubEnd?: () => void;
  /** False gives a native number field, which takes no arithmetic. */
  allowExpressions?: boolean;
  onReset?: () => void;
  isDefault?: boolean;
}

/** One number of a panel: typed, dragged by its icon or reset. The caller keeps the typed text. */
export function NumberField({
  value = '',
  icon,
  suffix,
  suffixClassName,
  disabled = false,
  dragSensitivity = 'default',
  scrubRanges,
  scrubClamp,
  onScrub,
  onScrubEnd,
  allowExpressions = true,
  onReset,
  isDefault = false,
  onKeyDown,
  onFocus,
  onBlur,
  onMouseDown,
  className,
  ...props
}: NumberFieldProps) {
  const row = useRef<HTMLDivElement>(null);
  const input = useRef<HTMLInputElement>(null);
  const [isFocused, setIsFocused] = useState(false);
  const scrub = useGestureController(ScrubController, {
    value: Number.parseFloat(String(value)) || 0,
    sensitivity: dragSensitivity === 'slow' ? 0.5 : 1,
    ranges: scrubRanges,
    limits: scrubClamp,
    onScrub,
    onScrubEnd,
  });

  useEffect(() => {
    if (isFocused && row.current) return lockFocus(row.current, () => input.current?.blur());
  }, [isFocused]);

  const hasReset = onReset !== undefined && !isDefault;
  const iconLook =
    "flex h-full shrink-0 items-center pl-2.5 text-muted-foreground [&_svg:not([class*='size-'])]:size-3.5";
  // The text of the field, its unit and the hidden copy that places the unit stand on one line.
  const textLook = cn('h-full w-full tabular-nums', icon ? 'pl-1.5' : 'pl-2.5', !hasReset && 'pr-2.5');

  return (
    <div
      ref={row}
      className={cn(
        'flex h-7 w-full min-w-0 cursor-text items-center rounded-md border bg-accent text-sm transition-colors focus-within:border-primary',
        disabled && 'pointer-events-none opacity-50',
        className,
      )}
    >
      {icon && !onScrub && <span className={iconLook}>{icon}</span>}
      {icon && onScrub && (
        <button
          type="button"
          tabIndex={-1}
          aria-label="Drag to adjust value"
          disabled={disabled}
          className={cn(iconLook, 'cursor-ew-resize touch-none hover:text-foreground')}
          onMouseDown={(event) => event.preventDefault()}
          onPointerDown={(event) => {
            if (event.button === 0) scrub.press(event.currentTarget);
          }}
        >
          {icon}
        </button>
      )}
      <div className="relative h-full min-w-0 flex-1">
        <input
          {...useFieldName(props)}
          {...props}
          ref={input}
          value={value}
          disabled={disabled}
          type={allowExpressions ? 'text' : 'number'}
          inputMode="decimal"
          autoComplete="off"
          className={cn(textLook, 'no-spin-buttons bg-transparent outline-none')}
          onMouseDown={(event) => {
            if (event.button === 0 && document.activeElement !== event.currentTarget) {
              event.preventDefault();
              event.currentTarget.focus();
            }
            onMouseDown?.(event);
          }}
          onFocus={(event) => {
            event.currentTarget.select();
            setIsFocused(true);
            onFocus?.(event);
          }}
          onBlur={(event) => {
            setIsFocused(false);
            onBlur?.(event);
          }}
          onKeyDown={(event) => {
            if ((event.key === 'Enter' || event.key === 'Escape') && !isComposing(event)) {
              event.currentTarget.blur();
            }
            onKeyDown?.(event);
          }}
        />
        {suffix && (
          <span
            aria-hidden="true"
            className={cn(
              textLook,
              'pointer-events-none absolute inset-0 flex items-center overflow-hidden whitespace-pre',
            )}
          >
            <span className="invisible">{value}</span>
            <span className={cn('text-muted-foreground', suffixClassName)}>{suffix}</span>
          </span>
        )}
      </div>
      {hasReset && (
        <Button
          variant="text"
          size="text"
          className="h-full px-2 text-muted-foreground"
          aria-label="기본값으로"
          disabled={disabled}
          onClick={onReset}
        >
          <RotateCcw className="size-3.5" />
        </Button>
      )}
    </div>
  );
}
