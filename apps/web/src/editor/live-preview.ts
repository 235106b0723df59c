import { isEqual } from '../lib/is-equal.ts';
import type { ElementUpdates } from '../model/elements/types.ts';
import { layOver } from '../model/elements/update.ts';
import { getSceneElements, mapSceneElements } from '../model/project/scene-tracks.ts';
import type { SceneTracks } from '../model/project/types.ts';

export interface PreviewUpdate {
  readonly elementId: string;
  /** Each field replaces the clip's whole field: a previewed `params` must be complete. */
  readonly updates: ElementUpdates;
}

const pickChanged = (values: object, earlier: object = {}) =>
  Object.fromEntries(
    Object.entries(values).filter(([key, value]) => earlier[key as keyof typeof earlier] !== value),
  );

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

  /** Whether any clip would be another one. */
  changes(tracks: SceneTracks): boolean {
    return getSceneElements({ tracks }).some((element) => {
      const patch = this.#patches.get(element.id);
      return patch && !isEqual({ ...element, ...patch }, element);
    });
  }

  /**
   * Lays the preview over clips that another edit has changed. A whole `params` was made from the clip as it was:
   * only the values that differ from that are the preview's own.
   */
  carryOver({ before, after }: { before: SceneTracks; after: SceneTracks }): void {
    for (const [id, patch] of this.#patches) {
      const [from, to] = [before, after].map((tracks) =>
        getSceneElements({ tracks }).find((element) => element.id === id),
      );
      if (!from || !to || from === to) continue;
      const own = (field: 'params' | 'animations') =>
        patch[field] && { [field]: { ...to[field], ...pickChanged(patch[field], from[field]) } };
      this.#patches.set(id, { ...patch, ...own('params'), ...own('animations') });
    }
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
        return patch ? layOver(element, patch) : element;
      },
    });
  }
}
