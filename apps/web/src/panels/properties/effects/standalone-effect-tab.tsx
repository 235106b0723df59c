import { Fragment } from 'react';
import { useElementPreview } from '../../../editor/use-element-preview.ts';
import { effectsRegistry } from '../../../model/effects/registry.ts';
import type { EffectElement } from '../../../model/elements/types.ts';
import { Section, SectionContent, SectionHeader, SectionTitle } from '../../../ui/section.tsx';
import { Separator } from '../../../ui/separator.tsx';
import { PropertyParamField } from '../fields/param-field.tsx';

/** The values of a clip that is an effect on all below it. */
export function StandaloneEffectTab({ element, trackId }: { element: EffectElement; trackId: string }) {
  const { renderElement, previewUpdates, commit } = useElementPreview({
    trackId,
    elementId: element.id,
    fallback: element,
  });
  const { name = element.effectType, params = [] } = effectsRegistry.find(element.effectType) ?? {};
  return (
    <>
      <h3 className="flex h-11 items-center border-b px-3.5 font-medium text-sm">효과</h3>
      <Section showBottomBorder={false}>
        <SectionHeader>
          <SectionTitle>{name}</SectionTitle>
        </SectionHeader>
        <SectionContent className="flex flex-col gap-2 px-3.5">
          {params.map((param) => (
            <Fragment key={param.key}>
              <PropertyParamField
                param={param}
                value={renderElement.params[param.key] ?? param.default}
                onPreview={(value) =>
                  previewUpdates({ params: { ...renderElement.params, [param.key]: value } })
                }
                onCommit={commit}
              />
              <Separator />
            </Fragment>
          ))}
        </SectionContent>
      </Section>
    </>
  );
}
