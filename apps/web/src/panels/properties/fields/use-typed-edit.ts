import { type RefObject, useEffect, useRef } from 'react';
import { useCommittedRef } from '../../../lib/use-committed-ref.ts';
import { endAtPressOutside } from '../../../ui/focus-lock.ts';

interface TypedEdit<Value> {
  /** The field; it may be gone already. */
  field: RefObject<HTMLElement | null>;
  onPreview: (value: Value) => void;
  onCommit: () => void;
}

/**
 * A value that is being typed. It is one change from the first key until the field is left: by Tab or Enter, by a
 * press on a surface that takes no focus, or because the field vanishes. A field that is left untouched changes
 * nothing.
 */
export function useTypedEdit<Value>({ field, onPreview, onCommit }: TypedEdit<Value>) {
  const latest = useCommittedRef({ onPreview, onCommit });
  const typed = useRef<{ readonly value: Value } | null>(null);

  useEffect(() => {
    const element = field.current;
    const stop = element && endAtPressOutside(element, () => element.blur());
    return () => {
      stop?.();
      if (typed.current) latest.current.onCommit(); // no blur is heard from a field that is taken away
      typed.current = null;
    };
  }, [field, latest]);

  return {
    type: (value: Value) => {
      typed.current = { value };
      latest.current.onPreview(value);
    },
    finish: () => {
      if (!typed.current) return;
      latest.current.onPreview(typed.current.value); // another edit may have ended the preview meanwhile
      typed.current = null;
      latest.current.onCommit();
    },
  };
}
