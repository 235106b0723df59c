import { type ChangeEvent, type FocusEvent, useEffect, useRef, useState } from 'react';
import { evaluateMathExpression } from '../../lib/math-expression.ts';
import { useCommittedRef } from '../../lib/use-committed-ref.ts';
import { looksLikeExpression } from './fields/display.ts';

interface PropertyDraft<Value> {
  /** The value as text, while nobody is typing. */
  displayValue: string;
  parse: (text: string) => Value | null;
  onPreview: (value: Value) => void;
  onCommit: () => void;
  onStartEditing?: () => void;
}

type Field = HTMLInputElement | HTMLTextAreaElement;

/** Keeps the text of a field while it is typed; what can be read of it is shown at once, and kept at the end. */
export function usePropertyDraft<Value>(input: PropertyDraft<Value>) {
  const { displayValue, parse, onPreview, onCommit, onStartEditing } = input;
  const [draft, setDraft] = useState<string | null>(null);

  const isUncommitted = useRef(false);
  const preview = (text: string) => {
    const value = parse(text);
    if (value === null) return;
    isUncommitted.current = true;
    onPreview(value);
  };
  const commit = () => {
    isUncommitted.current = false;
    onCommit();
  };
  // No blur is heard from a field that is taken away.
  const latestCommit = useCommittedRef(commit);
  useEffect(
    () => () => {
      if (isUncommitted.current) latestCommit.current();
    },
    [latestCommit],
  );

  return {
    displayValue: draft ?? displayValue,
    scrubTo: (value: number) => {
      setDraft(null); // the field may have the focus
      preview(String(value));
    },
    commitScrub: commit,
    onFocus: () => {
      setDraft(displayValue);
      onStartEditing?.();
    },
    onChange: ({ target }: ChangeEvent<Field>) => {
      setDraft(target.value);
      preview(target.value);
    },
    onBlur: ({ target }: FocusEvent<Field>) => {
      const isExpression = looksLikeExpression(target.value.trim());
      const result = isExpression ? evaluateMathExpression({ input: target.value }) : null;
      if (result !== null) preview(String(result));
      commit();
      setDraft(null);
    },
  };
}
