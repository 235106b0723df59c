import { type DragEvent, useState } from 'react';
import { takeDrop } from './state.ts';
import type { ConvertTool } from './tools.ts';

/** What an element needs to take drops. It has `data-over` while a drag is above it. */
export function useDropTarget(card?: ConvertTool) {
  const [over, setOver] = useState(false);
  return {
    'data-over': over || undefined,
    onDragOver(event: DragEvent) {
      event.preventDefault();
      event.stopPropagation();
      setOver(true);
    },
    onDragLeave: () => setOver(false),
    onDrop(event: DragEvent) {
      event.preventDefault();
      event.stopPropagation();
      setOver(false);
      takeDrop(event.dataTransfer, card);
    },
  };
}
