/*
 * Picks the control for a parameter by its type and sets it in a labelled row, with keyframe
 * buttons where they apply. Whatever the control, changes leave by the same two calls: `onPreview`
 * carries a value, and `onCommit` keeps the last one previewed. Numbers are converted between
 * stored and shown units on the way, and controls that change in one action send both calls
 * through `choose`.
 */
import { type ReactNode, useState } from 'react';
import type { ParamDefinition, ParamType, ParamValue } from '../../../model/params/types.ts';
import { ColorPicker } from '../../../ui/color-picker.tsx';
import { SectionField } from '../../../ui/section.tsx';
import { Select, SelectContent, SelectItem, SelectTrigger, SelectValue } from '../../../ui/select.tsx';
import { Switch } from '../../../ui/switch.tsx';
import { displaySpecFor, formatDisplay, parseDisplay } from './display.ts';
import { FontPicker } from './font-picker.tsx';
import { type KeyframeControl, KeyframeControls } from './keyframe-controls.tsx';
import { PropRow } from './prop-row.tsx';
import { SCRUB_HINT, ScrubValue } from './scrub-value.tsx';
import { TextField } from './text-field.tsx';

interface ParamControlProps {
  param: ParamDefinition;
  value: ParamValue;
  /** Shows a value on the way; the last one before `onCommit` is kept. */
  onPreview: (value: ParamValue) => void;
  onCommit: () => void;
}

interface NumberParamValueProps extends Omit<ParamControlProps, 'value'> {
  /** In stored units, as what `onPreview` gets. */
  value: number;
  axis?: string;
}

/**
 * Everything handed to `ScrubValue` is in shown units, and only `onPreview` converts back. An
 * opacity stored as 0.5 goes in as 50, and a typed 75 comes out as 0.75.
 */
export function NumberParamValue({ param, value, onPreview, onCommit, axis }: NumberParamValueProps) {
  const spec = displaySpecFor({ param });
  return (
    <ScrubValue
      value={value * spec.multiplier}
      format={(shown) => formatDisplay({ value: shown, spec })}
      suffix={spec.suffix}
      axis={axis}
      stepPerPixel={spec.stepPerPixel}
      parse={(text) => parseDisplay({ text, param, spec })}
      onPreview={(shown) => onPreview(shown / spec.multiplier)}
      onCommit={onCommit}
      title={`${param.label} — ${SCRUB_HINT}`}
    />
  );
}

function ColorParamValue({ value, onPreview, onCommit }: ParamControlProps) {
  // The digits picked since the last commit, without "#". Null means that nothing has been changed
  // yet.
  const [picked, setPicked] = useState<string | null>(null);
  // The picker works with bare upper-case digits, so a stored "#ff8800" is shown as "FF8800".
  const shown = (picked ?? String(value)).replace(/^#/, '').toUpperCase();
  // The same colour may be typed again.
  const isUntouched = (digits: string) => picked === null && digits.toUpperCase() === shown;
  return (
    <ColorPicker
      value={shown}
      onChange={(digits) => {
        // Repeating the stored colour before any other pick sends no preview. After another pick
        // it does count, because `picked` is no longer null and the preview has to return to the
        // old colour.
        if (isUntouched(digits)) return;
        setPicked(digits);
        onPreview(`#${digits}`);
      }}
      onChangeEnd={(digits) => {
        if (isUntouched(digits)) return;
        // `onCommit` takes no value, so the final digits are previewed first to make them the ones
        // that are kept.
        onPreview(`#${digits}`);
        onCommit();
        // From here on the colour shown comes from `value` again, and the next edit starts
        // untouched.
        setPicked(null);
      }}
    />
  );
}

/** For what changes in one action. */
const choose = ({ onPreview, onCommit }: ParamControlProps, value: ParamValue) => {
  // The order matters: a commit keeps the last preview, so the value has to be sent before it.
  onPreview(value);
  onCommit();
};

/**
 * The `Record` over `ParamType` makes the type checker ask for an entry here whenever a type is
 * added.
 */
const CONTROLS: Readonly<Record<ParamType, (props: ParamControlProps) => ReactNode>> = {
  // Stored values are a union of types, so each entry converts to the one that its control takes.
  number: (props) => <NumberParamValue {...props} value={Number(props.value)} />,
  boolean: (props) => (
    <Switch checked={Boolean(props.value)} onCheckedChange={(isOn) => choose(props, isOn)} />
  ),
  select: (props) => (
    <Select value={String(props.value)} onValueChange={(value) => choose(props, value)}>
      <SelectTrigger className="w-full">
        <SelectValue />
      </SelectTrigger>
      <SelectContent>
        {props.param.options?.map(({ value, label }) => (
          <SelectItem key={value} value={value}>
            {label}
          </SelectItem>
        ))}
      </SelectContent>
    </Select>
  ),
  color: (props) => <ColorParamValue {...props} />,
  font: (props) => (
    <FontPicker
      defaultValue={String(props.value)}
      onValueChange={(family) => {
        props.onCommit(); // what was typed while the font loaded is a step of its own
        choose(props, family);
      }}
    />
  ),
  text: ({ value, ...props }) => <TextField {...props} value={String(value)} />,
};

/** The control alone, without a label. */
export const ParamControl = (props: ParamControlProps) => CONTROLS[props.param.type](props);

/** A switch leaves room for a long label. */
const SWITCH_ROW = 'grid-cols-[auto_minmax(2.25rem,1fr)_auto] *:first:min-w-[max(4rem,33cqw)]';

/** One value of a clip, effect or graphic, with the control that its type asks for. */
export function PropertyParamField({
  keyframe,
  ...props
}: ParamControlProps & { keyframe?: KeyframeControl }) {
  const { label, type, keyframable } = props.param;
  // A definition that leaves out `keyframable` counts as keyframable; only an explicit false hides
  // the buttons.
  const controls = keyframe && keyframable !== false && <KeyframeControls {...{ label, keyframe }} />;
  const control = <ParamControl {...props} />;
  // Text takes a field of its own with the keyframe buttons before the label, not the three-column
  // row used below.
  if (type === 'text') {
    return (
      <SectionField label={label} beforeLabel={controls}>
        {control}
      </SectionField>
    );
  }
  return (
    <PropRow label={label} trailing={controls} className={type === 'boolean' ? SWITCH_ROW : undefined}>
      {control}
    </PropRow>
  );
}
