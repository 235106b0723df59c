/** The panel's controls, each bound to its fields of the grade. */
import { useState } from 'react';
import { cn } from '../../../lib/cn.ts';
import { type Curve, serializeCurve } from '../../../model/color/curves.ts';
import {
  type CorvelaFieldOf,
  type CorvelaValues,
  getCorvelaParam,
  HSL_CURVES,
  NEUTRAL_TINT,
  WHEELS,
} from '../../../model/color/grade.ts';
import { CORVELA_KEY } from '../../../model/params/color-params.ts';
import { Button } from '../../../ui/button.tsx';
import { ColorPicker } from '../../../ui/color-picker.tsx';
import { PropertyParamField } from '../fields/param-field.tsx';
import { PropRow } from '../fields/prop-row.tsx';
import { ColorWheel } from './color-wheel.tsx';
import { CurveEditor } from './curve-editor.tsx';
import { CorvelaLutPicker } from './lut-picker.tsx';
import { CorvelaSlider, type CorvelaSliderProps } from './slider.tsx';
import { type CorvelaWriter, useRunningValue } from './writer.ts';

export interface Grade {
  values: CorvelaValues;
  writer: CorvelaWriter;
}

type Bound<Field> = Grade & { field: Field };

export type SliderLook = Partial<Pick<CorvelaSliderProps, 'label' | 'gradient' | 'suffix'>>;

export function SliderRow({ field, values, writer, ...look }: Bound<CorvelaFieldOf<number>> & SliderLook) {
  const { key, label, min = 0, max = 100, step, default: defaultValue } = getCorvelaParam(field);
  return (
    <CorvelaSlider
      {...{ label, min, max, step, ...look }}
      value={values[field]}
      defaultValue={Number(defaultValue)}
      onPreview={(value) => writer.preview({ [key]: value })}
      onCommit={writer.commit}
    />
  );
}

export function ChoiceRow({ field, values, writer }: Bound<'look' | 'hslShowMask'>) {
  const param = getCorvelaParam(field);
  return (
    <PropertyParamField
      param={param}
      value={values[field]}
      onPreview={(value) => writer.preview({ [param.key]: value })}
      onCommit={writer.commit}
    />
  );
}

export function LutRow({ field, values, writer }: Bound<'inputLut' | 'lookLut'>) {
  const { key, label } = getCorvelaParam(field);
  return (
    <CorvelaLutPicker label={label} value={values[field]} onChange={(ref) => writer.set({ [key]: ref })} />
  );
}

/** A tint has no opacity. */
const toTint = (digits: string) => `#${digits.slice(0, 6).toLowerCase()}`;

export function CorvelaTintRow({ field, values, writer }: Bound<'shadowTint' | 'highlightTint'>) {
  const { key, label } = getCorvelaParam(field);
  const [tint, preview] = useRunningValue(values[field], (value) => writer.preview({ [key]: value }));
  const none = (
    <Button
      variant="text"
      className="text-muted-foreground text-xs"
      title="중간 회색(없음)으로"
      onClick={() => writer.set({ [key]: NEUTRAL_TINT })}
    >
      없음
    </Button>
  );
  return (
    <PropRow label={label} trailing={none}>
      <ColorPicker
        value={tint.trim().replace('#', '').toUpperCase()}
        onChange={(digits) => preview(toTint(digits))}
        onChangeEnd={(digits) => writer.set({ [key]: toTint(digits) })}
      />
    </PropRow>
  );
}

const bindCurve = ({ field, values, writer }: Bound<CorvelaFieldOf<Curve>>) => ({
  points: values[field],
  onPreview: (points: Curve) => writer.preview({ [CORVELA_KEY[field]]: serializeCurve(points) }),
  onCommit: writer.commit,
});

const CURVE_CHANNELS = [
  { field: 'curveLuma', name: '루마', color: '#ffffff' },
  { field: 'curveRed', name: '빨강', color: 'rgb(230, 70, 70)' },
  { field: 'curveGreen', name: '초록', color: 'rgb(80, 200, 90)' },
  { field: 'curveBlue', name: '파랑', color: 'rgb(80, 130, 250)' },
] as const;

export function ToneCurves(grade: Grade) {
  const [{ field, color }, setChannel] = useState<(typeof CURVE_CHANNELS)[number]>(CURVE_CHANNELS[0]);
  return (
    <>
      <div className="flex justify-center gap-3 py-1">
        {CURVE_CHANNELS.map((channel) => (
          <button
            key={channel.field}
            type="button"
            title={channel.name}
            aria-label={channel.name}
            aria-pressed={channel.field === field}
            className={cn(
              'size-4 cursor-pointer rounded-full border border-black/25 outline-offset-2',
              channel.field === field && 'outline-2 outline-primary',
            )}
            style={{ background: channel.color }}
            onClick={() => setChannel(channel)}
          />
        ))}
      </div>
      <CurveEditor key={field} color={color} {...bindCurve({ ...grade, field })} />
    </>
  );
}

export const HslCurves = (grade: Grade) =>
  HSL_CURVES.map((field) => (
    <div key={field} className="flex flex-col gap-1 pb-1">
      <span className="text-muted-foreground text-xs">{getCorvelaParam(field).label}</span>
      <CurveEditor hue color="#ffffff" {...bindCurve({ ...grade, field })} />
    </div>
  ));

const WHEEL_LABELS = { wheelShadows: '섀도', wheelMidtones: '미드톤', wheelHighlights: '하이라이트' };

export const Wheels = ({ values, writer }: Grade) => (
  <div className="flex gap-2 pt-1">
    {WHEELS.map((wheel) => (
      <ColorWheel
        key={wheel}
        label={WHEEL_LABELS[wheel]}
        value={values[wheel]}
        lightness={values[`${wheel}L`]}
        onPreview={([x, y]) =>
          writer.preview({ [CORVELA_KEY[`${wheel}X`]]: x, [CORVELA_KEY[`${wheel}Y`]]: y })
        }
        onPreviewLightness={(lightness) => writer.preview({ [CORVELA_KEY[`${wheel}L`]]: lightness })}
        onCommit={writer.commit}
      />
    ))}
  </div>
);
