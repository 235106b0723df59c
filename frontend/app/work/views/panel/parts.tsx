/** What the side panel's sections are made of. */
import { type ReactNode, useId } from 'react';
import { set } from '../../state/store.ts';

export const Hint = ({ children }: { children: ReactNode }) => (
  <p className="text-xs leading-relaxed wrap-anywhere text-soft">{children}</p>
);

export const Heading = ({ children }: { children: ReactNode }) => (
  <h3 className="text-xs font-semibold text-soft">{children}</h3>
);

/** The head of what stands in the editor's place while a node is being added. */
export function AddHead({ title }: { title: string }) {
  return (
    <div className="flex items-center justify-between">
      <h2 className="font-semibold">{title}</h2>
      <button
        className="btn-small"
        type="button"
        aria-label="닫기"
        onClick={() => set({ addList: undefined })}
      >
        ✕
      </button>
    </div>
  );
}

interface TextFieldProps {
  label: string;
  rows: number;
  value: string;
  placeholder?: string;
  maxLength?: number;
  onChange: (text: string) => void;
}

export function TextField({ label, onChange, ...field }: TextFieldProps) {
  const id = useId();
  return (
    <div className="flex flex-col gap-1">
      <label className="text-xs font-semibold text-soft" htmlFor={id}>
        {label}
      </label>
      <textarea
        id={id}
        className="field disabled:opacity-60"
        {...field}
        onChange={(event) => onChange(event.target.value)}
      />
    </div>
  );
}
