/*
 * Puts the preview together: the rendered canvas, the layers over it, the context menu and the
 * toolbar. The measured size of the frame and the project's canvas size make one viewport, which
 * the provider hands to everything inside, so that layers and handles agree on where the picture
 * lies. A change of either size goes through this component.
 */
import { useRef, useState } from 'react';
import { useEditor } from '../../editor/use-editor.ts';
import type { PreviewOverlayInstance } from '../../model/timeline/preview-overlays.ts';
import { ContextMenu, ContextMenuTrigger } from '../../ui/context-menu.tsx';
import { PreviewCanvas } from './canvas/preview-canvas.tsx';
import { type OverlayChoice, PreviewContextMenu } from './context-menu.tsx';
import { PreviewInteractionOverlay } from './interaction/interaction-overlay.tsx';
import { PreviewOverlayLayer } from './overlay-layer.tsx';
import { PreviewToolbar } from './toolbar/preview-toolbar.tsx';
import { useFullscreen } from './use-fullscreen.ts';
import { PreviewViewportProvider, usePreviewViewportState } from './viewport/preview-viewport.ts';
import { useContentSize } from './viewport/use-content-size.ts';

interface PreviewPanelProps extends OverlayChoice {
  overlayInstances: readonly PreviewOverlayInstance[];
}

/** The picture at the playhead, with all that can be done on it. */
export function PreviewPanel({ overlayInstances, ...overlayChoice }: PreviewPanelProps) {
  const settings = useEditor(({ project }) => project.getActive().settings);
  // Held in state and not in a ref, so that setting it renders again and the fullscreen hook and
  // the menu receive the section instead of null. The menu needs it as its container because a
  // fullscreen element shows only what is inside it.
  const [panel, setPanel] = useState<HTMLElement | null>(null);
  const { toggleFullscreen } = useFullscreen(panel);
  // The inner frame, not the whole section, is measured, so the toolbar's height doesn't count as
  // room for the picture.
  const element = useRef<HTMLDivElement>(null);
  const size = useContentSize(element);
  const viewport = usePreviewViewportState({
    canvasWidth: settings.canvasSize.width,
    canvasHeight: settings.canvasSize.height,
    viewportWidth: size.width,
    viewportHeight: size.height,
    element,
  });
  // The order of the children in the frame matters: the interaction overlay sits between the two
  // planes, so an instance over it can take the pointer first.
  return (
    <section
      ref={setPanel}
      aria-label="미리보기"
      className="flex size-full flex-col overflow-hidden rounded-lg border bg-panel [&:fullscreen]:rounded-none [&:fullscreen]:border-0"
    >
      <PreviewViewportProvider value={viewport}>
        <ContextMenu>
          <ContextMenuTrigger asChild>
            {/* Handles on the frame's edge reach into the margin; the picture doesn't. */}
            <div
              ref={element}
              className="relative isolate mx-2 mt-2 min-h-0 grow overflow-clip [overflow-clip-margin:8px]"
            >
              <div className="absolute inset-0 overflow-hidden">
                <PreviewCanvas settings={settings} />
              </div>
              <PreviewOverlayLayer instances={overlayInstances} plane="under-interaction" />
              <PreviewInteractionOverlay />
              <PreviewOverlayLayer instances={overlayInstances} plane="over-interaction" />
            </div>
          </ContextMenuTrigger>
          <PreviewContextMenu container={panel} onToggleFullscreen={toggleFullscreen} {...overlayChoice} />
        </ContextMenu>
        <PreviewToolbar onToggleFullscreen={toggleFullscreen} />
      </PreviewViewportProvider>
    </section>
  );
}
