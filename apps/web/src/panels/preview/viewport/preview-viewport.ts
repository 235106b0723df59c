/*
 * Keeps the zoom and center of the preview and shares them through a context. One View is the
 * source: sizes are fitted into it during render, and the wheel, the middle-button pan and the
 * zoom calls change it through setView. From that view the hook derives the flags, the scene box
 * and the conversions, so drawing and hit tests agree on the same numbers. The hook's result must
 * be handed to the provider before usePreviewViewport can read it.
 */
import { createContext, type PointerEvent, useContext, useEffect, useMemo, useState } from 'react';
import { useGestureController, useGestureView } from '../../../lib/gesture-controller.ts';
import { type Holder, useCommittedRef } from '../../../lib/use-committed-ref.ts';
import {
  type CanvasPoint,
  canvasToOverlay,
  fitView,
  getDisplayScale,
  getFit,
  getSceneBox,
  type OverlayPoint,
  overlayToCanvas,
  panFrom,
  positionToCanvas,
  resizeView,
  type ScreenPoint,
  type View,
  zoomTo,
} from './geometry.ts';
import { PanController } from './pan-controller.ts';
import { listenToWheel } from './wheel.ts';

/** What the preview shows of the picture, for everything that is drawn over it or pressed on it. */
export interface PreviewViewport {
  /** The picture is larger than the viewport. */
  readonly canPan: boolean;
  readonly isAtFit: boolean;
  readonly isPanning: boolean;
  /** The size of a project pixel on the screen. */
  readonly zoomPercent: number;
  /** The picture's box, in overlay pixels. */
  readonly sceneLeft: number;
  readonly sceneTop: number;
  readonly sceneWidth: number;
  readonly sceneHeight: number;

  /** Null while the viewport isn't on the page. */
  screenToCanvas(point: ScreenPoint): CanvasPoint | null;
  canvasToOverlay(point: { canvasX: number; canvasY: number }): OverlayPoint;
  positionToOverlay(point: { positionX: number; positionY: number }): OverlayPoint;
  getDisplayScale(): { x: number; y: number };
  /** A distance on the screen in project pixels. */
  screenPixelsToLogicalThreshold(input: { screenPixels: number }): { x: number; y: number };

  fitToScreen(): void;
  setViewportPercent(input: { percent: number }): void;
  scaleZoom(input: { factor: number }): void;
  panByScreenDelta(input: { deltaX: number; deltaY: number }): void;

  /** Whoever takes the pointer on the preview offers it here first; true when panning took it. */
  handlePanPointerDown(event: PointerEvent): boolean;
  handlePanPointerMove(event: PointerEvent): boolean;
  handlePanPointerUp(event: PointerEvent): boolean;
}

const Context = createContext<PreviewViewport | null>(null);
export const PreviewViewportProvider = Context.Provider;

export function usePreviewViewport(): PreviewViewport {
  // Null is the context's default, so a component outside the provider fails here at once and not
  // later on a missing method.
  const viewport = useContext(Context);
  if (!viewport) throw new Error('usePreviewViewport must be used within PreviewViewportProvider');
  return viewport;
}

interface ViewportInput {
  readonly canvasWidth: number;
  readonly canvasHeight: number;
  readonly viewportWidth: number;
  readonly viewportHeight: number;
  readonly element: Holder<HTMLElement | null>;
}

