/*
 * Wraps Radix's tabs in two looks. The root puts the chosen variant into a context, and the list,
 * triggers and content read it from there to pick their classes, so a caller names it only once.
 */
import { Tabs as Primitive } from 'radix-ui';
import { type ComponentProps, createContext, useContext } from 'react';
import { cn } from '../lib/cn.ts';

type Variant = 'default' | 'underline';
/**
 * The default applies to parts rendered without `Tabs` around them. The context object itself is
 * rendered as the provider, which needs React 19.
 */
const TabsVariant = createContext<Variant>('default');

/** The look is named once, here; the parts follow it. */
export const Tabs = ({
  variant = 'default',
  ...props
}: ComponentProps<typeof Primitive.Root> & { variant?: Variant }) => (
  <TabsVariant value={variant}>
    <Primitive.Root {...props} />
  </TabsVariant>
);

/**
 * Indexed by variant, so a new variant needs an entry with all three parts. In `underline`,
 * `-mb-px` pulls a trigger one pixel down over the list's bottom border, so that the active tab's
 * line covers it.
 */
const LOOKS = {
  default: {
    list: 'inline-flex items-center rounded-md text-muted-foreground',
    trigger: [
      'h-6.5 rounded-md border border-transparent px-2.5 hover:text-foreground',
      'data-[state=active]:border-secondary-border data-[state=active]:bg-secondary data-[state=active]:text-secondary-foreground',
    ],
    content: '',
  },
  underline: {
    list: 'flex w-full items-center border-b px-2',
    trigger: [
      '-mb-px border-transparent border-b-2 px-3 py-2 text-muted-foreground hover:text-foreground',
      'data-[state=active]:border-primary data-[state=active]:text-primary',
    ],
    content: 'px-4',
  },
};

export const TabsList = ({ className, ...props }: ComponentProps<typeof Primitive.List>) => (
  <Primitive.List className={cn(LOOKS[useContext(TabsVariant)].list, className)} {...props} />
);

/**
 * Classes run from shared to variant to the caller's own. An icon gets 16 pixels unless its class
 * already contains a `size-`.
 */
export const TabsTrigger = ({ className, ...props }: ComponentProps<typeof Primitive.Trigger>) => (
  <Primitive.Trigger
    className={cn(
      'inline-flex cursor-pointer items-center justify-center gap-1.5 whitespace-nowrap font-medium text-sm outline-none transition-colors',
      'focus-visible:ring-2 focus-visible:ring-ring disabled:pointer-events-none disabled:opacity-50',
      "[&_svg:not([class*='size-'])]:size-4",
      LOOKS[useContext(TabsVariant)].trigger,
      className,
    )}
    {...props}
  />
);

export const TabsContent = ({ className, ...props }: ComponentProps<typeof Primitive.Content>) => (
  <Primitive.Content
    className={cn('outline-none', LOOKS[useContext(TabsVariant)].content, className)}
    {...props}
  />
);
