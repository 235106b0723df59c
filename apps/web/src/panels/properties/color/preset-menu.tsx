import { toast } from 'sonner';
import {
  CORVELA_PRESET_FOLDERS,
  CORVELA_PRESETS,
  presetToParamValues,
} from '../../../model/color/presets.ts';
import {
  Select,
  SelectContent,
  SelectGroup,
  SelectItem,
  SelectTrigger,
  SelectValue,
} from '../../../ui/select.tsx';
import type { CorvelaWriter } from './writer.ts';

/** It never shows a choice, so that the same preset can be chosen again. */
export function CorvelaPresetMenu({ writer }: { writer: CorvelaWriter }) {
  const apply = (name: string) => {
    const preset = CORVELA_PRESETS.find((one) => one.name === name);
    if (!preset) return;
    writer.set(presetToParamValues({ preset }));
    toast.success(`프리셋 적용: ${name} — ${preset.description}`);
  };
  return (
    <Select value="" onValueChange={apply}>
      <SelectTrigger variant="outline" aria-label="Corvela 프리셋" className="shrink-0 px-2 text-xs">
        <SelectValue placeholder="프리셋…" />
      </SelectTrigger>
      <SelectContent align="end">
        {CORVELA_PRESET_FOLDERS.map((folder) => (
          <SelectGroup key={folder} label={folder}>
            {CORVELA_PRESETS.filter((preset) => preset.folder === folder).map(({ name, description }) => (
              <SelectItem key={name} value={name} title={description}>
                {name}
              </SelectItem>
            ))}
          </SelectGroup>
        ))}
      </SelectContent>
    </Select>
  );
}
