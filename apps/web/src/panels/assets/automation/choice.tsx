/*
 * A labelled drop-down over a fixed record of names, whose keys are the values and whose type
 * carries through to the change handler.
 */
import { Select, SelectContent, SelectItem, SelectTrigger, SelectValue } from '../../../ui/select.tsx';

interface ChoiceProps<Value extends string> {
  label: string;
  /** What each value is called, in the order of the list. */
  names: Readonly<Record<Value, string>>;
  value: Value;
  onChange: (value: Value) => void;
  placeholder?: string;
}

export function Choice<Value extends string>({
  label,
  names,
  value,
  onChange,
  placeholder,
}: ChoiceProps<Value>) {
  // The list hands back a plain string. The check that it is a key of names backs the cast, and
  // anything else is dropped without calling onChange.
  return (
    <Select value={value} onValueChange={(chosen) => chosen in names && onChange(chosen as Value)}>
      <SelectTrigger className="w-full" aria-label={label}>
        <SelectValue placeholder={placeholder} />
      </SelectTrigger>
      <SelectContent>
        {Object.entries<string>(names).map(([one, name]) => (
          <SelectItem key={one} value={one}>
            {name}
          </SelectItem>
        ))}
      </SelectContent>
    </Select>
  );
}
