/*
 * Keeps the list of scenes and the open scene as one pair, which only `#show` replaces. Creating,
 * deleting and renaming a scene go out as commands through the editor's history, while opening a
 * project and switching scenes bypass it. `setScenes` takes in a changed list and writes it to the
 * project as well, and changes of the open scene's values pass through it. `#show` is also the
 * place where a preview and a selection end when another scene opens, and where the timeline's
 * subscribers hear of other tracks.
 */
import {
  canDeleteScene,
  ensureMainScene,
  findCurrentScene,
  type NewScene,
  updateSceneInArray,
} from '../../model/project/scenes.ts';
import type { Scene, SceneTracks } from '../../model/project/types.ts';
import type { MediaTime } from '../../model/time/types.ts';
import { getBookmarkAtTime, getFrameTime } from '../../model/timeline/bookmarks.ts';
import type { Bookmark } from '../../model/timeline/types.ts';
import {
  type BookmarkUpdates,
  MoveBookmarkCommand,
  RemoveBookmarkCommand,
  ToggleBookmarkCommand,
  UpdateBookmarkCommand,
} from '../commands/bookmarks.ts';
import { CreateSceneCommand, DeleteSceneCommand, RenameSceneCommand } from '../commands/scenes.ts';
import type { Editor } from '../editor.ts';
import { Observable, together } from '../observable.ts';
import type { ScenesState } from '../scene-history.ts';

/** The scenes of the open project, and the one that the timeline shows. */
export class ScenesManager extends Observable {
  readonly #editor: Editor;
  /**
   * Replaced and never altered in place, so lists and tracks can be compared by identity.
   */
  #list: readonly Scene[] = [];
  #active: Scene | null = null;

  constructor(editor: Editor) {
    super();
    this.#editor = editor;
  }

  getScenes(): readonly Scene[] {
    return this.#list;
  }

  getActiveSceneOrNull(): Scene | null {
    return this.#active;
  }

  getActiveScene(): Scene {
    if (!this.#active) throw new Error('No active scene.');
    return this.#active;
  }

  /** Gives the new scene's id; the open scene stays open. */
  async createScene(scene: NewScene): Promise<string> {
    this.#requireProject();
    return this.#editor.command.execute({ command: new CreateSceneCommand(scene) }).getSceneId();
  }

  async deleteScene({ sceneId }: { sceneId: string }): Promise<void> {
    // `#find` throws for an unknown id, so the check gets a scene that exists. As the method is
    // async, both errors reach the caller as a rejected promise.
    const { canDelete, reason } = canDeleteScene({ scene: this.#find(sceneId) });
    if (!canDelete) throw new Error(reason);
    this.#requireProject();
    this.#editor.command.execute({ command: new DeleteSceneCommand(sceneId) });
  }

  async renameScene({ sceneId, name }: { sceneId: string; name: string }): Promise<void> {
    this.#requireProject();
    this.#editor.command.execute({ command: new RenameSceneCommand({ sceneId, newName: name }) });
  }

  /** Opens a scene; not a step of the history. */
  async switchToScene({ sceneId }: { sceneId: string }): Promise<void> {
    const scene = this.#find(sceneId);
    // The project's record of the open scene and the scene shown here are one change, so they stay
    // in one block.
    together(() => {
      this.#editor.project.updateActive({ currentSceneId: sceneId });
      this.#show(this.#list, scene);
    });
  }

  /** Takes in the scenes of a project that is being opened. */
  initializeScenes(input: { scenes: readonly Scene[]; currentSceneId?: string }): void {
    const scenes = ensureMainScene(input);
    this.#show(scenes, findCurrentScene({ scenes, currentSceneId: input.currentSceneId ?? '' }));
    // Identity tells whether `ensureMainScene` gave another list. Only then is the project written
    // and marked for saving; a list that comes back as it was leaves both alone.
    if (scenes === input.scenes) return;
    this.#editor.project.updateActive({ scenes });
    this.#editor.save.markDirty({ force: true });
  }

  clearScenes(): void {
    this.#show([], null);
  }

  /** Without an id the open scene stays open. */
  setScenes({ scenes, activeSceneId }: Pick<ScenesState, 'scenes'> & Partial<ScenesState>): void {
    const id = activeSceneId ?? this.#active?.id;
    together(() => {
      // An id that is not in the new list leaves no scene open. With A and B in the list and B
      // open, `setScenes({ scenes: [A] })` looks for B, finds nothing and shows `null`.
      this.#show(scenes, scenes.find((scene) => scene.id === id) ?? null);
      this.#editor.project.updateActive({ scenes });
    });
  }

  /** Lays new values over the open scene, if there is one. */
  updateActiveScene(updates: Partial<Scene>): void {
    if (!this.#active) return;
    // The open scene is found again by its id, so `updates` must not bring another one.
    this.setScenes({ scenes: updateSceneInArray({ scenes: this.#list, sceneId: this.#active.id, updates }) });
  }

  /** The timeline manager's `updateTracks` is the way here. */
  updateSceneTracks({ tracks }: { tracks: SceneTracks }): void {
    this.updateActiveScene({ tracks, updatedAt: new Date() });
  }

  // Markers of the open scene, each addressed by any time within its frame

  async toggleBookmark({ time }: { time: MediaTime }): Promise<void> {
    this.#editor.command.execute({ command: new ToggleBookmarkCommand(time) });
  }

  async removeBookmark({ time }: { time: MediaTime }): Promise<void> {
    this.#editor.command.execute({ command: new RemoveBookmarkCommand(time) });
  }

  async updateBookmark(input: { time: MediaTime; updates: BookmarkUpdates }): Promise<void> {
    this.#editor.command.execute({ command: new UpdateBookmarkCommand(input) });
  }

  async moveBookmark(input: { fromTime: MediaTime; toTime: MediaTime }): Promise<void> {
    this.#editor.command.execute({ command: new MoveBookmarkCommand(input) });
  }

  isBookmarked({ time }: { time: MediaTime }): boolean {
    return this.getBookmarkAtTime({ time }) !== null;
  }

  getBookmarkAtTime({ time }: { time: MediaTime }): Bookmark | null {
    const fps = this.#editor.project.getActiveOrNull()?.settings.fps;
    if (!this.#active || !fps) return null;
    const { bookmarks } = this.#active;
    // The time is first brought to its frame, which lets any time within that frame find the same
    // bookmark.
    return getBookmarkAtTime({ bookmarks, fps, frameTime: getFrameTime({ time, fps }) });
  }

  #requireProject(): void {
    this.#editor.project.getActive();
  }

  #find(sceneId: string): Scene {
    const scene = this.#list.find(({ id }) => id === sceneId);
    if (!scene) throw new Error('Scene not found');
    return scene;
  }

  #show(list: readonly Scene[], active: Scene | null): void {
    // Has to be worked out before the fields are replaced. It compares identity, and two states
    // without a scene count as equal.
    const hasOtherTracks = active?.tracks !== this.#active?.tracks;
    // A gesture and a selection belong to the scene they began in.
    if (active?.id !== this.#active?.id) {
      this.#editor.timeline.discardPreview();
      this.#editor.selection.clearSelection();
    }
    this.#list = list;
    this.#active = active;
    this.notify();
    // The timeline manager reads its tracks from here, so its own subscribers would not hear of
    // the change otherwise.
    if (hasOtherTracks) this.#editor.timeline.notify();
  }
}
