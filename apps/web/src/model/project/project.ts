/*
 * Holds the default canvas sizes and background, and builds the project that a person starts with.
 * The scene is made first, because the duration is measured from it and currentSceneId must point
 * to it.
 */
import { generateUUID } from '../../lib/uuid.ts';
import { DEFAULT_FPS } from '../time/frame-rate.ts';
import { buildDefaultScene, getProjectDurationFromScenes } from './scenes.ts';
import type { CanvasSize, Project } from './types.ts';

export const DEFAULT_CANVAS_SIZE: CanvasSize = { width: 1920, height: 1080 };

/**
 * The default size is the first preset, as the same object.
 */
export const DEFAULT_CANVAS_PRESETS: readonly CanvasSize[] = [
  DEFAULT_CANVAS_SIZE,
  { width: 1080, height: 1920 },
  { width: 1080, height: 1080 },
  { width: 1440, height: 1080 },
];

export const DEFAULT_BACKGROUND_COLOR = '#000000';

/** A new project with its empty main scene; `version` is that of the stored format. */
export function buildNewProject({ name, version }: { name: string; version: number }): Project {
  // The settings below leave out isCanvasSizeChosen, so hasChosenCanvasSize is false for a new
  // project even though its mode is 'preset'.
  const scene = buildDefaultScene({ name: '기본 장면', isMain: true });
  const now = new Date();
  return {
    metadata: {
      id: generateUUID(),
      name,
      duration: getProjectDurationFromScenes({ scenes: [scene] }),
      createdAt: now,
      updatedAt: now,
    },
    scenes: [scene],
    currentSceneId: scene.id,
    settings: {
      fps: DEFAULT_FPS,
      canvasSize: DEFAULT_CANVAS_SIZE,
      canvasSizeMode: 'preset',
      lastCustomCanvasSize: null,
      originalCanvasSize: null,
      background: { type: 'color', color: DEFAULT_BACKGROUND_COLOR },
    },
    version,
  };
}
