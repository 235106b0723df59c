import {
  buildDefaultScene,
  canDeleteScene,
  getFallbackSceneAfterDelete,
  type NewScene,
  updateSceneInArray,
} from '../../model/project/scenes.ts';
import { Command, type CommandResult } from '../command.ts';
import type { Editor } from '../editor.ts';

/** Adds a scene at the end; the open one stays open. */
export class CreateSceneCommand extends Command<NewScene> {
  readonly #scene = buildDefaultScene(this.input);

  execute({ scenes }: Editor): CommandResult {
    scenes.setScenes({ scenes: [...scenes.getScenes(), this.#scene] });
    return {};
  }

  getSceneId(): string {
    return this.#scene.id;
  }
}

/** Deletes any scene but the main one, which opens when the open scene goes. */
export class DeleteSceneCommand extends Command<string> {
  execute({ scenes }: Editor): CommandResult {
    const list = scenes.getScenes();
    const scene = list.find(({ id }) => id === this.input);
    if (!scene || !canDeleteScene({ scene }).canDelete) return {};
    const rest = list.filter((one) => one !== scene);
    const next = getFallbackSceneAfterDelete({
      scenes: rest,
      deletedSceneId: scene.id,
      currentSceneId: scenes.getActiveSceneOrNull()?.id ?? '',
    });
    scenes.setScenes({ scenes: rest, activeSceneId: next?.id });
    return {};
  }
}

export class RenameSceneCommand extends Command<{ sceneId: string; newName: string }> {
  execute({ scenes }: Editor): CommandResult {
    const { sceneId, newName } = this.input;
    const list = scenes.getScenes();
    if (!list.some(({ id }) => id === sceneId)) return {};
    const updates = { name: newName, updatedAt: new Date() };
    scenes.setScenes({ scenes: updateSceneInArray({ scenes: list, sceneId, updates }) });
    return {};
  }
}
