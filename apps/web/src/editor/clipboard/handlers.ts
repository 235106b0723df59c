import type { Command } from '../command.ts';
import { ElementsClipboardHandler } from './elements-handler.ts';
import { KeyframesClipboardHandler } from './keyframes-handler.ts';
import type { ClipboardEntry, ClipboardHandler, CopyContext, PasteContext } from './types.ts';

/** In the order in which they are asked to copy: selected keyframes go before the clips they belong to. */
const HANDLERS: readonly ClipboardHandler[] = [KeyframesClipboardHandler, ElementsClipboardHandler];

export const copyClipboardEntry = ({ context }: { context: CopyContext }): ClipboardEntry | null =>
  HANDLERS.find((handler) => handler.canCopy(context))?.copy(context) ?? null;

export const buildPasteClipboardCommand = (input: {
  entry: ClipboardEntry;
  context: PasteContext;
}): Command | null => HANDLERS.find(({ type }) => type === input.entry.type)?.paste(input) ?? null;
