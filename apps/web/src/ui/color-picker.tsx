/*
 * Draws a colour picker in a popover, and a compact field whose swatch opens it. The caller owns
 * the colour and passes it in as digits; the panel derives hue, saturation, brightness and opacity
 * from it on each render. Pointer and arrow-key input on the three areas goes to one
 * `ColorController`, which reports live values through `onChange` and the last through
 * `onChangeEnd`. Typed, pasted and screen-picked colours skip the controller and call both
 * callbacks in turn.
 */
import { Pipette, X } from 'lucide-react';
import {
  type ComponentProps,
  type CSSProperties,
  type KeyboardEvent,
  type PointerEvent,
  useState,
} from 'react';
import { cn } from '../lib/cn.ts';
import { useGestureController } from '../lib/gesture-controller.ts';
import { Button } from './button.tsx';
import { ColorController, type ColorTarget } from './color-controller.ts';
import { ColorEntry } from './color-entry.tsx';
import {
  COLOR_FORMATS,
  type ColorDigits,
  type ColorFormat,
  digitsToHsv,
  readDigits,
  withAlpha,
} from './color-text.ts';
import { useFieldName } from './field-name.ts';
import { focusPanelFromKeyboard, leaveFocus } from './layers.tsx';
import { Popover, PopoverClose, PopoverContent, PopoverTrigger } from './popover.tsx';
import { Select, SelectContent, SelectItem, SelectTrigger, SelectValue } from './select.tsx';

interface ColorChange {
  /** Six hex digits without "#", eight when something shows through. */
  value?: ColorDigits;
  /** Every value on the way, for a live preview. */
  onChange?: (value: ColorDigits) => void;
  /** The last one, to be kept as one change. */
  onChangeEnd?: (value: ColorDigits) => void;
}

type Placement = Pick<ComponentProps<typeof PopoverContent>, 'side' | 'align'>;

/**
 * The part of the browser's EyeDropper API used here. `open` resolves with a "#rrggbb" string and
 * rejects when the user cancels.
 */
interface ScreenPicker {
  open(): Promise<{ sRGBHex: string }>;
}
/**
 * Looked up once, when the module loads. It is undefined in browsers without the API, and the
 * pipette button is then not drawn.
 */
const EyeDropper = (globalThis as { EyeDropper?: new () => ScreenPicker }).EyeDropper;

/**
 * Left unrounded, so that the marker moves smoothly: 0.375 gives "37.5%".
 */
const percent = (fraction: number) => `${fraction * 100}%`;
const MARKER =
  'pointer-events-none absolute rounded-full border-white shadow-[0_0_0_1px_rgb(0_0_0/0.25),0_1px_4px_rgb(0_0_0/0.4)]';
/**
 * `touch-none` keeps the browser from taking a touch drag for scrolling; it would then send
 * `pointercancel`, which ends the change early.
 */
const AREA = 'relative cursor-crosshair touch-none outline-none focus-visible:ring-2 focus-visible:ring-ring';

/** Keeps the marker of a bar 8 px from either end. */
const alongBar = (fraction: number): CSSProperties => ({ left: `calc(${fraction} * (100% - 16px))` });

