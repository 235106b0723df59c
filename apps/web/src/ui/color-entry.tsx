/*
 * Shows a colour as editable text and hands back digits once the text can be read. Keystrokes live
 * in local state and leave the caller alone until the field loses focus; a readable paste is
 * handed over at once.
 */
import { useState } from 'react';
import { isComposing } from '../lib/dom.ts';
import {
  type ColorDigits,
  type ColorFormat,
  formatColor,
  parseColor,
  readColorText,
  readDigits,
  withAlpha,
} from './color-text.ts';
import { Input, type InputProps } from './input.tsx';

interface ColorEntryProps extends Omit<InputProps, 'value' | 'onChange'> {
  value: ColorDigits;
  format: ColorFormat;
  /** Told once for each entered or pasted colour. */
  onEnter: (value: ColorDigits) => void;
}

/** A colour as text. What was typed stays until it is read or the colour changes; left untouched, it tells nothing. */
export function ColorEntry({ value, format, onEnter, ...props }: ColorEntryProps) {
  const shown = formatColor(value, format);
  // `over` is the formatted colour the typing began from. When the value or the format changes,
  // `shown` no longer equals it and the draft is ignored.
  const [typed, setTyped] = useState<{ text: string; over: string } | null>(null);
  const text = typed?.over === shown ? typed.text : shown;

  const enter = (digits: ColorDigits | null) => {
    if (digits === null) return false;
    setTyped(null);
    // Six digits carry no opacity, so the current one is kept: "00ff00" entered over "ff000080"
    // gives "00ff0080".
    onEnter(digits.length === 8 ? digits : withAlpha(digits, readDigits(value).alpha));
    return true;
  };

  return (
    <Input
      size="sm"
      spellCheck={false}
      autoComplete="off"
      {...props}
      value={text}
      onChange={(event) => {
        const next = event.currentTarget.value;
        setTyped({ text: format === 'hex' ? next.replace('#', '') : next, over: shown });
      }}
      onBlur={() => {
        if (typed?.over === shown) enter(parseColor(text, format));
      }}
      onKeyDown={(event) => {
        // Leaving the field runs `onBlur`, so Enter and blur share one path.
        if (event.key === 'Enter' && !isComposing(event)) event.currentTarget.blur();
      }}
      onPaste={(event) => {
        if (enter(readColorText(event.clipboardData.getData('text/plain')))) event.preventDefault();
      }}
    />
  );
}
