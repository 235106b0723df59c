import { ALargeSmall, Expand, Feather, RotateCw } from 'lucide-react';
import type { ReactNode } from 'react';
import { DEFAULTS } from '../../../model/elements/defaults.ts';
import type { MaskDefinition, MaskSizeMode, StoredMaskParams } from '../../../model/masks/types.ts';
import type { ParamDefinition, ParamValue } from '../../../model/params/types.ts';
import { FmTextHeightIcon, FmTextWidthIcon } from '../../../ui/icons.tsx';
import { SectionField } from '../../../ui/section.tsx';
import { ParamControl } from '../fields/param-field.tsx';
import { MaskParamField } from './mask-param-field.tsx';

/** What a text mask keeps without listing it in its definition. */
const TEXT_PARAMS: readonly ParamDefinition[] = [
  { key: 'content', label: '내용', type: 'text', default: '' },
  { key: 'fontFamily', label: '글꼴', type: 'font', default: '' },
  {
    key: 'letterSpacing',
    label: '자간',
    type: 'number',
    default: DEFAULTS.text.letterSpacing,
    min: -100,
    max: 500,
    step: 1,
  },
  {
    key: 'lineHeight',
    label: '줄 간격',
    type: 'number',
    default: DEFAULTS.text.lineHeight,
    min: 0.1,
    max: 10,
    step: 0.1,
  },
];

/** Fields side by side under one label: their keys, and for numbers the mark by which they are dragged. */
interface Row {
  readonly label: string;
  readonly fields: Readonly<Record<string, ReactNode>>;
}

const TEXT_ROWS: readonly Row[] = [
  { label: '내용', fields: { content: null } },
  { label: '글꼴', fields: { fontFamily: null } },
  { label: '크기', fields: { fontSize: <ALargeSmall /> } },
  { label: '간격', fields: { letterSpacing: <FmTextWidthIcon />, lineHeight: <FmTextHeightIcon /> } },
];

const SIZE_ROWS: Readonly<Record<MaskSizeMode, Row | false>> = {
  'width-height': { label: '크기', fields: { width: 'W', height: 'H' } },
  'height-only': { label: '높이', fields: { height: 'H' } },
  'width-only': { label: '너비', fields: { width: 'W' } },
  uniform: { label: '크기', fields: { scale: 'S' } },
  none: false,
};

function listRows({ type, features }: MaskDefinition): Row[] {
  const isText = type === 'text';
  const rows: (Row | false)[] = [
    ...(isText ? TEXT_ROWS : []),
    features.hasPosition && { label: '위치', fields: { centerX: 'X', centerY: 'Y' } },
    isText ? { label: '크기', fields: { scale: <Expand /> } } : SIZE_ROWS[features.sizeMode],
    features.hasRotation && { label: '회전', fields: { rotation: <RotateCw /> } },
    { label: '페더', fields: { feather: <Feather /> } },
  ];
  return rows.filter((row) => row !== false);
}

interface MaskShapeFieldsProps {
  definition: MaskDefinition;
  /** Complete. */
  params: StoredMaskParams;
  previewParam: (key: string, value: ParamValue) => void;
  onCommit: () => void;
  onDiscard: () => void;
}

/** The values of one mask, as far as its type has them. */
export function MaskShapeFields({
  definition,
  params,
  previewParam,
  onCommit,
  onDiscard,
}: MaskShapeFieldsProps) {
  const field = (key: string, icon?: ReactNode) => {
    const param = [...definition.params, ...TEXT_PARAMS].find((one) => one.key === key);
    const value = params[key];
    if (!param || value === undefined || typeof value === 'object') return null;
    const edit = { param, onPreview: (next: ParamValue) => previewParam(key, next), onCommit };
    if (typeof value !== 'number') return <ParamControl key={key} {...edit} value={value} />;
    return <MaskParamField key={key} {...edit} {...{ value, icon, onDiscard }} />;
  };
  return (
    <>
      {listRows(definition).map(({ label, fields }) => (
        <SectionField key={Object.keys(fields).join()} label={label}>
          <div className="flex gap-2 *:min-w-0 *:flex-1">
            {Object.entries(fields).map(([key, icon]) => field(key, icon))}
          </div>
        </SectionField>
      ))}
      <SectionField label="테두리">
        <div className="flex flex-wrap items-center gap-2 *:flex-1 *:basis-24">
          {field('strokeWidth', 'W')}
          {field('strokeColor')}
        </div>
        {field('strokeAlign')}
      </SectionField>
    </>
  );
}
