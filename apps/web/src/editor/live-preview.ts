import type { ElementUpdates, TrackElement } from '../model/elements/types.ts';
import { mapSceneElements } from '../model/project/scene-tracks.ts';
import type { SceneTracks } from '../model/project/types.ts';

export interface PreviewUpdate {
  readonly elementId: string;
  /** Each field replaces the clip's whole field: a previewed `params` must be complete. */
  readonly updates: ElementUpdates;
}

/** What a gesture in progress shows in place of some clips. The scene itself never holds it. */
export class LivePreview {
  readonly #patches = new Map<string, ElementUpdates>();
  /** The last result, so that views get the same objects until something changes. */
  #shown: { readonly from: SceneTracks; readonly tracks: SceneTracks } | null = null;

  get isActive(): boolean {
    return this.#patches.size > 0;
  }

  /** Says whether a value changed since the last preview. */
  add(updates: readonly PreviewUpdate[]): boolean {
    const changed = updates.filter(({ elementId, updates }) => {
      const patch: ElementUpdates = this.#patches.get(elementId) ?? {};
      const isChanged = (Object.keys(updates) as (keyof ElementUpdates)[]).some(
        (field) => !(field in patch && Object.is(patch[field], updates[field])),
      );
      if (isChanged) this.#patches.set(elementId, { ...patch, ...updates });
      return isChanged;
    });
    if (changed.length) this.#shown = null;
    return changed.length > 0;
  }

  apply(tracks: SceneTracks): SceneTracks {
    if (!this.isActive) return tracks;
    if (this.#shown?.from !== tracks) this.#shown = { from: tracks, tracks: this.#overlay(tracks) };
    return this.#shown.tracks;
  }

  clear(): void {
    this.#patches.clear();
    this.#shown = null;
  }

  #overlay(tracks: SceneTracks): SceneTracks {
    return mapSceneElements({
      tracks,
      update: (element) => {
        const patch = this.#patches.get(element.id);
        return patch ? ({ ...element, ...patch } as TrackElement) : element;
      },
    });
  }
}
