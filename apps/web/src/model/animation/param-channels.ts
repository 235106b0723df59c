/** How the value of a parameter is checked and spread over channels. */
import { snapToStep } from '../../lib/numbers.ts';
import type { ParamDefinition, ParamType, ParamValue } from '../params/types.ts';
import { parseColorToLinearRgba } from './colors.ts';
import type { ChannelComponent, ChannelLayout } from './types.ts';

const scalar = (key: string): ChannelComponent => ({
  key,
  valueKind: 'scalar',
  defaultInterpolation: 'linear',
});

const DISCRETE: ChannelLayout = {
  kind: 'leaf',
  component: { key: 'value', valueKind: 'discrete', defaultInterpolation: 'hold' },
};

const LAYOUTS: Readonly<Record<ParamType, ChannelLayout>> = {
  number: { kind: 'leaf', component: scalar('value') },
  color: {
    kind: 'composite',
    components: ['r', 'g', 'b', 'a'].map(scalar),
    decompose: (color) => {
      const rgba = parseColorToLinearRgba({ color });
      return rgba && { ...rgba };
    },
  },
  boolean: DISCRETE,
  select: DISCRETE,
  text: DISCRETE,
  font: DISCRETE,
};

export const getParamChannelLayout = ({ param }: { param: ParamDefinition }): ChannelLayout =>
  param.channels ?? LAYOUTS[param.type];

/** Range and step are in shown units, the value is as stored. */
function limitNumber(param: ParamDefinition, value: number): number {
  const { displayMultiplier: shown = 1, step = 0 } = param;
  const { min = Number.NEGATIVE_INFINITY, max = Number.POSITIVE_INFINITY } = param;
  return Math.min(max / shown, Math.max(min / shown, snapToStep({ value, step: step / shown })));
}

/** The value made valid for the parameter, or null when it is none. */
export function coerceParamValue(input: { param: ParamDefinition; value: unknown }): ParamValue | null {
  const { param, value } = input;
  switch (param.type) {
    case 'number':
      return typeof value === 'number' && !Number.isNaN(value) ? limitNumber(param, value) : null;
    case 'boolean':
      return typeof value === 'boolean' ? value : null;
    case 'select':
      return param.options?.find((option) => option.value === value)?.value ?? null;
    default:
      return typeof value === 'string' ? value : null;
  }
}
