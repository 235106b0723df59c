import type { MouseEvent, ReactNode } from 'react';
import type { ActionId } from '../../../actions/actions.ts';
import { invokeAction } from '../../../actions/bus.ts';
import { useKeyboardShortcutsHelp } from '../../../actions/shortcuts-help.ts';
import { cn } from '../../../lib/cn.ts';
import { Button } from '../../../ui/button.tsx';
import { Tooltip, TooltipContent, TooltipTrigger } from '../../../ui/tooltip.tsx';

interface ToolbarButtonProps {
  icon: ReactNode;
  tooltip: string;
  /** Its keys are shown in the tooltip; without `onClick` the button invokes it. */
  action?: ActionId;
  onClick?: (input: { event: MouseEvent }) => void;
  disabled?: boolean;
  isActive?: boolean;
  /** Makes the enabled button the trigger of something. */
  buttonWrapper?: (button: ReactNode) => ReactNode;
}

export function ToolbarButton(props: ToolbarButtonProps) {
  const { icon, tooltip, action, onClick, disabled, isActive, buttonWrapper = (button) => button } = props;
  const { shortcuts } = useKeyboardShortcutsHelp();
  const keys = shortcuts.find((one) => one.action === action)?.keys;
  const text = keys ? `${tooltip} (${keys.join(' or ')})` : tooltip;
  const button = (
    <Button
      variant={isActive ? 'secondary' : 'text'}
      size="icon"
      aria-label={tooltip}
      aria-pressed={isActive}
      disabled={disabled}
      className={cn('rounded-sm', disabled && 'cursor-not-allowed')}
      onClick={(event) => {
        event.stopPropagation();
        if (onClick) onClick({ event });
        else if (action) invokeAction(action);
      }}
    >
      {icon}
    </Button>
  );
  return (
    <Tooltip>
      {/* A disabled button hears no pointer, so that its tooltip needs a box around it. */}
      <TooltipTrigger asChild>
        {disabled ? <span className="cursor-not-allowed">{button}</span> : buttonWrapper(button)}
      </TooltipTrigger>
      <TooltipContent>{text}</TooltipContent>
    </Tooltip>
  );
}
