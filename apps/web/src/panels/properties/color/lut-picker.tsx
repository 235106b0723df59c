import { useRef, useSyncExternalStore } from 'react';
import { toast } from 'sonner';
import { importLut, listLuts, lutLabel, lutRefOf, subscribeLuts } from '../../../storage/lut-library.ts';
import {
  Select,
  SelectContent,
  SelectItem,
  SelectSeparator,
  SelectTrigger,
  SelectValue,
} from '../../../ui/select.tsx';
import { PropRow } from '../fields/prop-row.tsx';

/** An entry can't have an empty value. */
const NONE = 'none';
const BROWSE = 'browse';

interface CorvelaLutPickerProps {
  label: string;
  /** A table's reference; empty for none. */
  value: string;
  onChange: (ref: string) => void;
}

export function CorvelaLutPicker({ label, value, onChange }: CorvelaLutPickerProps) {
  const luts = useSyncExternalStore(subscribeLuts, listLuts);
  const chooser = useRef<HTMLInputElement>(null);

  const take = async (file: File) => {
    try {
      const { ref, reused } = await importLut({ name: file.name, text: await file.text() });
      onChange(ref);
      toast.success(`${reused ? '이미 있던 LUT 를 골랐어요' : 'LUT 를 넣었어요'}: ${file.name}`);
    } catch (error) {
      toast.error(`LUT 를 못 읽었어요 — ${error instanceof Error ? error.message : error}`);
    }
  };

  return (
    <PropRow label={label}>
      <Select
        value={value || NONE}
        onValueChange={(choice) => {
          if (choice === BROWSE) chooser.current?.click();
          else onChange(choice === NONE ? '' : choice);
        }}
      >
        <SelectTrigger className="w-full">
          <SelectValue>{lutLabel(value)}</SelectValue>
        </SelectTrigger>
        <SelectContent>
          <SelectItem value={NONE}>없음</SelectItem>
          {luts.map((lut) => (
            <SelectItem key={lut.id} value={lutRefOf(lut)}>
              {lut.size3d ? `${lut.name} (${lut.size3d}³)` : lut.name}
            </SelectItem>
          ))}
          <SelectSeparator />
          <SelectItem value={BROWSE}>찾아보기… (.cube / .3dl)</SelectItem>
        </SelectContent>
      </Select>
      <input
        ref={chooser}
        type="file"
        accept=".cube,.3dl"
        hidden
        onChange={({ target }) => {
          const file = target.files?.[0];
          if (file) void take(file);
          target.value = '';
        }}
      />
    </PropRow>
  );
}
