/*
 * Lists the preset sizes with a small drawing of their shape, and a row for a custom size that
 * opens two pixel fields. A click or a finished edit is turned into a settings change by
 * choosePreset or chooseCustom, and the result goes to update. The component keeps no size of its
 * own: the selection and the fields are read from the settings, and just the typed draft lives in
 * the fields.
 */
import { Check } from 'lucide-react';
import { type ReactNode, useRef } from 'react';
import { cn } from '../../../lib/cn.ts';
import {
  chooseCustom,
  choosePreset,
  dimensionToAspectRatio,
  isSameSize,
  parsePixels,
  type SettingsChange,
} from '../../../model/project/canvas-size.ts';
import { DEFAULT_CANVAS_PRESETS } from '../../../model/project/project.ts';
import type { CanvasSize, ProjectSettings } from '../../../model/project/types.ts';
import { FmSquarePlusIcon } from '../../../ui/icons.tsx';
import { NumberField } from '../../../ui/number-field.tsx';
import { usePropertyDraft } from '../../properties/use-property-draft.ts';

export interface SettingsProps {
  settings: ProjectSettings;
  /** One step of the history. */
  update: (change: SettingsChange) => void;
}

/** The presets for the size of the film, and one's own size. */
export function CanvasSizeRows({ settings, update }: SettingsProps) {
  // Picking the custom row brings back the last custom size. When there is none yet, it starts
  // from the current size, so the picture keeps its shape until a field is edited.
  const { canvasSize, canvasSizeMode, lastCustomCanvasSize } = settings;
  // The mode decides, not the numbers: a custom size that happens to equal a preset still marks
  // the custom row and leaves the preset unmarked.
  const isCustom = canvasSizeMode === 'custom';
  // Takes a whole size, so a field that changes one side passes the other along from canvasSize.
  const customize = (size: CanvasSize) => update(chooseCustom(settings, size));
  return (
    <>
      {DEFAULT_CANVAS_PRESETS.map((size) => (
        <SizeRow
          key={dimensionToAspectRatio(size)}
          icon={<RatioBox {...size} />}
          label={dimensionToAspectRatio(size)}
          isSelected={!isCustom && isSameSize(size, canvasSize)}
          onSelect={() => update(choosePreset(settings, size))}
        />
      ))}
      <SizeRow
        icon={<FmSquarePlusIcon size={16} />}
        label="직접 입력"
        isSelected={isCustom}
        onSelect={() => customize(lastCustomCanvasSize ?? canvasSize)}
      />
      {isCustom && (
        <div className="flex gap-2 pt-1.5">
          <PixelsField
            name="캔버스 너비"
            icon="W"
            value={canvasSize.width}
            onChange={(width) => customize({ ...canvasSize, width })}
          />
          <PixelsField
            name="캔버스 높이"
            icon="H"
            value={canvasSize.height}
            onChange={(height) => customize({ ...canvasSize, height })}
          />
        </div>
      )}
    </>
  );
}

const RATIO_BOX_SIZE = 16;

function RatioBox({ width, height }: CanvasSize) {
  // The longer side fills the box and the other follows in proportion: 1920 by 1080 is drawn 16 by
  // 9, and 1080 by 1920 is drawn 9 by 16.
  const scale = RATIO_BOX_SIZE / Math.max(width, height);
  return (
    <span
      className="rounded-[2px] border-[1.5px] border-current"
      style={{ width: width * scale, height: height * scale }}
    />
  );
}

interface SizeRowProps {
  icon: ReactNode;
  label: string;
  isSelected: boolean;
  onSelect: () => void;
}

const SizeRow = ({ icon, label, isSelected, onSelect }: SizeRowProps) => (
  <button
    type="button"
    aria-pressed={isSelected}
    className={cn(
      'flex h-8 cursor-pointer items-center gap-2.5 rounded-md px-2 text-sm outline-none hover:bg-accent focus-visible:ring-2 focus-visible:ring-ring',
      isSelected && 'bg-accent',
    )}
    onClick={onSelect}
  >
    <span className="flex size-4 items-center justify-center">{icon}</span>
    <span className="flex-1 text-left">{label}</span>
    {isSelected && <Check className="size-4 text-primary" />}
  </button>
);

interface PixelsFieldProps {
  name: string;
  icon: string;
  /**
   * The size in the settings, which stays the same while digits are typed.
   */
  value: number;
  onChange: (value: number) => void;
}

/** The film changes its size when the field is left, not with every digit. */
function PixelsField({ name, icon, value, onChange }: PixelsFieldProps) {
  // The number to hand over when editing ends. It is a ref so that onCommit reads the latest one
  // without waiting for a render.
  const pending = useRef(value);
  const {
    displayValue,
    onFocus,
    onChange: onType,
    onBlur,
  } = usePropertyDraft({
    displayValue: String(value),
    parse: parsePixels,
    // Starts again from the current size, which may have changed since the last edit through a
    // preset or undo. Otherwise leaving the field untouched could write back an old number.
    onStartEditing: () => {
      pending.current = value;
    },
    // Typing moves the ref alone; the settings and the history stay as they are.
    onPreview: (pixels: number) => {
      pending.current = pixels;
    },
    // Turning 1920 into 1280 digit by digit ends in one onChange(1280). If the number ends where
    // it began, nothing is called and no step is made.
    onCommit: () => {
      if (pending.current !== value) onChange(pending.current);
    },
  });
  return (
    <NumberField
      aria-label={name}
      icon={icon}
      value={displayValue}
      {...{ onFocus, onBlur }}
      onChange={onType}
    />
  );
}
