/*
 * Wraps Radix popover parts so that open changes pass through useOverlayOpenChange and the content
 * is portalled to the place and layer that the hooks from layers.tsx give.
 */
import { Popover as Primitive } from 'radix-ui';
import type { ComponentProps } from 'react';
import { useOverlayOpenChange } from '../actions/use-overlay-open-change.ts';
import { cn } from '../lib/cn.ts';
import { useFloatingLayer, useFloatingPlace } from './layers.tsx';

/**
 * The caller's handler is taken out of props, since the later spread would otherwise put it back
 * over the wrapped one.
 */
export const Popover = ({ open, onOpenChange, ...props }: ComponentProps<typeof Primitive.Root>) => (
  <Primitive.Root open={open} onOpenChange={useOverlayOpenChange({ open, onOpenChange })} {...props} />
);

export const PopoverTrigger = Primitive.Trigger;
export const PopoverAnchor = Primitive.Anchor;
export const PopoverClose = Primitive.Close;

/**
 * The caller's className is merged last, while collisionPadding can be replaced through props.
 */
export const PopoverContent = ({
  align = 'center',
  sideOffset = 4,
  className,
  ...props
}: ComponentProps<typeof Primitive.Content>) => (
  <Primitive.Portal container={useFloatingPlace()}>
    <Primitive.Content
      align={align}
      sideOffset={sideOffset}
      collisionPadding={8}
      className={cn(
        'fade-zoom w-72 rounded-lg border bg-popover p-4 text-popover-foreground shadow-floating outline-none',
        useFloatingLayer(),
        className,
      )}
      {...props}
    />
  </Primitive.Portal>
);
