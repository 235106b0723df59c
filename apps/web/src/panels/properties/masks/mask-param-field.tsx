import type { ReactNode } from 'react';
import { clamp, formatNumberForDisplay, getFractionDigitsForStep, snapToStep } from '../../../lib/numbers.ts';
import type { ParamDefinition } from '../../../model/params/types.ts';
import { NumberField } from '../../../ui/number-field.tsx';
import { usePropertyDraft } from '../use-property-draft.ts';

/** `factor` turns a stored value into the shown one, in whose units the rest is given. */
function getShownRange({ unit, displayMultiplier = 1, min = -Infinity, max, step = 1 }: ParamDefinition) {
  if (unit === 'percent') return { factor: 100 / (max ?? 1), min: 0, max: 100, step: 1 };
  return { factor: displayMultiplier, min, max: max ?? Infinity, step };
}

interface MaskParamFieldProps {
  param: ParamDefinition;
  value: number;
  /** The value is dragged by it. */
  icon: ReactNode;
  onPreview: (value: number) => void;
  onCommit: () => void;
  onDiscard: () => void;
}

export function MaskParamField({ param, value, icon, onPreview, onCommit, onDiscard }: MaskParamFieldProps) {
  const { factor, step, ...range } = getShownRange(param);
  const parse = (text: string) => {
    const typed = Number.parseFloat(text);
    return Number.isFinite(typed)
      ? clamp({ value: snapToStep({ value: typed, step }), ...range }) / factor
      : null;
  };
  const draft = usePropertyDraft({
    displayValue: formatNumberForDisplay({
      value: value * factor,
      maxFractionDigits: getFractionDigitsForStep({ step }),
    }),
    parse,
    onPreview,
    onCommit,
  });
  return (
    <NumberField
      aria-label={param.label}
      icon={icon}
      value={draft.displayValue}
      dragSensitivity="slow"
      scrubClamp={range}
      onScrub={draft.scrubTo}
      onScrubEnd={draft.commitScrub}
      onFocus={draft.onFocus}
      onChange={(event) => {
        draft.onChange(event);
        // Also takes back the digits that were typed on the way to it.
        if (parse(event.target.value) === null) onDiscard();
      }}
      onBlur={draft.onBlur}
    />
  );
}
