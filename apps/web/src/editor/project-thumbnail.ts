import { inTime } from '../lib/in-time.ts';
import type { Editor } from './editor.ts';
import type { EditorServices } from './services.ts';

/** At most so often for saves: the picture is drawn like any frame. */
const EVERY_MS = 10_000;
/** Leaving the editor waits no longer: an export may hold the canvas for minutes. */
const PATIENCE_MS = 3000;
/** A picture that takes longer goes with the next save. */
const SAVE_PATIENCE_MS = 200;

/** Takes the picture by which the list of projects shows the open one. */
export class ProjectThumbnail {
  readonly #editor: Pick<Editor, 'project' | 'scenes' | 'media'>;
  readonly #services: Pick<EditorServices, 'renderThumbnail'>;
  #lastAt = 0;
  /** Of the project with that id. */
  #unsaved: { readonly id?: string; readonly thumbnail: string } | null = null;

  constructor(
    editor: Pick<Editor, 'project' | 'scenes' | 'media'>,
    services: Pick<EditorServices, 'renderThumbnail'>,
  ) {
    this.#editor = editor;
    this.#services = services;
  }

  /** Null also when it is too early for another one, or something else is being drawn. */
  async renderThumbnailForSave(): Promise<string | null> {
    const id = this.#editor.project.getActiveOrNull()?.metadata.id;
    if (Date.now() - this.#lastAt >= EVERY_MS) {
      const drawing = this.#render({ canSkip: true }).then((thumbnail) => {
        if (thumbnail) this.#unsaved = { id, thumbnail };
      });
      await inTime(drawing, { milliseconds: SAVE_PATIENCE_MS, otherwise: undefined });
    }
    const unsaved = this.#unsaved;
    this.#unsaved = null;
    return unsaved && unsaved.id === id ? unsaved.thumbnail : null;
  }

  /** Null when there is nothing to see or it can't be drawn: a project without a picture is as good. */
  render(): Promise<string | null> {
    this.#unsaved = null;
    return this.#render({ canSkip: false });
  }

  async #render({ canSkip }: { canSkip: boolean }): Promise<string | null> {
    const { project, scenes, media } = this.#editor;
    const settings = project.getActiveOrNull()?.settings;
    const tracks = scenes.getActiveSceneOrNull()?.tracks;
    if (!settings || !tracks) return null;
    const input = { tracks, settings, mediaAssets: media.getAssets(), canSkip };
    try {
      const drawing = this.#services.renderThumbnail(input);
      const thumbnail = await inTime(drawing, { milliseconds: PATIENCE_MS, otherwise: null });
      if (thumbnail) this.#lastAt = Date.now();
      return thumbnail;
    } catch (error) {
      console.error('The timeline could not be drawn for the list of projects', error);
      return null;
    }
  }
}
