import { Eye, EyeOff, Trash2 } from 'lucide-react';
import { useEditor } from '../../../editor/use-editor.ts';
import { useElementPreview } from '../../../editor/use-element-preview.ts';
import { effectsRegistry } from '../../../model/effects/registry.ts';
import type { EffectInstance } from '../../../model/effects/types.ts';
import type { VisualElement } from '../../../model/elements/types.ts';
import { buildDefaultParamValues } from '../../../model/params/element-params.ts';
import type { ElementParams } from '../../../model/params/types.ts';
import { PropertyParamField } from '../fields/param-field.tsx';
import { PropSection, SectionButton } from '../fields/prop-row.tsx';

interface EffectSectionProps {
  element: VisualElement;
  trackId: string;
  effect: EffectInstance;
}

/** One clip effect. Of an unknown one it shows the type, so that it can be removed. */
export function EffectSection({ element, trackId, effect }: EffectSectionProps) {
  const { timeline } = useEditor();
  const ref = { trackId, elementId: element.id, effectId: effect.id };
  const { renderElement, previewUpdates, commit } = useElementPreview({ ...ref, fallback: element });
  const { name = effect.type, params: definitions = [] } = effectsRegistry.find(effect.type) ?? {};
  const { effects = [] } = renderElement;
  const { params } = effects.find(({ id }) => id === effect.id) ?? effect;

  const preview = (changes: ElementParams) =>
    previewUpdates({
      effects: effects.map((one) =>
        one.id === effect.id ? { ...one, params: { ...params, ...changes } } : one,
      ),
    });
  const reset = () => {
    if (definitions.every((param) => params[param.key] === param.default)) return;
    preview(buildDefaultParamValues(definitions));
    commit();
  };

  return (
    <PropSection
      sectionKey={`${element.id}:effect:${effect.id}`}
      title={name}
      dimmed={!effect.enabled}
      onReset={definitions.length > 0 ? reset : undefined}
      trailing={
        <>
          <SectionButton
            label={`${name} 켜기/끄기`}
            title={effect.enabled ? '끄기' : '켜기'}
            icon={effect.enabled ? Eye : EyeOff}
            onClick={() => timeline.toggleClipEffect(ref)}
          />
          <SectionButton
            label={`${name} 빼기`}
            icon={Trash2}
            onClick={() => timeline.removeClipEffect(ref)}
          />
        </>
      }
    >
      {definitions.map((param) => (
        <PropertyParamField
          key={param.key}
          param={param}
          value={params[param.key] ?? param.default}
          onPreview={(value) => preview({ [param.key]: value })}
          onCommit={commit}
        />
      ))}
    </PropSection>
  );
}