/** The panel of the colour picker; stands in a `Popover` whose trigger the caller gives. */
export function ColorPickerContent({
  value = 'FFFFFF',
  onChange,
  onChangeEnd,
  side = 'left',
  align = 'center',
}: ColorChange & Placement) {
  const [format, setFormat] = useState<ColorFormat>('hex');
  const [isPickingScreen, setIsPickingScreen] = useState(false);
  const { color, alpha } = readDigits(value);
  // The hue, saturation and brightness last worked out by the controller, with the digits they
  // belong to. Digits alone can't hold them: "000000" says nothing of the hue and saturation that
  // led there.
  const [remembered, setRemembered] = useState({ color: '', hsv: { h: 0, s: 0, v: 0 } });
  const own = digitsToHsv(color);
  // While the colour is still the remembered one, its exact values are used, so dragging down to
  // black leaves the marker in its column. A colour from elsewhere gets its own values, except
  // that a grey, having no hue, takes over the remembered hue.
  const hsv =
    remembered.color === color ? remembered.hsv : { ...own, h: own.s === 0 ? remembered.hsv.h : own.h };

  const controller = useGestureController(ColorController, {
    color,
    hsv,
    alpha,
    // Called on each move before `onChange`, so the values are already stored when the caller
    // passes the new digits back in.
    remember: (color, hsv) => setRemembered({ color, hsv }),
    onChange,
    onChangeEnd,
  });
  // For colours that arrive complete: the one value is both the live and the final one.
  const enter = (entered: ColorDigits) => {
    onChange?.(entered);
    onChangeEnd?.(entered);
  };

  const pickScreen = async () => {
    if (!EyeDropper) return;
    // Clicks made while picking from the screen can count as outside the popover; this flag makes
    // `onInteractOutside` keep it open.
    setIsPickingScreen(true);
    try {
      const { sRGBHex } = await new EyeDropper().open();
      // The screen gives no opacity, so the current one is put back: "#22D3EE" picked at an
      // opacity of 0.5 becomes "22d3ee80".
      enter(withAlpha(readDigits(sRGBHex.slice(1)).color, alpha));
    } catch {
      // Cancelled: the colour stays.
    }
    // Reached after a pick and after a cancel alike, because the catch swallows the rejection.
    setIsPickingScreen(false);
  };

  // Builds the handlers of one area. All three areas share the controller, and `target` tells it
  // which part of the colour to change.
  const changes = (target: ColorTarget) => ({
    onPointerDown: (event: PointerEvent<HTMLElement>) => {
      if (event.button !== 0) return;
      event.preventDefault();
      // `currentTarget` is the area that holds the handler, and its rectangle is what the
      // controller measures the pointer against.
      controller.press(target, event.currentTarget, event);
    },
    // The press takes neither the focus nor a text selection.
    onMouseDown: (event: { preventDefault(): void }) => event.preventDefault(),
    // Holding a key repeats this event, and `nudge` continues the change already begun. Key up or
    // blur then releases it, so a long hold gives many live values and one final one.
    onKeyDown: (event: KeyboardEvent) => {
      // Steps are hundredths of the area: on the hue bar one step is 3.6 degrees, and 36 with
      // Shift.
      const step = event.shiftKey ? 10 : 1;
      const [right, down] = ARROWS[event.key] ?? [0, 0];
      // Other keys pass through untouched, so Tab and Escape keep their normal work.
      if (right === 0 && down === 0) return;
      // Arrow keys would otherwise scroll the page or the panel. For the bars below, ArrowUp is
      // [0, -1], so `right - down` gives +1.
      event.preventDefault();
      // On a bar, up means more.
      if (target === 'field') controller.nudge(target, right * step, down * step);
      else controller.nudge(target, (right - down) * step, 0);
    },
    onKeyUp: controller.release,
    onBlur: controller.release,
  });

  return (
    <PopoverContent
      side={side}
      align={align}
      sideOffset={8}
      aria-label="색상 선택"
      className="flex w-64 flex-col gap-3 p-2"
      onOpenAutoFocus={focusPanelFromKeyboard}
      onCloseAutoFocus={leaveFocus}
      onInteractOutside={(event) => {
        // A drag may leave the panel, and picking from the screen happens outside it; neither may
        // close the popover.
        if (controller.isActive || isPickingScreen) event.preventDefault();
      }}
    >
      <div className="-mx-2 flex items-center gap-1 border-b px-2 pb-2">
        <Select defaultValue="custom">
          <SelectTrigger variant="outline" aria-label="모드 선택" className="mr-auto">
            <SelectValue placeholder="모드 선택" />
          </SelectTrigger>
          <SelectContent>
            <SelectItem value="custom">직접 지정</SelectItem>
            <SelectItem value="saved">저장됨</SelectItem>
          </SelectContent>
        </Select>
        {EyeDropper && (
          <Button
            variant="ghost"
            size="icon"
            className="size-7"
            aria-label="화면에서 색 고르기"
            onClick={pickScreen}
          >
            <Pipette className="size-4" />
          </Button>
        )}
        <PopoverClose asChild>
          <Button variant="ghost" size="icon" className="size-7" aria-label="닫기">
            <X className="size-4" />
          </Button>
        </PopoverClose>
      </div>

      <div
        role="slider"
        tabIndex={0}
        aria-label="채도와 밝기"
        aria-valuenow={Math.round(hsv.s * 100)}
        aria-valuetext={`채도 ${Math.round(hsv.s * 100)}%, 밝기 ${Math.round(hsv.v * 100)}%`}
        className={cn(AREA, 'h-44 rounded-sm')}
        style={{
          background: `linear-gradient(to top, #000, transparent), linear-gradient(to right, #fff, hsl(${hsv.h} 100% 50%))`,
        }}
        {...changes('field')}
      >
        <span
          className={cn(MARKER, '-translate-x-1/2 -translate-y-1/2 size-3 border-[3px]')}
          style={{ left: percent(hsv.s), top: percent(1 - hsv.v), background: `#${withAlpha(color, alpha)}` }}
        />
      </div>
      <div
        role="slider"
        tabIndex={0}
        aria-label="색조"
        aria-valuemin={0}
        aria-valuemax={360}
        aria-valuenow={Math.round(hsv.h)}
        className={cn(AREA, 'h-4 rounded-full')}
        style={{
          background:
            'linear-gradient(to right, #f00, #ff0 17%, #0f0 33%, #0ff 50%, #00f 67%, #f0f 83%, #f00)',
        }}
        {...changes('hue')}
      >
        <span className={cn(MARKER, 'size-4 border-2')} style={alongBar(hsv.h / 360)} />
      </div>
      <div
        role="slider"
        tabIndex={0}
        aria-label="불투명도"
        aria-valuenow={Math.round(alpha * 100)}
        className={cn(AREA, 'checkerboard h-4 rounded-full')}
        {...changes('alpha')}
      >
        <span
          className="pointer-events-none absolute inset-0 rounded-full"
          style={{ background: `linear-gradient(to right, transparent, #${color})` }}
        />
        <span className={cn(MARKER, 'size-4 border-2')} style={alongBar(alpha)} />
      </div>

      <div className="flex gap-2">
        <Select value={format} onValueChange={(next) => setFormat(next as ColorFormat)}>
          <SelectTrigger variant="outline" aria-label="표기" className="w-18 shrink-0">
            <SelectValue />
          </SelectTrigger>
          <SelectContent>
            {COLOR_FORMATS.map((one) => (
              <SelectItem key={one} value={one}>
                {one.toUpperCase()}
              </SelectItem>
            ))}
          </SelectContent>
        </Select>
        <ColorEntry
          value={value}
          format={format}
          onEnter={enter}
          aria-label="색상 값"
          className={cn('rounded-sm px-2', format === 'hex' && 'uppercase')}
        />
      </div>
    </PopoverContent>
  );
}

