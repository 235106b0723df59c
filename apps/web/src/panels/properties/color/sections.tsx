/** What the panel holds, from top to bottom. Labels, ranges and defaults are those of the params. */
import type { ReactNode } from 'react';
import type { CorvelaFieldOf } from '../../../model/color/grade.ts';
import {
  ChoiceRow,
  CorvelaTintRow,
  type Grade,
  HslCurves,
  LutRow,
  type SliderLook,
  SliderRow,
  ToneCurves,
  Wheels,
} from './rows.tsx';

type Row = (grade: Grade) => ReactNode;

const CorvelaSub = ({ children }: { children: string }) => (
  <h4 className="pt-2 font-semibold text-xs">{children}</h4>
);

const sub =
  (title: string): Row =>
  () => <CorvelaSub>{title}</CorvelaSub>;
const slider =
  (field: CorvelaFieldOf<number>, look?: SliderLook): Row =>
  (grade) => <SliderRow {...{ field, ...grade, ...look }} />;
const sliders = (...fields: CorvelaFieldOf<number>[]) => fields.map((field) => slider(field));

const HUE = { gradient: 'hue', suffix: '°' } as const;

/** By their switches. */
export const SECTIONS: Readonly<Record<CorvelaFieldOf<boolean>, readonly Row[]>> = {
  basicOn: [
    (grade) => <LutRow field="inputLut" {...grade} />,
    sub('색상'),
    slider('temperature', { gradient: 'temp' }),
    slider('tint', { gradient: 'tint' }),
    slider('saturation'),
    sub('빛'),
    ...sliders('exposure', 'contrast', 'highlights', 'shadows', 'whites', 'blacks'),
  ],
  creativeOn: [
    (grade) => <ChoiceRow field="look" {...grade} />,
    (grade) => <LutRow field="lookLut" {...grade} />,
    slider('lookIntensity'),
    sub('조정'),
    ...sliders('fadedFilm', 'sharpen', 'vibrance', 'creativeSat'),
    sub('틴트'),
    (grade) => <CorvelaTintRow field="shadowTint" {...grade} />,
    (grade) => <CorvelaTintRow field="highlightTint" {...grade} />,
  ],
  curvesOn: [sub('RGB 커브'), ToneCurves, sub('색상 채도 커브'), HslCurves],
  wheelsOn: [
    Wheels,
    sub('컬러 매치'),
    () => (
      <p className="text-muted-foreground text-xs">
        비교 보기 · 매치 적용은 아직 안 옮겼어요 (기준 프레임을 따로 그려야 해서). 휠은 그대로 써요.
      </p>
    ),
  ],
  hslOn: [
    sub('키'),
    slider('hslHue', { ...HUE, label: '색상' }),
    slider('hslHueRange', { suffix: '°' }),
    ...sliders('hslSatMin', 'hslLumaMin', 'hslLumaMax', 'hslSoft'),
    (grade) => <ChoiceRow field="hslShowMask" {...grade} />,
    sub('정제'),
    ...sliders('hslDenoise', 'hslBlur'),
    sub('보정'),
    slider('hslTemp', { gradient: 'temp' }),
    slider('hslTint', { gradient: 'tint' }),
    slider('hslSat'),
    slider('hslHueShift', HUE),
  ],
  vignetteOn: sliders('vignetteAmount', 'vignetteMidpoint', 'vignetteRoundness', 'vignetteFeather'),
};
