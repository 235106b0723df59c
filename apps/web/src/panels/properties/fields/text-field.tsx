/*
 * Edits a text value in a textarea, showing a local draft over the stored value until the field is
 * left. Finished input goes to `useTypedEdit`, which previews it and commits on blur.
 */
import { useRef, useState } from 'react';
import { Textarea } from '../../../ui/input.tsx';
import { useTypedEdit } from './use-typed-edit.ts';

interface TextFieldProps {
  value: string;
  onPreview: (value: string) => void;
  onCommit: () => void;
}

/** Several lines of text. What an input method is still composing is shown here only. */
export function TextField({ value, onPreview, onCommit }: TextFieldProps) {
  const [draft, setDraft] = useState<string | null>(null);
  const field = useRef<HTMLTextAreaElement>(null);
  const isComposing = useRef(false);
  const edit = useTypedEdit({ field, onPreview, onCommit });

  return (
    <Textarea
      ref={field}
      value={draft ?? value}
      onChange={({ target }) => {
        setDraft(target.value);
        if (!isComposing.current) edit.type(target.value);
      }}
      onCompositionStart={() => {
        isComposing.current = true;
      }}
      onCompositionEnd={({ currentTarget }) => {
        // Changes were held back during composition, so the composed text is sent here in one go.
        isComposing.current = false;
        edit.type(currentTarget.value);
      }}
      onBlur={() => {
        // Resets the flag so that the next edit is not held back.
        isComposing.current = false;
        edit.finish();
        // Without a draft, later changes to `value` show again.
        setDraft(null);
      }}
    />
  );
}
