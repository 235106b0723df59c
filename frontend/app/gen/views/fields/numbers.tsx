import { useState } from 'react';
import { markedDuration } from '../../rules/models.ts';
import type { FieldProps } from './field.ts';

export function Stepper({ control: { min = 1, max = 4 }, value, set }: FieldProps) {
  const count = Number(value) || 1;
  return (
    <div className="flex h-8 items-stretch self-start rounded-md border border-line">
      <button className="btn py-0" type="button" onClick={() => set(Math.max(min, count - 1))}>
        −
      </button>
      <output className="w-7 self-center text-center tabular-nums">{count}</output>
      <button className="btn py-0" type="button" onClick={() => set(Math.min(max, count + 1))}>
        +
      </button>
    </div>
  );
}

export const SeedBox = ({ control, value, set }: FieldProps) => (
  <input
    className="field h-8 py-0"
    type="number"
    aria-label={control.label}
    placeholder="비우면 랜덤"
    value={String(value ?? '')}
    onChange={({ target }) => set(target.value && Number(target.value))}
  />
);

export function DurationButtons({ control, value, set, durations = [] }: FieldProps) {
  const marked = markedDuration(durations, value, control.default);
  return (
    <div className="flex flex-wrap gap-1.5">
      {durations.map((seconds) => (
        <button
          key={seconds}
          className="chip"
          type="button"
          aria-pressed={seconds === marked}
          onClick={() => set(seconds)}
        >
          {seconds}초
        </button>
      ))}
    </div>
  );
}

interface NumberBoxProps {
  label: string;
  min: number | undefined;
  max: number | undefined;
  step: number;
  value: number;
  set: (value: number) => void;
  clamp: (value: number) => number;
}

/** Limits are applied on leaving only: on the way to 25, a 2 below the least must be typable. */
function NumberBox({ label, value, set, clamp, ...range }: NumberBoxProps) {
  const [typed, setTyped] = useState<string>();
  return (
    <input
      {...range}
      className="field h-8 w-18 shrink-0 px-2 py-0"
      type="number"
      aria-label={label}
      value={typed ?? value}
      onChange={({ target }) => {
        setTyped(target.value);
        if (Number.isFinite(target.valueAsNumber)) set(target.valueAsNumber);
      }}
      onBlur={() => {
        set(clamp(value));
        setTyped(undefined);
      }}
    />
  );
}

export function Slider({ control: { type, label, min, max, default: preset }, value, set }: FieldProps) {
  const range = { min, max, step: type === 'int' ? 1 : 0.5 };
  const shown = Number(value ?? preset ?? min ?? 0);
  const clamp = (number: number) => Math.min(max ?? Infinity, Math.max(min ?? -Infinity, number));
  return (
    <div className="flex items-start gap-3">
      <div className="flex min-w-0 flex-1 flex-col">
        <input
          {...range}
          type="range"
          aria-label={label}
          value={clamp(shown)}
          onChange={({ target }) => set(target.valueAsNumber)}
        />
        <div className="flex justify-between text-xs text-soft">
          <span>{min}</span>
          <span>{max}</span>
        </div>
      </div>
      <NumberBox {...range} label={label} value={shown} set={set} clamp={clamp} />
    </div>
  );
}
