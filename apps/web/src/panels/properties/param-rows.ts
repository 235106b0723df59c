import type { ParamDefinition } from '../../model/params/types.ts';

export type ParamRow =
  | { readonly kind: 'single'; readonly param: ParamDefinition }
  | {
      readonly kind: 'pair';
      readonly label: string;
      readonly x: ParamDefinition;
      readonly y: ParamDefinition;
    };

/** "position.X" finds "position.Y", "sizex" finds "sizey". */
const twinKeyOf = (key: string) => /[Xx]$/.test(key) && key.slice(0, -1) + (key.endsWith('X') ? 'Y' : 'y');

/** Puts a number for the x axis and its twin for the y axis into one row. */
export function groupParamRows({ params }: { params: readonly ParamDefinition[] }): ParamRow[] {
  const placed = new Set<string>();
  return params.flatMap((param): ParamRow[] => {
    if (placed.has(param.key)) return [];
    placed.add(param.key);
    const twinKey = param.type === 'number' && twinKeyOf(param.key);
    const y = params.find(({ key, type }) => key === twinKey && type === 'number' && !placed.has(key));
    if (!y) return [{ kind: 'single', param }];
    placed.add(y.key);
    const label = param.label.trimEnd().replace(/x$/i, '').trim();
    return [{ kind: 'pair', label, x: param, y }];
  });
}
