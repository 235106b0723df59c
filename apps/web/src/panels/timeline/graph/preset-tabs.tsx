import { Plus, Trash2 } from 'lucide-react';
import { cn } from '../../../lib/cn.ts';
import { isNearCurve, type NormalizedCubicBezier } from '../../../model/animation/curves.ts';
import { Button } from '../../../ui/button.tsx';
import { Tabs, TabsContent, TabsList, TabsTrigger } from '../../../ui/tabs.tsx';
import {
  type CurvePreset,
  deleteCurve,
  GRAPH_EDITOR_PRESETS,
  saveCurve,
  useSavedCurves,
} from './curve-presets.ts';
import { PRESET_PLOT } from './plot.ts';

const GRID = 'mt-2 grid max-h-60 grid-cols-3 gap-1 overflow-y-auto';
const TILE = 'h-14 w-full flex-col gap-1 px-0 font-normal text-[11px] focus-visible:ring-inset';
/** A curve this near to a preset in all four numbers counts as it. */
const NEAR = 0.02;

interface PresetTabsProps {
  /** Null while the selection has no curve. */
  value: NormalizedCubicBezier | null;
  onChoose: (value: NormalizedCubicBezier) => void;
}

/** The curves that come with the editor, and the user's own. */
export function PresetTabs({ value, onChoose }: PresetTabsProps) {
  const saved = useSavedCurves();
  const active =
    value && [...GRAPH_EDITOR_PRESETS, ...saved].find((one) => isNearCurve(one.value, value, NEAR));
  const tile = (preset: CurvePreset) => (
    <Button
      key={preset.id}
      variant={preset === active ? 'secondary' : 'ghost'}
      className={cn(TILE, preset !== active && 'text-muted-foreground')}
      aria-label={preset.label}
      aria-pressed={preset === active}
      disabled={!value}
      onClick={() => onChoose(preset.value)}
    >
      <svg viewBox={PRESET_PLOT.viewBox} className="size-auto h-5.5 w-10 fill-none stroke-current">
        <title>곡선 프리셋 미리보기</title>
        <path d={PRESET_PLOT.path(preset.value)} strokeWidth={1.5} strokeLinecap="round" />
      </svg>
      {preset.label}
    </Button>
  );
  return (
    <Tabs defaultValue="presets">
      <TabsList>
        <TabsTrigger value="presets">프리셋</TabsTrigger>
        <TabsTrigger value="saved">저장됨</TabsTrigger>
      </TabsList>
      <TabsContent value="presets">
        <div className={GRID}>{GRAPH_EDITOR_PRESETS.map(tile)}</div>
      </TabsContent>
      <TabsContent value="saved">
        <div className={cn(GRID, 'min-h-29 content-start')}>
          {saved.map((preset) => (
            <div key={preset.id} className="group/preset relative">
              {tile(preset)}
              <Button
                variant="destructive-foreground"
                size="icon"
                aria-label={`${preset.label} 삭제`}
                className="absolute top-0 right-0 size-5 opacity-0 focus-visible:opacity-100 group-hover/preset:opacity-100"
                onClick={() => deleteCurve(preset.id)}
              >
                <Trash2 className="size-3" />
              </Button>
            </div>
          ))}
          <Button
            variant="ghost"
            className={cn(TILE, 'text-muted-foreground')}
            disabled={!value}
            onClick={() => value && saveCurve(value)}
          >
            <Plus />
            저장
          </Button>
        </div>
      </TabsContent>
    </Tabs>
  );
}
