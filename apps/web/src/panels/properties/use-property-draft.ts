import { type ChangeEvent, type FocusEvent, useState } from 'react';
import { evaluateMathExpression } from '../../lib/math-expression.ts';
import { looksLikeExpression } from './fields/display.ts';

interface PropertyDraft<Value> {
  /** The value as text, while nobody is typing. */
  displayValue: string;
  parse: (text: string) => Value | null;
  onPreview: (value: Value) => void;
  onCommit: () => void;
  onStartEditing?: () => void;
  supportsExpressions?: boolean;
}

type Field = HTMLInputElement | HTMLTextAreaElement;

/** Keeps the text of a field while it is typed; what can be read of it is shown at once, and kept at the end. */
export function usePropertyDraft<Value>(input: PropertyDraft<Value>) {
  const { displayValue, parse, onPreview, onCommit, onStartEditing, supportsExpressions = true } = input;
  const [draft, setDraft] = useState<string | null>(null);

  const preview = (text: string) => {
    const value = parse(text);
    if (value !== null) onPreview(value);
  };
  return {
    displayValue: draft ?? displayValue,
    scrubTo: (value: number) => preview(String(value)),
    commitScrub: onCommit,
    onFocus: () => {
      setDraft(displayValue);
      onStartEditing?.();
    },
    onChange: ({ target }: ChangeEvent<Field>) => {
      setDraft(target.value);
      preview(target.value);
    },
    onBlur: ({ target }: FocusEvent<Field>) => {
      const isExpression = supportsExpressions && looksLikeExpression(target.value.trim());
      const result = isExpression ? evaluateMathExpression({ input: target.value }) : null;
      if (result !== null) preview(String(result));
      onCommit();
      setDraft(null);
    },
  };
}
