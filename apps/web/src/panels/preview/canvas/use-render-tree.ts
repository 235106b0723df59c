import { useEffect, useMemo, useRef } from 'react';
import { useEditor } from '../../../editor/use-editor.ts';
import { isEqual } from '../../../lib/is-equal.ts';
import { buildScene } from '../../../render/scene/build-scene.ts';
import type { RootNode } from '../../../render/scene/nodes.ts';

/** Gives the earlier of two equal values, so that an equal scene is not drawn again. */
function useSteady<Value>(value: Value): Value {
  const last = useRef(value);
  if (!isEqual(last.current, value)) last.current = value;
  return last.current;
}

/** The tree of what the scene shows now, live previews included; the renderer manager takes its snapshots from it. */
export function useRenderTree(): RootNode | null {
  const { renderer, timeline } = useEditor();
  const tracks = useEditor((editor) => editor.timeline.getPreviewTracks());
  const mediaAssets = useEditor(({ media }) => media.getAssets());
  const settings = useEditor(({ project }) => project.getActiveOrNull()?.settings);
  const scene = useSteady(
    tracks &&
      settings && { tracks, mediaAssets, background: settings.background, canvasSize: settings.canvasSize },
  );
  const renderTree = useMemo(
    () => (scene ? buildScene({ ...scene, duration: timeline.getTotalDuration(), isPreview: true }) : null),
    [scene, timeline],
  );
  useEffect(() => renderer.setRenderTree({ renderTree }), [renderer, renderTree]);
  return renderTree;
}
