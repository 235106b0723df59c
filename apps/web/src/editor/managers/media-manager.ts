import { buildWaveformSourceKey } from '../../audio/waveform.ts';
import { generateUUID } from '../../lib/uuid.ts';
import type { MediaAsset } from '../../model/project/types.ts';
import { forgetImageSource } from '../../render/resolve/image-source.ts';
import { BatchCommand } from '../command.ts';
import { findClipsOfAsset, RemoveMediaAssetCommand } from '../commands/media-assets.ts';
import type { Editor } from '../editor.ts';
import { Observable } from '../observable.ts';
import type { EditorServices } from '../services.ts';

interface OwnedAsset {
  readonly projectId: string;
  readonly asset: MediaAsset;
}

/** The imported files of the open project. Each has an address of its own as long as the project is open. */
export class MediaManager extends Observable {
  readonly #editor: Editor;
  readonly #services: EditorServices;
  #assets: readonly MediaAsset[] = [];
  /** Addresses of removed assets: an undo brings them back. */
  #removedUrls: string[] = [];

  constructor(editor: Editor, services: EditorServices) {
    super();
    this.#editor = editor;
    this.#services = services;
  }

  getAssets(): readonly MediaAsset[] {
    return this.#assets;
  }

  setAssets({ assets }: { assets: readonly MediaAsset[] }): void {
    this.#assets = assets;
    this.notify();
  }

  /** Gives the asset once it is stored, or null. Not a step of the history. */
  async addMediaAsset(input: {
    projectId: string;
    asset: Omit<MediaAsset, 'id'>;
  }): Promise<MediaAsset | null> {
    const { projectId } = input;
    const asset = { ...input.asset, id: generateUUID() };
    if (!(await this.store({ projectId, asset }))) return null;
    if (this.#isOpen(projectId)) this.#editor.project.ratchetFpsForImportedMedia({ importedAssets: [asset] });
    return asset;
  }

  removeMediaAsset({ projectId, id }: { projectId: string; id: string }): void {
    this.removeMediaAssets({ projectId, ids: [id] });
  }

  /** With the clips of the open scene that show them, as one step. */
  removeMediaAssets({ projectId, ids }: { projectId: string; ids: readonly string[] }): void {
    const commands = [...new Set(ids)].map((assetId) => new RemoveMediaAssetCommand({ projectId, assetId }));
    const [first, ...others] = commands;
    if (first) this.#editor.command.execute({ command: others.length ? new BatchCommand(commands) : first });
  }

  async loadProjectMedia({ projectId }: { projectId: string }): Promise<void> {
    try {
      const assets = await this.#services.storage.loadAllMediaAssets({ projectId });
      if (this.#isOpen(projectId)) this.setAssets({ assets });
      else revoke(assets.map(({ url }) => url));
    } catch (error) {
      this.#services.showError({ title: '미디어를 읽지 못했어요', error });
    }
  }

  clearAllAssets(): void {
    this.#services.videoCache.clearAll();
    this.#services.waveformCache.clearAll();
    revoke([...this.#assets.map(({ url }) => url), ...this.#removedUrls]);
    this.#removedUrls = [];
    this.setAssets({ assets: [] });
  }

  /**
   * Lists an asset of the open project at once, then stores it. One that can't be stored leaves again, with the
   * clips that were placed on it meanwhile. Never fails, but says whether it is stored. `wasForgotten` spares
   * writing the bytes again that are still there.
   */
  async store({ projectId, asset, wasForgotten }: OwnedAsset & { wasForgotten?: boolean }): Promise<boolean> {
    this.#removedUrls = this.#removedUrls.filter((url) => url !== asset.url);
    if (this.#isOpen(projectId)) this.setAssets({ assets: [...this.#assets, asset] });
    const { storage, showError } = this.#services;
    try {
      await storage[wasForgotten ? 'recallMediaAsset' : 'saveMediaAsset']({ projectId, mediaAsset: asset });
      this.#takeStoredCopy({ projectId, id: asset.id });
      return true;
    } catch (error) {
      if (this.#isOpen(projectId)) this.#withdraw(asset);
      if (storage.isQuotaExceededError({ error })) {
        showError({ title: '브라우저 저장 공간이 부족해요', error });
      }
      return false;
    }
  }

  /** Takes an asset off the list and out of storage; its bytes stay until the project closes. */
  forget({ projectId, asset }: OwnedAsset): void {
    const { videoCache, waveformCache } = this.#services;
    videoCache.clearVideo({ mediaId: asset.id });
    waveformCache.clearSource({ sourceKey: buildWaveformSourceKey({ kind: 'media', id: asset.id }) });
    const listed = this.#assets.find(({ id }) => id === asset.id) ?? asset;
    this.#removedUrls.push(listed.url);
    this.setAssets({ assets: this.#assets.filter((one) => one !== listed) });
    this.#services.storage
      .forgetMediaAsset({ projectId, id: asset.id })
      .catch((error) => this.#services.showError({ title: '미디어를 지우지 못했어요', error }));
  }

  /** Puts a forgotten asset back where it stood. */
  recall({ projectId, asset, index }: OwnedAsset & { index: number }): void {
    this.#removedUrls = this.#removedUrls.filter((url) => url !== asset.url);
    this.setAssets({ assets: this.#assets.toSpliced(index, 0, asset) });
    this.#services.storage
      .recallMediaAsset({ projectId, mediaAsset: asset })
      .then(() => this.#takeStoredCopy({ projectId, id: asset.id }))
      .catch((error) => this.#services.showError({ title: '미디어를 저장하지 못했어요', error }));
  }

  /** The imported file itself may lie on a stick that is pulled out, or be moved or changed while the project is open. */
  async #takeStoredCopy({ projectId, id }: { projectId: string; id: string }): Promise<void> {
    const stored = await this.#services.storage.loadMediaAsset({ projectId, id }).catch(() => null);
    if (!stored) return;
    const { file, url } = stored;
    const imported = this.#isOpen(projectId) && this.#assets.find((asset) => asset.id === id);
    // Pictures that are on the screen may still need the old address.
    this.#removedUrls.push(imported ? imported.url : url);
    if (!imported) return;
    this.setAssets({
      assets: this.#assets.map((asset) => (asset === imported ? { ...asset, file, url } : asset)),
    });
  }

  #withdraw({ id: assetId, url }: MediaAsset): void {
    this.#removedUrls.push(url);
    this.setAssets({ assets: this.#assets.filter(({ id }) => id !== assetId) });
    const elements = findClipsOfAsset({ scene: this.#editor.scenes.getActiveSceneOrNull(), assetId });
    if (elements.length) this.#editor.timeline.deleteElements({ elements });
  }

  #isOpen(projectId: string): boolean {
    return this.#editor.project.getActiveOrNull()?.metadata.id === projectId;
  }
}

function revoke(urls: readonly string[]): void {
  for (const url of urls) {
    forgetImageSource({ url });
    URL.revokeObjectURL(url);
  }
}
