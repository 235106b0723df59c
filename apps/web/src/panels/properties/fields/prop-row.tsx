/*
 * Lays out the properties panel as sections that hold rows of label, controls and trailing
 * buttons. A row shares the id of its label through a context, so the controls inside can be named
 * by it without being passed the text. A section with a title is collapsible and has a header for
 * extra buttons and a reset; one without a title is a plain block.
 */
import { type LucideIcon, RotateCcw } from 'lucide-react';
import { type ReactNode, useId } from 'react';
import { cn } from '../../../lib/cn.ts';
import { Button } from '../../../ui/button.tsx';
import { FieldLabelId } from '../../../ui/field-name.ts';
import { Section, SectionContent, SectionFields, SectionHeader, SectionTitle } from '../../../ui/section.tsx';

interface PropRowProps {
  label: string;
  children: ReactNode;
  /** Keyframe controls or small buttons. */
  trailing?: ReactNode;
  /**
   * Added after the row's own classes. Switch rows use it to bring another set of columns.
   */
  className?: string;
}

/** A label, its controls, and what stands at the end; the label also names the controls. */
export function PropRow({ label, children, trailing, className }: PropRowProps) {
  // The id goes on the label and into the context. `ScrubValue` reads it there and combines it
  // with its own id, so that the label and the number are announced together.
  const labelId = useId();
  return (
    <div
      className={cn(
        '@container grid min-h-7 grid-cols-[max(4rem,33%)_minmax(0,1fr)_auto] items-center gap-1',
        className,
      )}
    >
      <span id={labelId} title={label} className="line-clamp-2 text-muted-foreground text-xs leading-3.5">
        {label}
      </span>
      <div className="flex min-w-0 items-center gap-1">
        <FieldLabelId value={labelId}>{children}</FieldLabelId>
      </div>
      <div className="flex h-7 @min-[12rem]:min-w-5 items-center justify-end self-start">{trailing}</div>
    </div>
  );
}

interface SectionButtonProps {
  label: string;
  title?: string;
  /**
   * The component itself and not an element, so that the button can set the size of the icon.
   */
  icon: LucideIcon;
  onClick: () => void;
}

/** A small button in a section's header. */
export const SectionButton = ({ label, title = label, icon: Icon, onClick }: SectionButtonProps) => (
  <Button
    variant="ghost"
    size="icon"
    className="size-6 text-muted-foreground"
    title={title}
    aria-label={label}
    onClick={onClick}
  >
    <Icon className="size-3.5" />
  </Button>
);

interface PropSectionProps {
  /** The panel remembers by it whether the section is open. */
  sectionKey: string;
  title?: string;
  defaultOpen?: boolean;
  /**
   * The reset button appears only when this is given and the section has a title.
   */
  onReset?: () => void;
  resetTitle?: string;
  trailing?: ReactNode;
  /** Looks switched off, but stays usable. */
  dimmed?: boolean;
  children: ReactNode;
}

export function PropSection(props: PropSectionProps) {
  const { sectionKey, title, onReset, resetTitle = '이 섹션 초기화', trailing, dimmed, children } = props;
  // Dimming changes the look alone. A caller that also wants to stop the pointer has to do so in
  // the children, as the border section of a graphic does.
  const content = <SectionFields className={cn('gap-2', dimmed && 'opacity-50')}>{children}</SectionFields>;
  // An empty title counts as none. Without a header, `sectionKey`, `defaultOpen`, `trailing` and
  // `onReset` have no effect.
  if (!title) {
    return (
      <Section>
        <SectionContent className="pt-3 pr-1 pl-3">{content}</SectionContent>
      </Section>
    );
  }
  return (
    <Section collapsible sectionKey={sectionKey} defaultOpen={props.defaultOpen}>
      <SectionHeader
        className="pr-1 pl-3"
        trailing={
          <>
            {trailing}
            {onReset && <SectionButton label={resetTitle} icon={RotateCcw} onClick={onReset} />}
          </>
        }
      >
        <SectionTitle className={cn(dimmed && 'text-muted-foreground')}>{title}</SectionTitle>
      </SectionHeader>
      <SectionContent className="pr-1 pl-3">{content}</SectionContent>
    </Section>
  );
}
