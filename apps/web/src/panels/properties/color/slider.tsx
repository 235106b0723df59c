import { cn } from '../../../lib/cn.ts';
import { clamp, formatNumberForDisplay, getFractionDigitsForStep } from '../../../lib/numbers.ts';
import { hslToRgb, rgbToHex } from '../../../model/color/rgb.ts';
import { PropRow } from '../fields/prop-row.tsx';
import { SCRUB_HINT, ScrubValue } from '../fields/scrub-value.tsx';
import { type Pointer, usePointerDrag } from './pointer-drag.ts';
import { useRunningValue } from './writer.ts';

const GRADIENTS = {
  temp: ['rgb(70, 120, 230)', 'rgb(240, 150, 50)'],
  tint: ['rgb(60, 190, 80)', 'rgb(220, 70, 200)'],
  hue: Array.from({ length: 25 }, (_, stop) => rgbToHex(hslToRgb(stop / 24, 0.8, 0.5))),
};

/** The value box is dragged so far for the whole range. */
const SCRUB_PIXELS = 300;

export interface CorvelaSliderProps {
  label: string;
  value: number;
  min: number;
  max: number;
  /** Says how many decimals there are. */
  step?: number;
  defaultValue?: number;
  gradient?: keyof typeof GRADIENTS;
  suffix?: string;
  onPreview: (value: number) => void;
  onCommit: () => void;
}

export function CorvelaSlider(props: CorvelaSliderProps) {
  const { label, min, max, step = 1, defaultValue = 0, gradient, suffix, onCommit } = props;
  const [value, preview] = useRunningValue(props.value, props.onPreview);
  const fractionDigits = getFractionDigitsForStep({ step });
  const format = (number: number) => formatNumberForDisplay({ value: number, fractionDigits });
  const clampRound = (number: number) => Number(format(clamp({ value: number, min, max })));

  const { isDragging, onPointerDown } = usePointerDrag((pressed, track: HTMLElement) => {
    const follow = ({ clientX }: Pointer) => {
      const { left, width } = track.getBoundingClientRect();
      preview(width > 0 ? clampRound(min + ((clientX - left) / width) * (max - min)) : value);
    };
    follow(pressed);
    return follow;
  }, onCommit);

  return (
    <PropRow
      label={label}
      className="grid-cols-[minmax(4rem,30%)_minmax(0,1fr)] @max-[14rem]:grid-cols-1 @max-[14rem]:gap-0 *:last:hidden"
    >
      <div
        role="slider"
        tabIndex={-1} // the value box takes the keyboard
        aria-label={label}
        aria-valuenow={value}
        aria-valuemin={min}
        aria-valuemax={max}
        title={`${label} — 끌어서 조절, 두 번 누르면 기본값`}
        className="relative mx-1.5 flex h-6 min-w-0 flex-1 cursor-pointer touch-none select-none items-center outline-none"
        onPointerDown={onPointerDown}
        onDoubleClick={() => {
          preview(defaultValue);
          onCommit();
        }}
      >
        <span
          className={cn('w-full rounded-full', gradient ? 'h-1' : 'h-0.5 bg-muted-foreground/40')}
          style={gradient && { background: `linear-gradient(to right, ${GRADIENTS[gradient].join(', ')})` }}
        />
        <span
          className={cn(
            'absolute size-3 -translate-x-1/2 rounded-full border-2 bg-background',
            isDragging ? 'border-primary' : 'border-foreground/70',
          )}
          style={{ left: `${(100 * (value - min)) / (max - min)}%` }}
        />
      </div>
      <ScrubValue
        {...{ value, format, suffix, onCommit }}
        className="w-11 flex-none justify-end"
        title={`${label} — ${SCRUB_HINT}`}
        stepPerPixel={(max - min) / SCRUB_PIXELS}
        parse={(text) => {
          const typed = Number.parseFloat(text);
          return Number.isFinite(typed) ? clampRound(typed) : null;
        }}
        onPreview={preview}
      />
    </PropRow>
  );
}
