import { useRef } from 'react';
import { useEditor } from '../../editor/use-editor.ts';
import type { PreviewOverlayControl, PreviewOverlayInstance } from '../../model/timeline/preview-overlays.ts';
import { PreviewCanvas } from './canvas/preview-canvas.tsx';
import { PreviewInteractionOverlay } from './interaction/interaction-overlay.tsx';
import { PreviewOverlayLayer } from './overlay-layer.tsx';
import { PreviewViewportProvider, usePreviewViewportState } from './viewport/preview-viewport.ts';
import { useContentSize } from './viewport/use-content-size.ts';

interface PreviewPanelProps {
  overlayControls: readonly PreviewOverlayControl[];
  overlayInstances: readonly PreviewOverlayInstance[];
  onOverlayVisibilityChange: (change: { overlayId: string; isVisible: boolean }) => void;
}

/** The picture at the playhead, with all that can be done on it. */
export function PreviewPanel({ overlayInstances }: PreviewPanelProps) {
  const settings = useEditor(({ project }) => project.getActive().settings);
  const element = useRef<HTMLDivElement>(null);
  const size = useContentSize(element);
  const viewport = usePreviewViewportState({
    canvasWidth: settings.canvasSize.width,
    canvasHeight: settings.canvasSize.height,
    viewportWidth: size.width,
    viewportHeight: size.height,
    element,
  });
  return (
    <section
      aria-label="미리보기"
      className="flex size-full flex-col overflow-hidden rounded-lg border bg-panel"
    >
      <PreviewViewportProvider value={viewport}>
        <div className="flex min-h-0 grow p-2 pb-0">
          <div ref={element} className="relative isolate grow overflow-hidden">
            <PreviewCanvas settings={settings} />
            <PreviewOverlayLayer instances={overlayInstances} plane="under-interaction" />
            <PreviewInteractionOverlay />
            <PreviewOverlayLayer instances={overlayInstances} plane="over-interaction" />
          </div>
        </div>
      </PreviewViewportProvider>
    </section>
  );
}
