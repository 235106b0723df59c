import { createContext, useContext } from 'react';

/** The id of the label text of the field around a control. */
export const FieldLabelId = createContext<string | undefined>(undefined);

interface Named {
  readonly id?: string;
  readonly 'aria-label'?: string;
  readonly 'aria-labelledby'?: string;
}

/** Names a control by the field it stands in, unless its caller names it (a label may name it by its id). */
export function useFieldName(props: Named): { 'aria-labelledby'?: string } {
  const labelId = useContext(FieldLabelId);
  const isNamed = props.id || props['aria-label'] || props['aria-labelledby'];
  return labelId && !isNamed ? { 'aria-labelledby': labelId } : {};
}
