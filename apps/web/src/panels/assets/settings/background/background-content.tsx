/*
 * Offers blur levels, plain colours, gradients and a free colour as the project's background. The
 * current background comes in as a prop, and a click sends the new one through useBackgroundChange
 * to the project's settings. The free colour tile also writes previews while the picker is
 * dragged, then settles them as one step. Gradients are stored with the type 'color' too, so the
 * colour string may hold any of the offered CSS backgrounds.
 */
import { type ComponentProps, memo, type ReactNode, useRef } from 'react';
import { useEditor } from '../../../../editor/use-editor.ts';
import { cn } from '../../../../lib/cn.ts';
import { isEqual } from '../../../../lib/is-equal.ts';
import { DEFAULT_BACKGROUND_COLOR, DEFAULT_CANVAS_SIZE } from '../../../../model/project/project.ts';
import type { ProjectBackground } from '../../../../model/project/types.ts';
import { BACKGROUND_BLUR_INTENSITY_PRESETS } from '../../../../render/scene/blur-background.ts';
import { ColorPickerContent } from '../../../../ui/color-picker.tsx';
import { Popover, PopoverTrigger } from '../../../../ui/popover.tsx';
import { Section, SectionContent, SectionHeader, SectionTitle } from '../../../../ui/section.tsx';
import { EffectPreviewCanvas } from '../../effects/effect-preview-canvas.tsx';
import { colors } from './colors.ts';
import { patternCraftGradients, syntaxUIGradients } from './gradients.ts';

/**
 * Built once for the module, so a preset's params stay the same object from render to render.
 */
const BLURS = BACKGROUND_BLUR_INTENSITY_PRESETS.map(({ label, value }) => ({
  label,
  params: { intensity: value },
}));

/**
 * The colours keep their array identity here: BackgroundContent compares values === colors to pick
 * the smaller tiles and to add the free colour tile.
 */
const SETS = [
  { id: 'colors', title: '단색', values: colors },
  { id: 'pattern-craft', title: 'Pattern craft', values: patternCraftGradients },
  { id: 'syntax-ui', title: 'Syntax UI', values: syntaxUIGradients },
];

/** A colour that is being picked shows at once, but only its end is a step of the history. */
function useBackgroundChange() {
  const { project } = useEditor();
  // What was set before the running drag, or null when none is running. It is a ref because
  // changing it need not draw anything.
  const beforePreview = useRef<ProjectBackground | null>(null);
  // Reads the project at the moment of the call, since choose needs the value after its own write
  // and not the one from the last render.
  const current = () => project.getActiveOrNull()?.settings.background ?? null;
  // The promise isn't awaited. The comparison in choose relies on the new setting being readable
  // through current() as soon as this returns.
  const write = (background: ProjectBackground, pushHistory: boolean) =>
    void project.updateSettings({ settings: { background }, pushHistory });
  return {
    preview(background: ProjectBackground) {
      // Only the first preview of a drag is kept: going from red over orange to blue leaves red
      // here, however many previews follow.
      beforePreview.current ??= current();
      write(background, false);
    },
    // Settles a choice as at most one step. After a drag from red to blue, red is first put back
    // without a step, then blue is written with one, so undo leads to red. Without putting red
    // back, the comparison below would find blue equal to blue and record nothing. A plain click
    // has no preview to take back and goes straight to the comparison.
    choose(background: ProjectBackground) {
      // The step remembers what it finds.
      if (beforePreview.current) write(beforePreview.current, false);
      // Cleared so that the next drag notes its own start instead of keeping this one's.
      beforePreview.current = null;
      // Choosing what is already set, or dragging back to the start, adds no step.
      if (!isEqual(background, current())) write(background, true);
    },
  };
}

