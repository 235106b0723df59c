import { DropdownMenu } from 'radix-ui';
import { useState } from 'react';
import type { Model } from '../../../../lib/api/index.ts';
import { priceText } from '../../rules/models.ts';
import { hasGallery } from '../../rules/tabs.ts';
import { change, selectModel, useWorkspace, workspace } from '../../state/workspace.ts';

function choose(model: Model): void {
  selectModel(model);
  if (hasGallery(workspace().tab)) change({ optionsOpen: true });
}

export function ModelMenu({ docked }: { docked: boolean }) {
  const models = useWorkspace((state) => state.models);
  const selected = useWorkspace((state) => state.model);
  const [open, setOpen] = useState(false);
  return (
    <DropdownMenu.Root open={open} onOpenChange={setOpen} modal={false}>
      <DropdownMenu.Trigger className="btn min-w-0 rounded-full text-sm">
        <span className="truncate">{selected?.name ?? '모델 선택'}</span>
        <span className="text-[0.65rem] text-soft" aria-hidden="true">
          {docked === open ? '▼' : '▲'}
        </span>
      </DropdownMenu.Trigger>
      <DropdownMenu.Portal>
        <DropdownMenu.Content
          className="menu max-h-80 min-w-64"
          side={docked ? 'top' : 'bottom'}
          align="end"
          sideOffset={6}
          collisionPadding={8}
          loop
        >
          <DropdownMenu.RadioGroup value={selected?.id ?? ''}>
            {models.map((model) => (
              <DropdownMenu.RadioItem
                key={model.id}
                className="menu-item"
                value={model.id}
                onSelect={() => choose(model)}
              >
                <span className="w-4 text-brand">{model.id === selected?.id && '✓'}</span>
                <span className="flex-1">{model.name}</span>
                <span className="ml-4 text-sm text-soft">{priceText(model)}</span>
              </DropdownMenu.RadioItem>
            ))}
          </DropdownMenu.RadioGroup>
          {models.length === 0 && <p className="px-2.5 py-1.5 text-soft">이 모달리티 모델 없음</p>}
        </DropdownMenu.Content>
      </DropdownMenu.Portal>
    </DropdownMenu.Root>
  );
}
