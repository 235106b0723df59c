import type { ReactNode } from 'react';

/** Something that can be drawn over the preview; the preview's menu switches it on and off. */
export interface PreviewOverlayDefinition {
  readonly id: string;
  readonly label: string;
  readonly defaultVisible?: boolean;
}

export interface PreviewOverlayControl extends PreviewOverlayDefinition {
  readonly isVisible: boolean;
}

interface Box {
  readonly x?: number;
  readonly y?: number;
  readonly width?: number;
  readonly height?: number;
}

export type PreviewOverlayMount =
  /** On the picture or in the panel, in screen pixels. */
  | (Box & { readonly kind: 'scene' | 'viewport' })
  /** Stacked in a corner of the panel. */
  | {
      readonly kind: 'hud';
      readonly anchor: 'top-left' | 'top-right' | 'bottom-left' | 'bottom-right';
      readonly order?: number;
    };

/** One piece to draw over the preview now. */
export interface PreviewOverlayInstance {
  readonly id: string;
  /** Below or above the layer that takes the pointer; above when absent. */
  readonly plane?: 'under-interaction' | 'over-interaction';
  readonly zIndex?: number;
  /** "none" when absent. */
  readonly pointerEvents?: 'none' | 'auto';
  readonly mount: PreviewOverlayMount;
  render(scene: { readonly sceneWidth: number; readonly sceneHeight: number }): ReactNode;
}

export interface PreviewOverlaySourceResult {
  readonly definitions: readonly PreviewOverlayDefinition[];
  readonly instances: readonly PreviewOverlayInstance[];
}

interface StoredVisibility {
  readonly overlay: PreviewOverlayDefinition;
  readonly overlays: Readonly<Record<string, boolean>>;
}

export const isPreviewOverlayVisible = ({ overlay, overlays }: StoredVisibility): boolean =>
  overlays[overlay.id] ?? overlay.defaultVisible ?? true;

export const createPreviewOverlayControl = ({
  overlay,
  overlays,
}: StoredVisibility): PreviewOverlayControl => ({
  ...overlay,
  isVisible: isPreviewOverlayVisible({ overlay, overlays }),
});

/** A definition met again replaces the earlier one in its place. */
export function mergePreviewOverlaySources({
  sources,
}: {
  sources: readonly PreviewOverlaySourceResult[];
}): PreviewOverlaySourceResult {
  const definitions = new Map(sources.flatMap((source) => source.definitions.map((one) => [one.id, one])));
  return { definitions: [...definitions.values()], instances: sources.flatMap((source) => source.instances) };
}