/**
 * Directions as on the screen, where y grows downwards, hence -1 for up. In the square, ArrowUp at
 * a brightness of 0.5 moves y from 0.5 to 0.49, which makes the brightness 0.51.
 */
const ARROWS: Readonly<Record<string, readonly [right: number, down: number]>> = {
  ArrowLeft: [-1, 0],
  ArrowRight: [1, 0],
  ArrowUp: [0, -1],
  ArrowDown: [0, 1],
};

/**
 * The div's own `onChange` is left out because here the callback takes colour digits, not an
 * event.
 */
export interface ColorPickerProps
  extends ColorChange,
    Omit<ComponentProps<'div'>, 'onChange' | 'defaultValue'> {
  /**
   * Left undefined, side and alignment fall back to the defaults of `ColorPickerContent`: left and
   * center.
   */
  contentSide?: Placement['side'];
  contentAlign?: Placement['align'];
}

/** A colour field: a swatch that opens the picker, and the colour's digits. */
export function ColorPicker({
  value = 'FFFFFF',
  onChange,
  onChangeEnd,
  contentSide,
  contentAlign,
  className,
  ...props
}: ColorPickerProps) {
  // The name belongs to the text entry, not to the surrounding div. Without an `aria-labelledby`
  // the entry gets a fixed label instead.
  const fieldName = useFieldName({});
  const { color, alpha } = readDigits(value);
  return (
    <div
      className={cn(
        'flex h-7 w-full min-w-0 items-center gap-2 rounded-md border bg-accent px-[7.2px] transition-colors focus-within:border-primary',
        className,
      )}
      {...props}
    >
      <Popover>
        <PopoverTrigger
          aria-label="색상 선택"
          className="checkerboard size-4.5 shrink-0 cursor-pointer overflow-hidden rounded-sm border outline-none hover:ring-2 hover:ring-foreground/15 focus-visible:ring-2 focus-visible:ring-ring"
        >
          <span className="block size-full" style={{ background: `#${withAlpha(color, alpha)}` }} />
        </PopoverTrigger>
        <ColorPickerContent
          value={value}
          onChange={onChange}
          onChangeEnd={onChangeEnd}
          side={contentSide}
          align={contentAlign}
        />
      </Popover>
      <ColorEntry
        value={value}
        format="hex"
        onEnter={(entered) => {
          // An entered colour is complete, so the live and the final callback follow each other
          // directly.
          onChange?.(entered);
          onChangeEnd?.(entered);
        }}
        {...(fieldName['aria-labelledby'] ? fieldName : { 'aria-label': '색상 값' })}
        className="h-full rounded-none border-0 bg-transparent px-0 uppercase shadow-none focus-visible:ring-0"
      />
    </div>
  );
}