/** Zoom and place of the preview's picture; the element takes the wheel. */
export function usePreviewViewportState(input: ViewportInput): PreviewViewport {
  const { canvasWidth, canvasHeight, viewportWidth, viewportHeight, element } = input;
  const sizes = {
    canvas: { width: canvasWidth, height: canvasHeight },
    viewport: { width: viewportWidth, height: viewportHeight },
  };
  const [stored, setView] = useState(() => fitView(sizes));
  // The view is corrected in the same render, so nothing is drawn with old sizes. Storing it
  // during render makes React render again at once; that ends because resizeView gives back the
  // same object when the sizes match. Returning a fresh but equal view there would loop.
  const view = resizeView(stored, sizes);
  if (view !== stored) setView(view);

  // The controller keeps the center from the moment of the press and reports the whole distance
  // since then, so moves don't add up rounding errors. The effect below returns pan.cancel as its
  // cleanup, which therefore runs when the picture size changes and when the component goes away.
  const pan = useGestureController(PanController, {
    canPan: view.zoom > 1,
    center: view.center,
    panFrom: (start, distance) => setView((current) => panFrom(current, start, distance)),
  });
  const isPanning = useGestureView(pan, () => pan.isActive);
  // biome-ignore lint/correctness/useExhaustiveDependencies: another picture size ends a pan
  useEffect(() => pan.cancel, [pan, canvasWidth, canvasHeight]);

  // The object changes only with the view, the panning flag or the other dependencies, so readers
  // of the context aren't rendered again for unrelated renders.
  const viewport = useMemo(
    (): PreviewViewport => ({
      ...describeView(view),
      isPanning,
      screenToCanvas: ({ clientX, clientY }) => {
        // Measured on each call, because the element may have moved on the page without changing
        // its size.
        const box = element.current?.getBoundingClientRect();
        return box ? overlayToCanvas(view, { x: clientX - box.left, y: clientY - box.top }) : null;
      },
      // fitView serves as the updater: it takes the canvas and viewport from the current view and
      // resets zoom and center.
      fitToScreen: () => setView(fitView),
      // Percent counts project pixels, while zoom is relative to fit. With a fit of 0.5, 100
      // percent is zoom 2. zoomTo then clamps to its limits, so the same fit allows 12.5 to 800
      // percent.
      setViewportPercent: ({ percent }) =>
        setView((current) => zoomTo(current, percent / 100 / getFit(current))),
      // Works from the current view, not the rendered one, so several calls before a render
      // multiply instead of overwriting each other.
      scaleZoom: ({ factor }) => setView((current) => zoomTo(current, current.zoom * factor)),
      // A positive delta moves the center right or down, so the picture slides the other way. At
      // fit or smaller the same view is returned and nothing changes.
      panByScreenDelta: ({ deltaX, deltaY }) =>
        setView((current) =>
          current.zoom > 1 ? panFrom(current, current.center, { x: deltaX, y: deltaY }) : current,
        ),
      handlePanPointerDown: pan.onPointerDown,
      handlePanPointerMove: pan.onPointerMove,
      handlePanPointerUp: pan.onPointerUp,
    }),
    [view, isPanning, pan, element],
  );

  // The wheel listener outlives many renders, so it asks for the newest viewport through this ref.
  // Listening again for each new view would cancel the frame in which the summed wheel movement is
  // applied.
  const newest = useCommittedRef(viewport);
  useEffect(
    () => (element.current ? listenToWheel(element.current, () => newest.current) : undefined),
    [element, newest],
  );
  return viewport;
}

/**
 * Above zoom 1 at least one side of the picture is larger than the viewport, which is why canPan
 * needs only the zoom. The other side may still fit, and geometry keeps it in the middle. The
 * small tolerance in isAtFit absorbs rounding from percent back to zoom.
 */
function describeView(view: View) {
  const scale = getDisplayScale(view);
  const { left, top, width, height } = getSceneBox(view);
  return {
    canPan: view.zoom > 1,
    isAtFit: Math.abs(view.zoom - 1) <= 0.001,
    zoomPercent: Math.round(100 * scale),
    sceneLeft: left,
    sceneTop: top,
    sceneWidth: width,
    sceneHeight: height,
    canvasToOverlay: ({ canvasX, canvasY }: { canvasX: number; canvasY: number }) =>
      canvasToOverlay(view, { x: canvasX, y: canvasY }),
    positionToOverlay: ({ positionX, positionY }: { positionX: number; positionY: number }) =>
      canvasToOverlay(view, positionToCanvas(view, { x: positionX, y: positionY })),
    getDisplayScale: () => ({ x: scale, y: scale }),
    // The scale is divided out so that a distance feels the same at any zoom: 8 screen pixels are
    // 16 project pixels at scale 0.5 and 4 at scale 2.
    screenPixelsToLogicalThreshold: ({ screenPixels }: { screenPixels: number }) => ({
      x: screenPixels / scale,
      y: screenPixels / scale,
    }),
  };
}
