import { Trash2 } from 'lucide-react';
import { setMosaicEnabled } from '../../../editor/apply-effect.ts';
import { useEditor } from '../../../editor/use-editor.ts';
import { appliedPresets } from '../../../model/animation/preset-keys.ts';
import type { VisualElement } from '../../../model/elements/types.ts';
import { ElementParamsTab } from '../element-params-tab.tsx';
import { SectionButton } from '../fields/prop-row.tsx';
import { EffectSection } from './effect-section.tsx';
import { PresetSection } from './preset-section.tsx';

const MOSAIC_KEYS = ['x', 'y', 'width', 'height', 'blockSize'].map((key) => `mosaic.${key}`);

/** What is applied to a clip: presets, the mosaic, effects. */
export function EffectsTab(props: { element: VisualElement; trackId: string }) {
  const { element, trackId } = props;
  const editor = useEditor();
  const presets = appliedPresets({ element });
  const hasMosaic = element.params['mosaic.enabled'] === true;
  const { effects = [] } = element;
  if (presets.size === 0 && !hasMosaic && effects.length === 0) {
    return (
      <p className="p-4 text-muted-foreground text-xs leading-relaxed">
        걸린 효과가 없습니다. 왼쪽 ‘효과’ 탭에서 골라 ‘+’ 를 누르거나, 클립 위로 끌어다 놓으세요. 여기서는
        걸린 효과를 빼거나 세부를 고칩니다.
      </p>
    );
  }
  const removeMosaic = () => setMosaicEnabled({ editor, trackId, elementId: element.id, enabled: false });
  return (
    <>
      {(['in', 'out', 'loop'] as const).map(
        (kind) =>
          presets.has(kind) && (
            <PresetSection key={kind} kind={kind} presetId={presets.get(kind) ?? ''} {...props} />
          ),
      )}
      {hasMosaic && (
        <ElementParamsTab
          {...props}
          paramKeys={MOSAIC_KEYS}
          sectionKey="effects:mosaic"
          title="모자이크"
          trailing={<SectionButton label="모자이크 빼기" icon={Trash2} onClick={removeMosaic} />}
        />
      )}
      {effects.map((effect) => (
        <EffectSection key={effect.id} effect={effect} {...props} />
      ))}
    </>
  );
}
