import { type ComponentType, useId } from 'react';
import type { ModelControl } from '../../../../lib/api/index.ts';
import type { FieldProps } from './field.ts';
import { DurationButtons, SeedBox, Slider, Stepper } from './numbers.tsx';
import { ImagePicker, ImagesPicker } from './pictures.tsx';
import { RatioTrack } from './ratio-track.tsx';

const STYLE_PRESETS: Readonly<Record<string, string>> = {
  photorealistic: '극사실주의',
  cinematic: '시네마틱',
  watercolor: '수채화',
  anime: '애니메이션',
  '3D render': '3D 렌더',
  'digital art': '디지털아트',
  abstract: '추상',
  cyberpunk: '사이버펑크',
};

function styleName(value: string): string {
  if (value === 'none') return '선택 안 함';
  return STYLE_PRESETS[value] ? `${STYLE_PRESETS[value]} (${value})` : value;
}

const TextBox = ({ control, value, set }: FieldProps) => (
  <textarea
    className="field"
    rows={2}
    aria-label={control.label}
    placeholder={control.label}
    value={String(value ?? '')}
    onChange={({ target }) => set(target.value)}
  />
);

function Select({ control: { key, label, options = [], default: preset }, value, set }: FieldProps) {
  return (
    <select
      className="field h-8 py-0"
      aria-label={label}
      value={String(value ?? preset ?? options[0])}
      onChange={({ target }) => set(options[target.selectedIndex])}
    >
      {options.map((option) => (
        <option key={option} value={option}>
          {key === 'style_preset' ? styleName(option) : option}
        </option>
      ))}
    </select>
  );
}

const CheckBox = ({ control, value, set }: FieldProps) => (
  <input
    className="my-1.5 size-5 self-start"
    type="checkbox"
    aria-label={control.label}
    checked={(value ?? control.default) === true}
    onChange={({ target }) => set(target.checked)}
  />
);

interface FieldKind {
  fits: (control: ModelControl, durations: readonly number[]) => boolean;
  Field: ComponentType<FieldProps>;
  wide?: boolean;
}

/** The first that fits a control draws it. */
const FIELD_KINDS: readonly FieldKind[] = [
  { fits: ({ type }) => type === 'text', Field: TextBox, wide: true },
  { fits: ({ type, key }) => type === 'enum' && key === 'aspect_ratio', Field: RatioTrack, wide: true },
  { fits: ({ type }) => type === 'enum', Field: Select },
  { fits: ({ type, key }) => type === 'int' && key === 'count', Field: Stepper },
  { fits: ({ type }) => type === 'bool', Field: CheckBox },
  { fits: ({ type, key }) => type === 'int' && key === 'seed', Field: SeedBox },
  { fits: ({ key }, durations) => key === 'duration' && durations.length > 0, Field: DurationButtons },
  { fits: ({ type }) => type === 'int' || type === 'float', Field: Slider },
  { fits: ({ type }) => type === 'image', Field: ImagePicker },
  { fits: ({ type }) => type === 'images', Field: ImagesPicker, wide: true },
];

export function OptionField(props: FieldProps) {
  const id = useId();
  const { control, durations = [] } = props;
  const kind = FIELD_KINDS.find(({ fits }) => fits(control, durations));
  if (!kind) return null;
  return (
    <fieldset
      className={`flex min-w-0 flex-col gap-1 ${kind.wide ? 'col-span-full' : ''}`}
      aria-labelledby={id}
    >
      <span id={id} className="text-sm">
        {control.label}
        {control.hint && <span className="text-soft"> ({control.hint})</span>}
      </span>
      <kind.Field {...props} />
    </fieldset>
  );
}
