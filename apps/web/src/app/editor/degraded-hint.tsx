/*
 * Shows a notice while the renderer reports that it is degraded, until the user dismisses it. The
 * dismissal is component state, so the notice can return once the component is mounted anew.
 */
import { X } from 'lucide-react';
import { useState } from 'react';
import { useEditor } from '../../editor/use-editor.ts';
import { Button } from '../../ui/button.tsx';

/** Without a GPU frames are drawn slowly; another browser may have one. */
export function DegradedHint() {
  const isDegraded = useEditor(({ renderer }) => renderer.isDegraded);
  const [isDismissed, setIsDismissed] = useState(false);
  // Stays below both hooks, which React needs to run in the same order at every render.
  if (!isDegraded || isDismissed) return null;
  return (
    <p
      role="status"
      className="flex shrink-0 items-center justify-center gap-2 border-b bg-secondary px-4 py-0.5 text-secondary-foreground text-xs"
    >
      크롬에서 열면 가장 잘 돌아갑니다.
      <Button
        variant="ghost"
        size="icon"
        className="size-6"
        aria-label="Dismiss"
        onClick={() => setIsDismissed(true)}
      >
        <X className="size-3.5" />
      </Button>
    </p>
  );
}