/** What lies behind all clips. */
export function BackgroundContent({ background }: { background: ProjectBackground }) {
  const { choose } = useBackgroundChange();
  const color = background.type === 'color' ? background.color : null;
  // Finds the list's own spelling regardless of case: a stored '#FB2C36' gives '#fb2c36', which
  // the swatches can then compare with ===. For a blur the colour is null, nothing matches and the
  // result is undefined.
  const selectedOf = (values: readonly string[]) =>
    values.find((value) => value.toLowerCase() === color?.toLowerCase());
  return (
    <>
      <Tiles title="흐림" sectionKey="background-blur" defaultOpen className="grid-cols-3">
        {BLURS.map(({ label, params }) => (
          <Tile
            key={label}
            aria-label={`Select ${label} blur`}
            aria-pressed={background.type === 'blur' && background.blurIntensity === params.intensity}
            onClick={() => choose({ type: 'blur', blurIntensity: params.intensity })}
          >
            <EffectPreviewCanvas effectType="blur" params={params} uniformDimensions={DEFAULT_CANVAS_SIZE} />
            <span className="absolute bottom-1 left-1/2 -translate-x-1/2 whitespace-nowrap rounded-sm bg-black/60 px-1 text-white text-xs">
              {label}
            </span>
          </Tile>
        ))}
      </Tiles>
      {SETS.map(({ id, title, values }) => (
        <Tiles
          key={id}
          title={title}
          sectionKey={`settings:background-${id}`}
          className={
            values === colors
              ? 'grid-cols-[repeat(auto-fill,minmax(1.75rem,1fr))]'
              : 'grid-cols-[repeat(auto-fill,minmax(3.5rem,1fr))]'
          }
        >
          {values === colors && (
            <CustomColorTile
              color={color ?? DEFAULT_BACKGROUND_COLOR}
              isSelected={color !== null && !selectedOf(colors)}
            />
          )}
          <BackgroundPreviews values={values} selected={selectedOf(values)} />
        </Tiles>
      ))}
    </>
  );
}

interface TilesProps {
  title: string;
  sectionKey: string;
  defaultOpen?: boolean;
  className: string;
  children: ReactNode;
}

const Tiles = ({ title, sectionKey, defaultOpen = false, className, children }: TilesProps) => (
  <Section collapsible {...{ sectionKey, defaultOpen }}>
    <SectionHeader>
      <SectionTitle>{title}</SectionTitle>
    </SectionHeader>
    <SectionContent className={cn('grid gap-1.5 pt-1', className)}>{children}</SectionContent>
  </Section>
);

/**
 * Props are spread last, so a className given by a caller would replace these classes and not add
 * to them.
 */
const Tile = (props: ComponentProps<'button'>) => (
  <button
    type="button"
    className="relative aspect-square cursor-pointer overflow-hidden rounded-md outline outline-border hover:outline-foreground/40 focus-visible:outline-2 focus-visible:outline-ring aria-pressed:outline-2 aria-pressed:outline-primary aria-pressed:outline-offset-1"
    {...props}
  />
);

/** Hundreds of swatches, which stay as they are while a colour is dragged. */
const BackgroundPreviews = memo(({ values, selected }: { values: readonly string[]; selected?: string }) => {
  // The hook is called in here because choose is a new function on every render; passed as a prop,
  // it would defeat memo. The props that do come in are a constant array and a string or
  // undefined, which compare equal while the selection stays the same.
  const { choose } = useBackgroundChange();
  return values.map((color) => (
    <Tile
      key={color}
      aria-label={`Select background ${color}`}
      aria-pressed={color === selected}
      style={{ background: color }}
      onClick={() => choose({ type: 'color', color })}
    />
  ));
});

/**
 * Shows the current colour in its corner and opens the picker. The picker works with digits alone,
 * so '#fb2c36' goes in as 'FB2C36', and backgroundOf puts the '#' back on the way out.
 */
function CustomColorTile({ color, isSelected }: { color: string; isSelected: boolean }) {
  // Both must come from the same call of the hook: choose takes back what preview noted in that
  // call's ref.
  const { preview, choose } = useBackgroundChange();
  const backgroundOf = (digits: string) => ({ type: 'color', color: `#${digits}` }) as const;
  return (
    <Popover>
      <PopoverTrigger asChild>
        <Tile
          aria-label="배경 색 직접 고르기"
          aria-pressed={isSelected}
          style={{ background: 'conic-gradient(red, yellow, lime, cyan, blue, magenta, red)' }}
        >
          <span
            className="absolute right-0.5 bottom-0.5 size-3 rounded-xs border border-white"
            style={{ background: color }}
          />
        </Tile>
      </PopoverTrigger>
      <ColorPickerContent
        side="right"
        // A gradient is no colour to start from.
        value={(color.startsWith('#') ? color : DEFAULT_BACKGROUND_COLOR).slice(1).toUpperCase()}
        onChange={(digits) => preview(backgroundOf(digits))}
        onChangeEnd={(digits) => choose(backgroundOf(digits))}
      />
    </Popover>
  );
}
