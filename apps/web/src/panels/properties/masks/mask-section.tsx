import { Trash2 } from 'lucide-react';
import { buildMaskForClip } from '../../../editor/apply-mask.ts';
import { useEditor } from '../../../editor/use-editor.ts';
import { useElementPreview } from '../../../editor/use-element-preview.ts';
import { cn } from '../../../lib/cn.ts';
import { isMaskableElement } from '../../../model/elements/kinds.ts';
import type { MaskableElement } from '../../../model/elements/types.ts';
import { MASK_SHAPES, maskShapeName, withMaskShape } from '../../../model/masks/catalog.ts';
import { getMaskDefinition, readMask, withMaskParams } from '../../../model/masks/registry.ts';
import type { MaskInstance, MaskType } from '../../../model/masks/types.ts';
import type { ParamValue } from '../../../model/params/types.ts';
import { Button, type ButtonProps } from '../../../ui/button.tsx';
import { FmMirrorIcon } from '../../../ui/icons.tsx';
import {
  Section,
  SectionContent,
  SectionField,
  SectionFields,
  SectionHeader,
  SectionTitle,
} from '../../../ui/section.tsx';
import { Select, SelectContent, SelectItem, SelectTrigger, SelectValue } from '../../../ui/select.tsx';
import { MaskShapeFields } from './mask-shape-fields.tsx';

export function MaskIcon({ maskType }: { maskType: string }) {
  const { icon: Icon, strokeWidth } = getMaskDefinition(maskType).icon;
  return <Icon className="size-4 shrink-0" strokeWidth={strokeWidth} />;
}

const HeaderButton = ({ label, ...props }: ButtonProps & { label: string }) => (
  <Button variant="ghost" size="icon" className="size-6" aria-label={label} title={label} {...props} />
);

interface MaskSectionProps {
  /** The committed clip, and one of its masks. */
  element: MaskableElement;
  trackId: string;
  mask: MaskInstance;
}

/** One mask. Of a type that isn't known it has no fields, but can be removed or given another shape. */
export function MaskSection({ element, trackId, mask }: MaskSectionProps) {
  const editor = useEditor();
  const clip = { trackId, elementId: element.id };
  const ref = { ...clip, maskId: mask.id };
  const name = maskShapeName({ maskType: mask.type });
  const known = readMask(mask);
  const isInverted = known?.params.inverted ?? false;

  const changeShape = (maskType: MaskType) => {
    const changed = withMaskShape({ mask, built: buildMaskForClip({ ...clip, editor, maskType }) });
    const masks = element.masks?.map((one) => (one === mask ? changed : one));
    editor.timeline.updateElements({ updates: [{ ...clip, patch: { masks } }] });
  };
  return (
    <Section>
      <SectionHeader
        leading={known && <MaskIcon maskType={mask.type} />}
        trailing={
          <>
            <HeaderButton
              label={`${name} 마스크 안팎 뒤집기`}
              aria-pressed={isInverted}
              disabled={!known}
              onClick={() => editor.timeline.toggleMaskInverted(ref)}
            >
              <FmMirrorIcon className={cn('size-4 dark:invert', isInverted && '-scale-x-100')} />
            </HeaderButton>
            <HeaderButton label={`${name} 마스크 지우기`} onClick={() => editor.timeline.removeMask(ref)}>
              <Trash2 className="size-4" />
            </HeaderButton>
          </>
        }
      >
        <SectionTitle className="text-foreground">{name}</SectionTitle>
      </SectionHeader>
      <SectionContent className="px-3.5">
        <SectionFields>
          <SectionField label="모양">
            <Select value={known ? mask.type : ''} onValueChange={changeShape}>
              <SelectTrigger aria-label="마스크 모양">
                <SelectValue placeholder={name} />
              </SelectTrigger>
              <SelectContent>
                {MASK_SHAPES.map((shape) => (
                  <SelectItem key={shape.type} value={shape.type}>
                    <span className="flex items-center gap-2">
                      <MaskIcon maskType={shape.type} />
                      {shape.name}
                    </span>
                  </SelectItem>
                ))}
              </SelectContent>
            </Select>
          </SectionField>
          <LiveFields {...{ element, trackId, mask }} />
        </SectionFields>
      </SectionContent>
    </Section>
  );
}

/** The fields follow a mask that is dragged on the preview. */
function LiveFields({ element, trackId, mask }: MaskSectionProps) {
  const { timeline } = useEditor();
  const { renderElement, previewUpdates, commit } = useElementPreview({
    trackId,
    elementId: element.id,
    fallback: element,
  });

  const previewParam = (key: string, value: ParamValue) => {
    // A font may arrive when these fields are gone and the mask has changed.
    const clip = timeline.getElementByRef({ trackId, elementId: element.id });
    if (!clip || !isMaskableElement(clip)) return;
    previewUpdates({
      masks: withMaskParams({ masks: clip.masks, maskId: mask.id, params: { [key]: value } }),
    });
  };
  const shown = readMask(renderElement.masks?.find(({ id }) => id === mask.id) ?? mask);
  return (
    shown && (
      <MaskShapeFields
        {...shown}
        previewParam={previewParam}
        onCommit={commit}
        onDiscard={() => timeline.discardPreview()}
      />
    )
  );
}
