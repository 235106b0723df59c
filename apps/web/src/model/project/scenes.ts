/*
 * Builds scenes and answers which one is the main one, the current one or the one to show after a
 * deletion. The functions take the list of scenes and return a scene or a list without changing
 * their input. Several of them fall back on the main scene, which ensureMainScene puts in place
 * where it is absent.
 */
import { generateUUID } from '../../lib/uuid.ts';
import { ZERO_MEDIA_TIME } from '../time/media-time.ts';
import type { MediaTime } from '../time/types.ts';
import { calculateTotalDuration } from './scene-tracks.ts';
import { buildMainTrack } from './tracks.ts';
import type { Scene, SceneTracks } from './types.ts';

type Scenes = readonly Scene[];

export interface NewScene {
  readonly name: string;
  readonly isMain?: boolean;
  /** Without them the scene is empty. */
  readonly tracks?: SceneTracks;
}

export function buildDefaultScene({ name, isMain = false, tracks }: NewScene): Scene {
  // One Date serves both fields, so a new scene has equal creation and update times.
  const now = new Date();
  return {
    id: generateUUID(),
    name,
    isMain,
    tracks: tracks ?? { overlay: [], main: buildMainTrack(), audio: [] },
    bookmarks: [],
    createdAt: now,
    updatedAt: now,
  };
}

export const getMainScene = ({ scenes }: { scenes: Scenes }): Scene | null =>
  scenes.find(({ isMain }) => isMain) ?? null;

/**
 * The added scene goes to the front, and the others keep their order.
 */
export const ensureMainScene = ({ scenes }: { scenes: Scenes }): Scenes =>
  getMainScene({ scenes }) ? scenes : [buildDefaultScene({ name: 'Main scene', isMain: true }), ...scenes];

export const canDeleteScene = ({ scene }: { scene: Scene }): { canDelete: boolean; reason?: string } =>
  scene.isMain ? { canDelete: false, reason: 'Cannot delete main scene' } : { canDelete: true };

export function getFallbackSceneAfterDelete(input: {
  scenes: Scenes;
  deletedSceneId: string;
  currentSceneId: string;
}): Scene | null {
  const { scenes, deletedSceneId, currentSceneId } = input;
  // Null if the list has no main scene; unlike findCurrentScene, this does not go on to the first
  // one.
  if (currentSceneId === deletedSceneId) return getMainScene({ scenes });
  return scenes.find(({ id }) => id === currentSceneId) ?? null;
}

export const findCurrentScene = (input: { scenes: Scenes; currentSceneId: string }): Scene | null =>
  input.scenes.find(({ id }) => id === input.currentSceneId) ??
  getMainScene(input) ??
  input.scenes[0] ??
  null;

/**
 * The array is new even if no id matches, but scenes that do not match stay the same objects.
 * updatedAt changes only if the updates carry it.
 */
export const updateSceneInArray = (input: {
  scenes: Scenes;
  sceneId: string;
  updates: Partial<Scene>;
}): readonly Scene[] =>
  input.scenes.map((scene) => (scene.id === input.sceneId ? { ...scene, ...input.updates } : scene));

/** How long the project is: its main scene. */
export function getProjectDurationFromScenes({ scenes }: { scenes: Scenes }): MediaTime {
  const scene = getMainScene({ scenes }) ?? scenes[0];
  return scene?.tracks ? calculateTotalDuration({ tracks: scene.tracks }) : ZERO_MEDIA_TIME;
}
