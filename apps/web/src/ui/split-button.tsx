/*
 * Joins two buttons in one rounded frame with a thin line between them. Both halves share one base
 * component, which adapts its look to whether it has a click handler; left and right only add
 * padding.
 */
import type { ComponentProps } from 'react';
import { cn } from '../lib/cn.ts';
import { Button, type ButtonProps } from './button.tsx';

/** Two buttons in one frame: `<SplitButton><SplitButtonLeft/><SplitButtonSeparator/><SplitButtonRight/></SplitButton>`. */
export const SplitButton = ({ className, ...props }: ComponentProps<'div'>) => (
  <div
    className={cn('inline-flex h-7 items-center overflow-hidden rounded-md border bg-accent', className)}
    {...props}
  />
);

/**
 * Without `onClick` a side serves as a plain label: default cursor, selectable text and no hover
 * background. A string child gets its own selectable span, while other children are rendered as
 * they are.
 */
export const SplitButtonSide = ({ onClick, className, children, ...props }: ButtonProps) => {
  const content = typeof children === 'string' ? <span className="select-text">{children}</span> : children;
  const look = cn(
    'h-full rounded-none px-2 hover:opacity-100 disabled:text-muted-foreground disabled:opacity-100',
    onClick ? 'cursor-pointer hover:bg-foreground/10 focus-visible:ring-inset' : 'cursor-default select-text',
    className,
  );
  return (
    <Button variant="text" className={look} onClick={onClick} {...props}>
      {content}
    </Button>
  );
};

/**
 * The outer edge gets 12 pixels of padding instead of the usual 8.
 */
export const SplitButtonLeft = ({ className, ...props }: ButtonProps) => (
  <SplitButtonSide className={cn('pl-3', className)} {...props} />
);

export const SplitButtonRight = ({ className, ...props }: ButtonProps) => (
  <SplitButtonSide className={cn('pr-3', className)} {...props} />
);

export const SplitButtonSeparator = ({ className, ...props }: ComponentProps<'div'>) => (
  <div className={cn('h-full w-px shrink-0 bg-border', className)} {...props} />
);
