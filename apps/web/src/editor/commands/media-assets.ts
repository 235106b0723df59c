import { generateUUID } from '../../lib/uuid.ts';
import { hasMediaId } from '../../model/elements/kinds.ts';
import type { ElementRef } from '../../model/elements/types.ts';
import { findElementRefs } from '../../model/project/scene-tracks.ts';
import type { MediaAsset, Scene } from '../../model/project/types.ts';
import {
  frameRatesEqual,
  frameRateToFloat,
  getHighestImportedVideoFps,
} from '../../model/time/frame-rate.ts';
import type { FrameRate } from '../../model/time/types.ts';
import { Command, type CommandResult } from '../command.ts';
import type { Editor } from '../editor.ts';
import { DeleteElementsCommand } from './delete-elements.ts';
import { UpdateProjectSettingsCommand } from './settings.ts';

export const findClipsOfAsset = ({
  scene,
  assetId,
}: {
  scene: Scene | null;
  assetId: string;
}): ElementRef[] =>
  scene
    ? findElementRefs({
        tracks: scene.tracks,
        isWanted: (element) => hasMediaId(element) && element.mediaId === assetId,
      })
    : [];

interface AddMediaAssetInput {
  readonly projectId: string;
  /** With the id it has in another project, or a new one. */
  readonly asset: Omit<MediaAsset, 'id'> & { readonly id?: string };
}

/** Adds an imported file under an id known beforehand, so that the same step can place it. */
export class AddMediaAssetCommand extends Command<AddMediaAssetInput> {
  readonly #asset: MediaAsset = { id: generateUUID(), ...this.input.asset };
  #stored = Promise.resolve(false);

  getAssetId(): string {
    return this.#asset.id;
  }

  /** Says, once that is known, whether the file could be stored. */
  whenStored(): Promise<boolean> {
    return this.#stored;
  }

  execute(editor: Editor): CommandResult {
    this.#add(editor, { wasForgotten: false });
    return {};
  }

  override undo({ media }: Editor): void {
    media.forget({ projectId: this.input.projectId, asset: this.#asset });
  }

  override redo(editor: Editor): void {
    this.#add(editor, { wasForgotten: true });
  }

  #add(editor: Editor, { wasForgotten }: { wasForgotten: boolean }): void {
    const { projectId } = this.input;
    const fps = editor.project.getActiveOrNull()?.settings.fps;
    const raised = editor.project.ratchetFpsForImportedMedia({ importedAssets: [this.#asset] });
    this.#stored = editor.media.store({ projectId, asset: this.#asset, wasForgotten });
    void this.#stored.then((isStored) => {
      if (!isStored && fps && raised)
        restoreProjectFpsAfterFailedSave(editor, { projectId, from: raised, to: fps });
    });
  }
}

/** Takes back the rate that a lost film asked for, unless someone has changed it or another film needs it. */
function restoreProjectFpsAfterFailedSave(
  editor: Editor,
  input: { projectId: string; from: FrameRate; to: FrameRate },
): void {
  const { projectId, from, to } = input;
  const project = editor.project.getActiveOrNull();
  if (project?.metadata.id !== projectId || !frameRatesEqual({ a: project.settings.fps, b: from })) return;
  const needed = getHighestImportedVideoFps({ mediaAssets: editor.media.getAssets() }) ?? 0;
  if (needed < frameRateToFloat(from)) new UpdateProjectSettingsCommand({ fps: to }).execute(editor);
}

/** Removes an imported file, and the clips of the open scene that show it. */
export class RemoveMediaAssetCommand extends Command<{ projectId: string; assetId: string }> {
  #removed: { readonly asset: MediaAsset; readonly index: number } | null = null;

  execute(editor: Editor): CommandResult {
    const { assetId } = this.input;
    const assets = editor.media.getAssets();
    const index = assets.findIndex(({ id }) => id === assetId);
    const asset = assets[index];
    if (!asset) return {};
    this.#removed = { asset, index };
    this.redo(editor);
    const elements = findClipsOfAsset({ scene: editor.scenes.getActiveSceneOrNull(), assetId });
    return elements.length ? new DeleteElementsCommand({ elements }).execute(editor) : {};
  }

  override undo({ media }: Editor): void {
    if (this.#removed) media.recall({ projectId: this.input.projectId, ...this.#removed });
  }

  override redo({ media }: Editor): void {
    if (this.#removed) media.forget({ projectId: this.input.projectId, ...this.#removed });
  }
}
