/*
 * Narrows Radix's slider, which works with a list of values, to one handle and one plain number.
 * Values are wrapped on the way in and unwrapped on the way out.
 */
import { Slider as Primitive } from 'radix-ui';
import type { ComponentProps } from 'react';
import { cn } from '../lib/cn.ts';
import { useFieldName } from './field-name.ts';

type SliderProps = Omit<
  ComponentProps<typeof Primitive.Root>,
  'value' | 'defaultValue' | 'onValueChange' | 'onValueCommit'
> & {
  /**
   * Required, so the slider is controlled: the handle follows a drag only if the parent passes the
   * new value back.
   */
  value: number;
  onValueChange?: (value: number) => void;
  /** Told once, when the handle is released. */
  onValueCommit?: (value: number) => void;
};

/** One handle between `min` (0) and `max` (100) in steps of `step` (1). */
export function Slider({
  value,
  onValueChange,
  onValueCommit,
  className,
  'aria-label': label,
  'aria-valuetext': valueText,
  ...props
}: SliderProps) {
  // A value of 30 goes in as [30], and [35] comes back as 35; an empty list falls back to the
  // current value. The label goes on the thumb because that element has the slider role.
  return (
    <Primitive.Root
      value={[value]}
      onValueChange={([next = value]) => onValueChange?.(next)}
      onValueCommit={([next = value]) => onValueCommit?.(next)}
      className={cn(
        'relative flex h-4 w-full cursor-pointer touch-none select-none items-center data-disabled:pointer-events-none data-disabled:opacity-50',
        className,
      )}
      {...props}
    >
      <Primitive.Track className="relative h-1 w-full grow overflow-hidden rounded-full bg-foreground/15">
        <Primitive.Range className="absolute h-full bg-primary" />
      </Primitive.Track>
      <Primitive.Thumb
        {...useFieldName({ 'aria-label': label })}
        aria-label={label}
        aria-valuetext={valueText}
        className="block size-3.5 rounded-full border border-black/10 bg-white shadow-sm outline-none ring-ring transition-shadow hover:ring-4 focus-visible:ring-4"
      />
    </Primitive.Root>
  );
}
