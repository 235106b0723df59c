import type { ComponentProps } from 'react';
import { type ActionId, getActionDefinition } from '../../../actions/actions.ts';
import { invokeAction } from '../../../actions/bus.ts';
import { ContextMenuItem } from '../../../ui/context-menu.tsx';

interface ActionMenuItemProps extends ComponentProps<typeof ContextMenuItem> {
  action: ActionId;
}

/** Invokes an action and shows its first default key. */
export function ActionMenuItem({ action, ...props }: ActionMenuItemProps) {
  const key = getActionDefinition({ action }).defaultShortcuts?.[0];
  return (
    <ContextMenuItem
      textRight={key?.replace('+', ' ').toUpperCase()}
      onClick={(event) => {
        event.stopPropagation();
        invokeAction(action);
      }}
      {...props}
    />
  );
}
