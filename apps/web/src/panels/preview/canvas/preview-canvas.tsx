import { useEffect, useLayoutEffect, useMemo, useRef, useState } from 'react';
import { GPU_LOST } from '../../../core/index.ts';
import type { EditorCore } from '../../../editor/core.ts';
import { useEditor } from '../../../editor/use-editor.ts';
import type { CanvasSize, ProjectSettings } from '../../../model/project/types.ts';
import { CanvasRenderer } from '../../../render/canvas-renderer.ts';
import { getShownTime } from '../interaction/inputs.ts';
import { usePreviewViewport } from '../viewport/preview-viewport.ts';
import { FrameKeeper, onFrameOutdated } from './frame-keeper.ts';
import { useRafLoop } from './use-raf-loop.ts';
import { useRenderTree } from './use-render-tree.ts';

function useCanvasRenderer({ canvasSize, fps }: ProjectSettings): CanvasRenderer {
  const { width, height } = canvasSize;
  const { numerator, denominator } = fps;
  return useMemo(
    () => new CanvasRenderer({ width, height, fps: { numerator, denominator } }),
    [width, height, numerator, denominator],
  );
}

/** The film plays or is scrubbed, or something in it is being dragged. */
const isMoving = ({ playback, timeline }: EditorCore) =>
  playback.getIsPlaying() || playback.getIsScrubbing() || timeline.isPreviewActive();

/**
 * A moving picture gets no more pixels than the screen shows of it: without a strong GPU a large one moves several
 * times as smoothly. The still picture has them all.
 */
function toScreenSize({ width, height }: CanvasSize, shownWidth: number): CanvasSize {
  const scale = Math.min(1, (shownWidth * window.devicePixelRatio) / width);
  return { width: Math.round(width * scale), height: Math.round(height * scale) };
}

/** The picture at the playhead, drawn at the project's size and scaled by the browser. */
export function PreviewCanvas({ settings }: { settings: ProjectSettings }) {
  const editor = useEditor();
  const tree = useRenderTree();
  const renderer = useCanvasRenderer(settings);
  const { sceneLeft, sceneTop, sceneWidth, sceneHeight } = usePreviewViewport();
  const box = useRef<HTMLDivElement>(null);

  const [problems, setProblems] = useState('');
  // The page has one canvas for all pictures: it is on loan here.
  useLayoutEffect(() => {
    const canvas = renderer.getOutputCanvas();
    const place = box.current;
    canvas.className = 'block size-full';
    place?.append(canvas);
    // The picture is gone until the next frame is drawn.
    const onLost = () => setProblems(GPU_LOST);
    canvas.addEventListener('webglcontextlost', onLost);
    return () => {
      canvas.removeEventListener('webglcontextlost', onLost);
      if (canvas.parentElement === place) canvas.remove();
    };
  }, [renderer]);

  const [frames] = useState(() => new FrameKeeper((drawn) => setProblems(drawn.problems.join('\n'))));
  useEffect(() => onFrameOutdated(frames.invalidate), [frames]);
  useRafLoop(() => {
    if (!tree) return;
    const isDraft = isMoving(editor);
    const size = isDraft ? toScreenSize(settings.canvasSize, sceneWidth) : settings.canvasSize;
    frames.show({ renderer, tree, size, isDraft, time: getShownTime(editor) });
  });

  const { background } = settings;
  const place = { left: sceneLeft, top: sceneTop, width: sceneWidth, height: sceneHeight };
  return (
    <>
      <div
        ref={box}
        className="absolute outline outline-border"
        style={{ ...place, background: background.type === 'blur' ? 'transparent' : background.color }}
      />
      {problems && (
        <div className="absolute grid place-items-center p-4" style={place}>
          <p
            role="status"
            className="whitespace-pre-line rounded-md bg-black/75 px-3 py-2 text-center text-sm text-white"
          >
            {problems}
          </p>
        </div>
      )}
    </>
  );
}
