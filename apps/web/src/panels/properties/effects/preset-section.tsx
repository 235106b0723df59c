import { Trash2 } from 'lucide-react';
import { applyPresetToClip } from '../../../editor/apply-effect.ts';
import { RemoveAnimationPresetCommand } from '../../../editor/commands/animation-presets.ts';
import { useEditor } from '../../../editor/use-editor.ts';
import { getPreset, type PresetKind } from '../../../model/animation/presets.ts';
import { CATALOG_GROUP_TITLES } from '../../../model/effects/catalog-ids.ts';
import type { TrackElement } from '../../../model/elements/types.ts';
import { TICKS_PER_SECOND } from '../../../model/time/media-time.ts';
import { edgeFadeSpan } from '../../../model/timeline/edge-fades.ts';
import { Button } from '../../../ui/button.tsx';
import { PropRow, PropSection, SectionButton } from '../fields/prop-row.tsx';

const LENGTHS = [0.3, 0.5, 1];
const LENGTH_TOLERANCE = 0.05;
const PLACES: Readonly<Record<PresetKind, string>> = {
  in: '클립 앞머리에 들어갑니다.',
  out: '클립 뒤끝에 들어갑니다.',
  loop: '클립 전체에 걸칩니다.',
};

interface PresetSectionProps {
  element: TrackElement;
  trackId: string;
  kind: PresetKind;
  /** Empty where the keys name no preset. */
  presetId: string;
}

export function PresetSection({ element, trackId, kind, presetId }: PresetSectionProps) {
  const editor = useEditor();
  const ref = { trackId, elementId: element.id };
  const group = CATALOG_GROUP_TITLES[kind];
  const seconds = (edgeFadeSpan({ element, side: kind === 'in' ? 'head' : 'tail' }) ?? 0) / TICKS_PER_SECOND;
  const remove = () =>
    editor.command.execute({ command: new RemoveAnimationPresetCommand({ ...ref, kind }) });
  return (
    <PropSection
      sectionKey={`${element.id}:preset:${kind}`}
      title={`${group} · ${getPreset({ id: presetId })?.name ?? '애니메이션'}`}
      trailing={<SectionButton label={`${group} 빼기`} icon={Trash2} onClick={remove} />}
    >
      {kind !== 'loop' && (
        <PropRow label="길이">
          {LENGTHS.map((spanSeconds) => {
            const isCurrent = Math.abs(spanSeconds - seconds) < LENGTH_TOLERANCE;
            return (
              <Button
                key={spanSeconds}
                size="sm"
                variant={isCurrent ? 'secondary' : 'outline'}
                aria-pressed={isCurrent}
                className="min-w-0 flex-1 px-0 text-xs"
                onClick={() => applyPresetToClip({ editor, ...ref, presetId, spanSeconds })}
              >
                {spanSeconds}초
              </Button>
            );
          })}
        </PropRow>
      )}
      <p className="text-muted-foreground text-xs">
        {PLACES[kind]} 키프레임으로 들어가 있어 그래프 편집기에서 다시 손볼 수 있습니다.
      </p>
    </PropSection>
  );
}
