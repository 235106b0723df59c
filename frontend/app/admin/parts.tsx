/** What the console's panels are built of. */
import type { ComponentProps, ReactNode } from 'react';
import { ErrorLine } from '../../lib/ui/error-line.tsx';
import { Spinner } from '../../lib/ui/spinner.tsx';
import type { Panel } from './panel.ts';

export function Card({ title, tools, children }: { title: string; tools?: ReactNode; children: ReactNode }) {
  return (
    <section className="card flex flex-col gap-3 p-5" aria-label={title}>
      <div className="flex flex-wrap items-center gap-2">
        <h2 className="mr-auto text-lg font-bold">{title}</h2>
        {tools}
      </div>
      {children}
    </section>
  );
}

export const Remark = ({ children }: { children: ReactNode }) => (
  <p className="text-sm leading-relaxed text-soft">{children}</p>
);

interface LoadedProps<Data> {
  panel: Panel<Data>;
  waiting?: ReactNode;
  children: (data: Data) => ReactNode;
}

/** A failed load is said in the place of what it should have brought, and never passes for an empty list. */
export function Loaded<Data>({
  panel: { data, failure, reload },
  waiting = <Spinner />,
  children,
}: LoadedProps<Data>) {
  const isStaleAndEmpty = failure && Array.isArray(data) && data.length === 0;
  return (
    <>
      <ErrorLine text={failure} onReload={reload} />
      {data === undefined || isStaleAndEmpty ? !failure && <div>{waiting}</div> : children(data)}
    </>
  );
}

export function Form({ onSubmit, children }: { onSubmit: () => unknown; children: ReactNode }) {
  return (
    <form
      className="flex flex-wrap items-end gap-2"
      // The panels and the service say in their own words what is wrong.
      noValidate
      onSubmit={(event) => {
        event.preventDefault();
        onSubmit();
      }}
    >
      {children}
    </form>
  );
}

type InputProps = Omit<ComponentProps<'input'>, 'onChange'> & { onChange?: (text: string) => void };

/** `className` sets the width. Without a label of its own it is named by its tooltip or placeholder. */
export function Input({
  label,
  className = 'min-w-32 flex-1',
  onChange,
  ...input
}: InputProps & { label?: string }) {
  return (
    <label className={`flex flex-col gap-1 ${className}`}>
      {label && <span className="text-sm text-soft">{label}</span>}
      <input
        className={`field py-1.5 read-only:bg-raised disabled:opacity-50 ${input.type === 'number' ? 'text-right tabular-nums' : ''}`}
        aria-label={label ?? input.title ?? input.placeholder}
        onChange={(event) => onChange?.(event.target.value)}
        {...input}
      />
    </label>
  );
}

export function TextBox({
  placeholder,
  value,
  onChange,
}: {
  placeholder: string;
  value: string;
  onChange: (text: string) => void;
}) {
  return (
    <textarea
      className="field"
      rows={3}
      placeholder={placeholder}
      aria-label={placeholder}
      value={value}
      onChange={(event) => onChange(event.target.value)}
    />
  );
}

export function Choices<Value extends string>({
  choices,
  value,
  onChange,
}: {
  choices: readonly (readonly [Value, string])[];
  value: Value;
  onChange: (value: Value) => void;
}) {
  return (
    <div className="flex gap-1.5">
      {choices.map(([one, label]) => (
        <button
          key={one}
          className="chip"
          type="button"
          aria-pressed={one === value}
          onClick={() => onChange(one)}
        >
          {label}
        </button>
      ))}
    </div>
  );
}

export const PeriodChoice = ({ days, onChange }: { days: number; onChange: (days: number) => void }) => (
  <select
    className="field w-auto py-1.5"
    aria-label="기간"
    value={days}
    onChange={(event) => onChange(Number(event.target.value))}
  >
    {[7, 30, 90].map((one) => (
      <option key={one} value={one}>
        최근 {one}일
      </option>
    ))}
  </select>
);

/** A small button in a row of a list. */
export function RowButton({ danger = false, ...button }: ComponentProps<'button'> & { danger?: boolean }) {
  return (
    <button
      className={`rounded-md border border-line px-2 py-0.5 text-sm whitespace-nowrap hover:bg-raised disabled:opacity-50 ${danger ? 'text-danger' : ''}`}
      type="button"
      {...button}
    />
  );
}

/** A list's row: a text, a quiet line below it, buttons beside. */
export function Entry({ text, line, children }: { text: string; line: string; children: ReactNode }) {
  return (
    <div className="flex items-center gap-2 border-t border-line pt-3">
      <div className="min-w-0 flex-1">
        <p className="wrap-anywhere whitespace-pre-wrap">{text}</p>
        <Remark>{line}</Remark>
      </div>
      {children}
    </div>
  );
}

export interface Column<Row> {
  readonly head: string;
  readonly cell: (row: Row) => ReactNode;
  /** Figures stand at the right, digit below digit. */
  readonly right?: boolean;
}

export function Table<Row>({
  columns,
  rows,
  empty = '',
}: {
  columns: readonly Column<Row>[];
  rows: readonly Row[];
  empty?: string;
}) {
  const aligned = ({ right }: Column<Row>) =>
    `px-2 py-1.5 ${right ? 'text-right whitespace-nowrap' : 'text-left'}`;
  return (
    <div className="min-h-0 overflow-auto">
      <table className="w-full tabular-nums">
        <thead className="sticky top-0 bg-panel text-sm whitespace-nowrap text-soft">
          <tr>
            {columns.map((column) => (
              <th key={column.head} className={`font-medium ${aligned(column)}`}>
                {column.head}
              </th>
            ))}
          </tr>
        </thead>
        <tbody>
          {rows.map((row, index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: calls have no id, and no cell keeps a state
            <tr key={index} className="border-t border-line">
              {columns.map((column) => (
                <td key={column.head} className={aligned(column)}>
                  {column.cell(row)}
                </td>
              ))}
            </tr>
          ))}
          {rows.length === 0 && (
            <tr className="border-t border-line">
              <td className="p-5 text-center text-soft" colSpan={columns.length}>
                {empty}
              </td>
            </tr>
          )}
        </tbody>
      </table>
    </div>
  );
}
