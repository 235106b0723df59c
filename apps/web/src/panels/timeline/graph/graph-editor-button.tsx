import { ChartSpline } from 'lucide-react';
import { useEffect, useState } from 'react';
import { useEditor } from '../../../editor/use-editor.ts';
import { registerCanceller } from '../../../lib/cancel-registry.ts';
import { resolveGraphEditorSelectionState } from '../../../model/animation/graph-selection.ts';
import { Button } from '../../../ui/button.tsx';
import { focusPanel } from '../../../ui/layers.tsx';
import { Popover, PopoverContent, PopoverTrigger } from '../../../ui/popover.tsx';
import { ToolbarButton } from '../toolbar/toolbar-button.tsx';
import { BezierCurveEditor } from './bezier-curve-editor.tsx';
import { commitCurve } from './curve-controller.ts';
import { PresetTabs } from './preset-tabs.tsx';

/** Opens the editor for the curve that follows the selected keyframes, or tells why there is none. */
export function GraphEditorButton() {
  const editor = useEditor();
  const [isOpen, setIsOpen] = useState(false);
  const [preferredComponentKey, setPreferredComponentKey] = useState<string | null>(null);
  const selectedKeyframes = useEditor(({ selection }) => selection.getSelectedKeyframes());
  const tracks = useEditor(({ timeline }) =>
    selectedKeyframes.length > 0 ? timeline.getPreviewTracks() : null,
  );
  const state = resolveGraphEditorSelectionState({ tracks, selectedKeyframes, preferredComponentKey });
  const isReady = state.status === 'ready';
  useEffect(() => (isOpen ? registerCanceller({ fn: () => setIsOpen(false) }) : undefined), [isOpen]);

  return (
    <Popover open={isOpen} onOpenChange={setIsOpen}>
      <ToolbarButton
        icon={<ChartSpline />}
        tooltip={isReady ? 'Open graph editor' : state.message}
        disabled={!isReady && !isOpen}
        buttonWrapper={(button) => <PopoverTrigger asChild>{button}</PopoverTrigger>}
      />
      <PopoverContent
        side="top"
        sideOffset={8}
        className="flex w-64 flex-col gap-3 p-3"
        onOpenAutoFocus={focusPanel}
      >
        {state.componentOptions.length > 1 && (
          <div className="flex gap-1">
            {state.componentOptions.map(({ key, label }) => (
              <Button
                key={key}
                size="sm"
                variant={key === state.activeComponentKey ? 'secondary' : 'ghost'}
                className="grow"
                onClick={() => setPreferredComponentKey(key)}
              >
                {label}
              </Button>
            ))}
          </div>
        )}
        {isReady ? (
          // A drag ends with the closing, not with the fading that follows it.
          <BezierCurveEditor key={String(isOpen)} graph={state} />
        ) : (
          <p className="flex min-h-29.5 items-center justify-center rounded-md border border-dashed p-3 text-center text-muted-foreground text-xs">
            {state.message}
          </p>
        )}
        <PresetTabs
          value={isReady ? state.cubicBezier : null}
          onChoose={(curve) => isReady && commitCurve(editor, state, curve)}
        />
      </PopoverContent>
    </Popover>
  );
}
