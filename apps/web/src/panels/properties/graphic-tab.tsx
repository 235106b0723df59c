/*
 * Lists the parameters of a graphic element, with those of the `stroke` group set apart in a
 * border section that can be switched on and off. The definition comes from a registry that is
 * filled when this module is imported. Each field takes its value and handlers from the keyframe
 * hook and passes them to the shared parameter field, while the border switch updates the timeline
 * directly.
 */
import { Minus, Plus } from 'lucide-react';
import { useRef } from 'react';
import { useEditor } from '../../editor/use-editor.ts';
import { useElementPreview } from '../../editor/use-element-preview.ts';
import { cn } from '../../lib/cn.ts';
import type { GraphicElement } from '../../model/elements/types.ts';
import { graphicsRegistry, registerDefaultGraphics } from '../../model/graphics/registry.ts';
import type { ParamDefinition } from '../../model/params/types.ts';
import { PropertyParamField } from './fields/param-field.tsx';
import { PropSection, SectionButton } from './fields/prop-row.tsx';
import { useKeyframedParamProperty } from './use-keyframed-param.ts';

// Runs on import, so the definitions are registered before the tab first looks one up.
registerDefaultGraphics();

const FIRST_BORDER_WIDTH = 2;

interface GraphicProps {
  element: GraphicElement;
  trackId: string;
}

export function GraphicTab(props: GraphicProps) {
  const { id, definitionId } = props.element;
  // An id that is not registered gives no fields, and the id itself becomes the title.
  const { name = definitionId, params = [] } = graphicsRegistry.find(definitionId) ?? {};
  // Holds the same objects as `params`, which lets `includes` below leave them out of the main
  // section.
  const border = params.filter(({ group }) => group === 'stroke');
  return (
    <>
      <PropSection sectionKey={`${id}:graphic`} title={name}>
        {params.map(
          (param) => !border.includes(param) && <GraphicField key={param.key} param={param} {...props} />,
        )}
      </PropSection>
      {border.length > 0 && <BorderSection params={border} {...props} />}
    </>
  );
}

function BorderSection({ params, ...props }: GraphicProps & { params: readonly ParamDefinition[] }) {
  const { element, trackId } = props;
  const { timeline } = useEditor();
  // A missing width becomes NaN, which is not above 0, so the border then counts as off.
  const width = Number(element.params.strokeWidth);
  const isOn = width > 0;
  // Remembers the width while the section stays mounted. A border of 6 that is switched off comes
  // back as 6; one that was off from the start comes on with 2.
  const lastWidth = useRef(FIRST_BORDER_WIDTH);
  const toggle = () => {
    // Stored only when switching off, so that a width of 0 never replaces the remembered one.
    if (isOn) lastWidth.current = width;
    const patch = { params: { strokeWidth: isOn ? 0 : lastWidth.current } };
    timeline.updateElements({ updates: [{ trackId, elementId: element.id, patch }] });
  };
  return (
    <PropSection
      sectionKey={`${element.id}:border`}
      title="테두리"
      defaultOpen={isOn}
      dimmed={!isOn}
      trailing={
        <SectionButton
          label={isOn ? '테두리 끄기' : '테두리 켜기'}
          icon={isOn ? Minus : Plus}
          onClick={toggle}
        />
      }
    >
      <div className={cn('contents', !isOn && 'pointer-events-none')}>
        {params.map((param) => (
          <GraphicField key={param.key} param={param} {...props} />
        ))}
      </div>
    </PropSection>
  );
}

/**
 * A parameter that the element does not hold shows the default of its definition. A stored 0 or
 * false is kept, since only null and undefined fall through.
 */
function GraphicField({ element, trackId, param }: GraphicProps & { param: ParamDefinition }) {
  const { renderElement } = useElementPreview({ trackId, elementId: element.id, fallback: element });
  const property = useKeyframedParamProperty({
    element: renderElement,
    trackId,
    param,
    baseValue: renderElement.params[param.key] ?? param.default,
    // The other parameters are copied along, so the update carries the full set with just this key
    // replaced.
    buildBaseUpdates: ({ value }) => ({ params: { ...renderElement.params, [param.key]: value } }),
  });
  const { value, onPreview, onCommit } = property;
  const keyframe = {
    isActive: property.isKeyframedAtTime,
    isDisabled: !property.isPlayheadWithinElementRange,
    onToggle: property.toggleKeyframe,
  };
  return <PropertyParamField {...{ param, value, onPreview, onCommit, keyframe }} />;
}
