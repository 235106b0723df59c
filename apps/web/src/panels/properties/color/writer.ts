import { useEffect, useState } from 'react';
import { useEditor } from '../../../editor/use-editor.ts';
import { migrateLegacyColorParams } from '../../../model/color/legacy-params.ts';
import type { TrackElement } from '../../../model/elements/types.ts';
import { CORVELA_KEY } from '../../../model/params/color-params.ts';
import type { ElementParams } from '../../../model/params/types.ts';

/** Any change switches the grade on, unless it names the switch itself. */
export interface CorvelaWriter {
  preview(updates: ElementParams): void;
  /** What was previewed becomes one step of the history. */
  commit(): void;
  set(updates: ElementParams): void;
}

export function useCorvelaWriter({
  trackId,
  element,
}: {
  trackId: string;
  element: TrackElement;
}): CorvelaWriter {
  const { timeline } = useEditor();
  const ref = { trackId, elementId: element.id };
  const preview = (updates: ElementParams) => {
    // Read now: a table's import ends long after this was drawn.
    const clip = timeline.getElementToEdit(ref);
    if (!clip) return;
    const params = { ...migrateLegacyColorParams(clip.params), [CORVELA_KEY.enabled]: true, ...updates };
    timeline.previewElements({ updates: [{ elementId: element.id, updates: { params } }] });
  };
  const commit = () => timeline.commitPreview();
  return {
    preview,
    commit,
    set(updates) {
      preview(updates);
      commit();
    },
  };
}

/** The panel shows the committed clip; a control shows what it has previewed, for as long as the preview lasts. */
export function useRunningValue<Value>(committed: Value, onPreview: (value: Value) => void) {
  const { timeline } = useEditor();
  const [running, setRunning] = useState<Value | null>(null);
  useEffect(
    () =>
      timeline.subscribe(() => {
        if (!timeline.isPreviewActive()) setRunning(null);
      }),
    [timeline],
  );
  const preview = (value: Value) => {
    setRunning(value);
    onPreview(value);
  };
  return [running ?? committed, preview] as const;
}
