import { cva, type VariantProps } from 'class-variance-authority';
import { Eye, EyeOff, X } from 'lucide-react';
import { type ComponentProps, useState } from 'react';
import { cn } from '../lib/cn.ts';
import { Button } from './button.tsx';
import { useFieldName } from './field-name.ts';
import { useLeaveAtPressOutside } from './focus-lock.ts';

const inputVariants = cva(
  [
    'w-full min-w-0 rounded-md border bg-input text-foreground shadow-xs outline-none transition-colors',
    'placeholder:text-muted-foreground focus-visible:ring-2 disabled:cursor-not-allowed disabled:opacity-50',
    'aria-invalid:border-destructive aria-invalid:ring-2 aria-invalid:ring-destructive/20',
  ],
  {
    variants: {
      variant: {
        default:
          'selection:bg-primary selection:text-primary-foreground focus-visible:border-primary/50 focus-visible:ring-primary/20',
        outline: 'bg-background focus-visible:border-primary/50 focus-visible:ring-primary/20',
        destructive:
          'selection:bg-destructive selection:text-destructive-foreground focus-visible:border-destructive focus-visible:ring-destructive/20',
      },
      size: {
        default: 'h-9 px-3 text-base md:text-sm',
        xs: 'h-7 px-3 text-xs',
        sm: 'h-7 px-3 text-sm',
        lg: 'h-10 px-4 text-base md:text-sm',
      },
    },
    defaultVariants: { variant: 'default', size: 'default' },
  },
);

export interface InputProps
  extends Omit<ComponentProps<'input'>, 'size'>,
    VariantProps<typeof inputVariants> {
  containerClassName?: string;
  /** With type "password": the text is shown. The caller keeps this state. */
  showPassword?: boolean;
  onShowPasswordChange?: (show: boolean) => void;
  showClearIcon?: boolean;
  onClear?: () => void;
}

export function Input({
  variant,
  size,
  type,
  className,
  containerClassName,
  showPassword = false,
  onShowPasswordChange,
  showClearIcon = false,
  onClear,
  onFocus,
  onBlur,
  ...props
}: InputProps) {
  const [focused, setFocused] = useState<HTMLElement | null>(null);
  const name = useFieldName(props);
  const isPassword = type === 'password';
  const hasReveal = isPassword && onShowPasswordChange !== undefined;
  const canClear = showClearIcon && onClear !== undefined;
  const hasClear = canClear && focused !== null && Boolean(props.value);
  const isWrapped = hasReveal || canClear;
  useLeaveAtPressOutside(focused, isWrapped ? focused?.parentElement : focused);

  const input = (
    <input
      {...name}
      {...props}
      type={isPassword && showPassword ? 'text' : type}
      className={cn(
        inputVariants({ variant, size }),
        hasReveal !== hasClear && 'pr-10',
        hasReveal && hasClear && 'pr-20',
        className,
      )}
      onFocus={(event) => {
        setFocused(event.currentTarget);
        onFocus?.(event);
      }}
      onBlur={(event) => {
        setFocused(null);
        onBlur?.(event);
      }}
    />
  );
  if (!isWrapped) return input;

  return (
    <div className={cn('relative w-full', containerClassName)}>
      {input}
      {hasReveal && (
        <Button
          variant="text"
          size="icon"
          className={cn(
            'absolute inset-y-0 right-0 h-full w-10 text-muted-foreground',
            hasClear && 'right-10',
          )}
          aria-label={showPassword ? 'Hide password' : 'Show password'}
          onClick={() => onShowPasswordChange(!showPassword)}
        >
          {showPassword ? <EyeOff className="size-4" /> : <Eye className="size-4" />}
        </Button>
      )}
      {hasClear && (
        <Button
          variant="text"
          size="icon"
          tabIndex={-1}
          className="absolute inset-y-0 right-0 h-full w-10 text-muted-foreground"
          aria-label="Clear input"
          // On the press, and without taking the focus: the button is there only while the field has it.
          onPointerDown={(event) => {
            event.preventDefault();
            onClear?.();
          }}
          onMouseDown={(event) => event.preventDefault()}
        >
          <X className="size-4" />
        </Button>
      )}
    </div>
  );
}

export const Textarea = ({ className, ...props }: ComponentProps<'textarea'>) => (
  <textarea
    {...useFieldName(props)}
    className={cn(
      'min-h-15 w-full resize-none rounded-md border bg-input px-3 py-2 text-base shadow-xs outline-none',
      'placeholder:text-muted-foreground focus-visible:border-primary/50 focus-visible:ring-2 focus-visible:ring-primary/20',
      'aria-invalid:border-destructive aria-invalid:ring-2 aria-invalid:ring-destructive/20',
      'disabled:cursor-not-allowed disabled:opacity-50 md:text-sm',
      className,
    )}
    {...props}
  />
);
