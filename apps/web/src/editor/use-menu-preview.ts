import { useRef } from 'react';
import { useEditor } from './use-editor.ts';

/** For a menu whose items show themselves under the pointer: unless one is chosen, the preview goes with the pointer. */
export function useMenuPreview() {
  const { timeline } = useEditor();
  const isCommitted = useRef(false);
  const discard = () => {
    if (!isCommitted.current) timeline.discardPreview();
  };
  return {
    onPointerLeave: discard,
    onOpenChange: (isOpen: boolean) => {
      if (isOpen) return;
      discard();
      isCommitted.current = false;
    },
    markCommitted: () => {
      isCommitted.current = true;
    },
  };
}
