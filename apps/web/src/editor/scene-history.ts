import { findCurrentScene } from '../model/project/scenes.ts';
import type { Scene } from '../model/project/types.ts';

type Scenes = readonly Scene[];

/** The scenes and which of them is open. */
export interface ScenesState {
  readonly scenes: Scenes;
  readonly activeSceneId: string | null;
}

/** The scenes before and after one step of the history, all by reference. */
export interface ScenesStep {
  readonly before: ScenesState;
  readonly after: ScenesState;
}

/** What a step can change in a scene. */
const UNDOABLE = ['name', 'tracks', 'bookmarks'] as const;

const byId = (scenes: Scenes) => new Map(scenes.map((scene) => [scene.id, scene]));

/** Takes the scenes from one side of a step to the other; what the step did not touch stays as it is now. */
function move(now: Scenes, { from, to }: { from: Scenes; to: Scenes }): Scenes {
  const present = byId(now);
  const origins = byId(from);
  return to.map((target) => {
    const scene = present.get(target.id);
    const origin = origins.get(target.id);
    if (!scene || !origin || scene === origin) return target;
    const changed = UNDOABLE.filter((field) => origin[field] !== target[field]);
    return changed.length
      ? { ...scene, ...Object.fromEntries(changed.map((field) => [field, target[field]])) }
      : scene;
  });
}

/** Clips and markers change in the open scene, and are taken back where the user can see it. */
function changesContent({ before, after }: ScenesStep): boolean {
  const origins = byId(before.scenes);
  return after.scenes.some((scene) => {
    const origin = origins.get(scene.id);
    return origin && (origin.tracks !== scene.tracks || origin.bookmarks !== scene.bookmarks);
  });
}

const open = (scenes: Scenes, sceneId: string | null): ScenesState => ({
  scenes,
  activeSceneId: findCurrentScene({ scenes, currentSceneId: sceneId ?? '' })?.id ?? null,
});

export function undoScenes(now: ScenesState, step: ScenesStep): ScenesState {
  const { before, after } = step;
  if (before.scenes === after.scenes) return now;
  const isDeletion = before.scenes.length > after.scenes.length;
  const returns = isDeletion || changesContent(step);
  return open(
    move(now.scenes, { from: after.scenes, to: before.scenes }),
    returns ? before.activeSceneId : now.activeSceneId,
  );
}

export function redoScenes(now: ScenesState, step: ScenesStep): ScenesState {
  const { before, after } = step;
  if (before.scenes === after.scenes) return now;
  return open(
    move(now.scenes, { from: before.scenes, to: after.scenes }),
    changesContent(step) ? before.activeSceneId : now.activeSceneId,
  );
}
