/*
 * Builds panel sections out of a header, title, content and labelled fields, optionally
 * collapsible. Section owns the open state and hands it down through context, so the header's
 * toggle and the content's folding need no props between them. A keyed section also writes each
 * toggle to a map at module level, from which the next section mounted with that key starts.
 */
import { ChevronDown } from 'lucide-react';
import { type ComponentProps, createContext, type ReactNode, useContext, useId, useState } from 'react';
import { cn } from '../lib/cn.ts';
import { Button } from './button.tsx';
import { FieldLabelId } from './field-name.ts';
import { Label } from './label.tsx';

/** How each keyed section was left, for as long as the page lives. */
const openStates = new Map<string, boolean>();

/**
 * Used by parts placed outside a Section: they act as in an open section that can't collapse.
 */
const SectionState = createContext({ isOpen: true, isCollapsible: false, toggle: () => {} });

export interface SectionProps extends ComponentProps<'div'> {
  collapsible?: boolean;
  /**
   * Counts only at mount, and only where no state was stored under the key.
   */
  defaultOpen?: boolean;
  /** The section is found as it was left when one with the same key is shown again. */
  sectionKey?: string;
  /**
   * Left out for the first child of its parent, even when true.
   */
  showTopBorder?: boolean;
  showBottomBorder?: boolean;
}

export function Section({
  collapsible = false,
  defaultOpen = true,
  sectionKey,
  showTopBorder = false,
  showBottomBorder = true,
  className,
  ...props
}: SectionProps) {
  // Read once at mount, so changing sectionKey or defaultOpen later doesn't move a mounted
  // section. A stored false wins over defaultOpen, because ?? falls through only on null or
  // undefined.
  const [isOpen, setIsOpen] = useState(() => openStates.get(sectionKey ?? '') ?? defaultOpen);
  // State and map both get the negation of the same rendered isOpen, so they agree. Sections
  // without a key leave no trace in the map.
  const toggle = () => {
    setIsOpen(!isOpen);
    if (sectionKey) openStates.set(sectionKey, !isOpen);
  };
  return (
    <SectionState value={{ isOpen, isCollapsible: collapsible, toggle }}>
      <div
        className={cn(
          'flex flex-col',
          showTopBorder && 'border-t first:border-t-0',
          showBottomBorder && 'border-b',
          className,
        )}
        {...props}
      />
    </SectionState>
  );
}

export interface SectionHeaderProps {
  children?: ReactNode;
  leading?: ReactNode;
  /**
   * Rendered beside the pressable title rather than within it, like actions, so that controls
   * placed here aren't nested in a button.
   */
  trailing?: ReactNode;
  actions?: ReactNode;
  /** Not called in a collapsible section, whose header toggles it. */
  onClick?: () => void;
  className?: string;
}

export function SectionHeader({
  children,
  leading,
  trailing,
  actions,
  onClick,
  className,
}: SectionHeaderProps) {
  const { isOpen, isCollapsible, toggle } = useContext(SectionState);
  // In a collapsible section toggle takes the place of onClick; otherwise a missing onClick leaves
  // nothing to press.
  const press = isCollapsible ? toggle : onClick;
  // Becomes a real button only when a press does something, so a static header takes no keyboard
  // focus.
  const Title = press ? 'button' : 'div';
  return (
    <div className={cn('flex h-11 items-center gap-2 px-3.5', className)}>
      <Title
        {...(press && { type: 'button', onClick: press })}
        {...(isCollapsible && { 'aria-expanded': isOpen })}
        className={cn(
          'flex h-full min-w-0 flex-1 items-center gap-2 rounded-sm text-left outline-none',
          press && 'cursor-pointer focus-visible:ring-2 focus-visible:ring-ring',
        )}
      >
        {leading}
        {children}
      </Title>
      {trailing}
      {isCollapsible && (
        <Button
          variant="ghost"
          size="icon"
          className={cn('size-6', !isOpen && 'text-muted-foreground')}
          tabIndex={-1} // the title does the same
          aria-label={isOpen ? 'Collapse section' : 'Expand section'}
          onClick={toggle}
        >
          <ChevronDown
            className={cn('size-4 transition-transform duration-200 ease-out', !isOpen && '-rotate-90')}
          />
        </Button>
      )}
      {actions}
    </div>
  );
}

export function SectionTitle({
  onClick,
  className,
  ...props
}: ComponentProps<'span'> & { onClick?: () => void }) {
  const { isOpen, isCollapsible } = useContext(SectionState);
  // Full text colour marks an open collapsible section; a closed one and one that can't collapse
  // are both muted.
  const look = cn(
    'truncate font-medium text-sm',
    isCollapsible && isOpen ? 'text-foreground' : 'text-muted-foreground',
    className,
  );
  // The header of a collapsible section is a button itself.
  if (!onClick || isCollapsible) return <span className={look} {...props} />;
  return (
    <button type="button" className={cn(look, 'cursor-pointer')} onClick={onClick}>
      {props.children}
    </button>
  );
}

export function SectionContent({ className, children }: { className?: string; children?: ReactNode }) {
  const { isOpen, isCollapsible } = useContext(SectionState);
  const content = <div className={cn('px-4 pt-0 pb-4', className)}>{children}</div>;
  // Ignores isOpen here, so the content shows even where defaultOpen is false.
  if (!isCollapsible) return content;
  // Animates the grid row between 1fr and 0fr, which needs no measured height. The inner div's
  // min-h-0 and hidden overflow let the row shrink to nothing; the padding sits inside it, so it
  // folds away too.
  return (
    <div
      // Stays in the page while closed, but out of reach.
      inert={!isOpen}
      className={cn(
        'grid transition-[grid-template-rows] duration-100 ease-out',
        isOpen ? 'grid-rows-[1fr]' : 'grid-rows-[0fr]',
      )}
    >
      <div className="min-h-0 overflow-hidden">{content}</div>
    </div>
  );
}

export const SectionFields = ({ className, ...props }: ComponentProps<'div'>) => (
  <div className={cn('flex flex-col gap-3.5', className)} {...props} />
);

export interface SectionFieldProps extends ComponentProps<'div'> {
  label: string;
  beforeLabel?: ReactNode;
}

/** A control below its label, which also names it for screen readers. */
export function SectionField({ label, beforeLabel, className, children, ...props }: SectionFieldProps) {
  // Unique to each mounted field, so that two fields with the same label don't share an id.
  const labelId = useId();
  return (
    <div className={cn('flex flex-col gap-2', className)} {...props}>
      <div className="flex h-4 items-center gap-1.5">
        {beforeLabel}
        <Label id={labelId}>{label}</Label>
      </div>
      <FieldLabelId value={labelId}>{children}</FieldLabelId>
    </div>
  );
}
