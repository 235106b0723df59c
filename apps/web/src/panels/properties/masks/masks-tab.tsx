import { Plus } from 'lucide-react';
import { type ReactNode, useEffect, useState } from 'react';
import { applyMaskToClip, buildMaskForClip } from '../../../editor/apply-mask.ts';
import { useEditor } from '../../../editor/use-editor.ts';
import { useMenuPreview } from '../../../editor/use-menu-preview.ts';
import { isMaskableElement } from '../../../model/elements/kinds.ts';
import type { ElementRef, TrackElement } from '../../../model/elements/types.ts';
import { maskShapeName } from '../../../model/masks/catalog.ts';
import { getMaskDefinitionsForMenu } from '../../../model/masks/registry.ts';
import type { MaskType } from '../../../model/masks/types.ts';
import { Button, type ButtonProps } from '../../../ui/button.tsx';
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuTrigger,
} from '../../../ui/dropdown-menu.tsx';
import { FmShapesIcon } from '../../../ui/icons.tsx';
import { SectionHeader, SectionTitle } from '../../../ui/section.tsx';
import { Tooltip, TooltipContent, TooltipTrigger } from '../../../ui/tooltip.tsx';
import { MaskIcon, MaskSection } from './mask-section.tsx';

const ADD_MASK = '마스크 추가';

const Header = ({ children }: { children: ReactNode }) => (
  <SectionHeader className="border-b" trailing={children}>
    <SectionTitle className="text-foreground">마스크</SectionTitle>
  </SectionHeader>
);

const AddButton = (props: ButtonProps) => (
  <Button variant="ghost" size="icon" className="size-6" aria-label={ADD_MASK} {...props}>
    <Plus className="size-4" />
  </Button>
);

/** Gets the committed clip: a mask that the menu only shows must not close that menu. */
export function MasksTab({ element, trackId }: { element: TrackElement; trackId: string }) {
  if (!isMaskableElement(element)) return null;
  if (!element.masks?.length) return <WithoutMask trackId={trackId} elementId={element.id} />;
  return (
    <>
      <Header>
        <Tooltip>
          <TooltipTrigger asChild>
            {/* A disabled button hears no pointer. */}
            <span>
              <AddButton disabled />
            </span>
          </TooltipTrigger>
          <TooltipContent>
            마스크는 클립마다 하나예요. 모양은 아래 ‘모양’에서 바꾸고, 다른 마스크가 더 필요하면 클립을 복제해
            각각 거세요.
          </TooltipContent>
        </Tooltip>
      </Header>
      {element.masks.map((mask) => (
        <MaskSection key={mask.id} {...{ element, trackId, mask }} />
      ))}
    </>
  );
}

/** Each entry of the menu shows its mask on the preview while the pointer is on it. */
function WithoutMask(clip: ElementRef) {
  const editor = useEditor();
  const [isOpen, setIsOpen] = useState(false);
  const menu = useMenuPreview();
  useEffect(() => (isOpen ? () => editor.timeline.discardPreview() : undefined), [editor, isOpen]);

  const preview = (maskType: MaskType) => {
    if (!isOpen) return; // the menu is fading out
    const masks = [buildMaskForClip({ ...clip, editor, maskType })];
    editor.timeline.previewElements({ updates: [{ elementId: clip.elementId, updates: { masks } }] });
  };
  // Not what is previewed: the keyboard may have chosen another entry than the one under the pointer.
  const choose = (maskType: MaskType) => {
    menu.markCommitted();
    applyMaskToClip({ ...clip, editor, maskType });
  };
  return (
    <>
      <Header>
        <DropdownMenu
          open={isOpen}
          onOpenChange={(open) => {
            menu.onOpenChange(open);
            setIsOpen(open);
          }}
        >
          <DropdownMenuTrigger asChild>
            <AddButton />
          </DropdownMenuTrigger>
          <DropdownMenuContent align="end" onPointerLeave={menu.onPointerLeave}>
            {getMaskDefinitionsForMenu().map(({ type }) => (
              <DropdownMenuItem
                key={type}
                icon={<MaskIcon maskType={type} />}
                onPointerEnter={() => preview(type)}
                onSelect={() => choose(type)}
              >
                {maskShapeName({ maskType: type })}
              </DropdownMenuItem>
            ))}
          </DropdownMenuContent>
        </DropdownMenu>
      </Header>
      <MaskEmptyState onAddMask={() => setIsOpen(true)} />
    </>
  );
}

const MaskEmptyState = ({ onAddMask }: { onAddMask: () => void }) => (
  <div className="flex flex-col items-center gap-2 px-6 py-10 text-center">
    <FmShapesIcon className="size-8 text-muted-foreground" strokeWidth={1.5} />
    <h3 className="font-medium text-sm">마스크 없음</h3>
    <p className="break-keep text-muted-foreground text-xs">
      마스크를 추가해 이 레이어의 일부를 가리거나 드러내세요.
    </p>
    <Button size="sm" className="mt-2" onClick={onAddMask}>
      {ADD_MASK}
    </Button>
  </div>
);
