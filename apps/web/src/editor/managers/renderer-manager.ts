import { exportScene } from '../../export/export-scene.ts';
import { canvasToPng, drawFrame, snapshotName } from '../../export/snapshot.ts';
import type {
  ExportOptions,
  ExportResult,
  Failure,
  FrameDataUrlResult,
  SnapshotResult,
} from '../../export/types.ts';
import { downloadBlob } from '../../lib/download.ts';
import { messageOf } from '../../lib/message-of.ts';
import { calculateTotalDuration } from '../../model/project/scene-tracks.ts';
import type { CanvasSize } from '../../model/project/types.ts';
import {
  clampMediaTime,
  lastFrameMediaTime,
  minMediaTime,
  ZERO_MEDIA_TIME,
} from '../../model/time/media-time.ts';
import type { MediaTime } from '../../model/time/types.ts';
import { buildScene, type SceneInput } from '../../render/scene/build-scene.ts';
import type { RootNode } from '../../render/scene/nodes.ts';
import type { Editor } from '../editor.ts';
import { Observable } from '../observable.ts';

type DrawnEditor = Pick<Editor, 'playback' | 'timeline' | 'media' | 'scenes' | 'project'>;

const failure = (error: unknown, unknown = 'Unknown error'): Failure => ({
  success: false,
  error: messageOf(error, unknown),
});

/** Names a scene and its canvas, for work that must show the same film whatever is opened meanwhile. */
export interface FilmScene {
  readonly sceneId: string;
  readonly canvasSize: CanvasSize;
}

/** Pictures and films of the timeline, beside the live preview. Its answers tell of failures; it throws none. */
export class RendererManager extends Observable {
  readonly #editor: DrawnEditor;
  #renderTree: RootNode | null = null;
  #isDegraded = false;

  constructor(editor: DrawnEditor) {
    super();
    this.#editor = editor;
  }

  /** True on a machine without a GPU: frames are drawn slowly. */
  get isDegraded(): boolean {
    return this.#isDegraded;
  }

  setDegraded(isDegraded: boolean): void {
    if (isDegraded === this.#isDegraded) return;
    this.#isDegraded = isDegraded;
    this.notify();
  }

  /** The preview hands over each tree it builds; snapshots show the same one. */
  setRenderTree({ renderTree }: { renderTree: RootNode | null }): void {
    this.#renderTree = renderTree;
    this.notify();
  }

  getRenderTree(): RootNode | null {
    return this.#renderTree;
  }

  /** The frame at the playhead as a PNG file. */
  async createSnapshot(): Promise<SnapshotResult> {
    try {
      const { node, project } = this.#shown();
      const { playback, timeline } = this.#editor;
      if (timeline.getTotalDuration() === 0) throw new Error('Project is empty');
      const time = minMediaTime({ a: playback.getCurrentTime(), b: timeline.getLastFrameTime() });
      const { canvasSize, fps } = project.settings;
      const canvas = await drawFrame({ node, time, fps, ...canvasSize });
      return { success: true, blob: await canvasToPng(canvas), filename: snapshotName({ project, time }) };
    } catch (error) {
      return failure(error);
    }
  }

  createSnapshotBlob(): Promise<SnapshotResult> {
    return this.createSnapshot();
  }

  async saveSnapshot(): Promise<{ success: true } | Failure> {
    const snapshot = await this.createSnapshot();
    if (!snapshot.success) return snapshot;
    downloadBlob(snapshot);
    return { success: true };
  }

  async copySnapshot(): Promise<{ success: true } | Failure> {
    if (typeof ClipboardItem === 'undefined' || !navigator.clipboard?.write) {
      return failure(new Error('Clipboard image copy is not supported in this browser'));
    }
    const snapshot = await this.createSnapshot();
    if (!snapshot.success) return snapshot;
    try {
      const { blob } = snapshot;
      await navigator.clipboard.write([new ClipboardItem({ [blob.type || 'image/png']: blob })]);
      return { success: true };
    } catch (error) {
      return failure(error);
    }
  }

  /** A frame as the address of a PNG, scaled down to the given width. */
  async renderFrameDataUrl(input: {
    time: MediaTime;
    maxWidth?: number;
    /** Without one, what the preview shows. */
    scene?: FilmScene;
  }): Promise<FrameDataUrlResult> {
    const { time, maxWidth = 0 } = input;
    try {
      const { project, timeline } = this.#editor;
      const { fps, canvasSize } = { ...project.getActive().settings, ...input.scene };
      const scene = input.scene && this.#sceneOf(input.scene);
      const node = scene ? buildScene({ ...scene, isPreview: true }) : this.#shown().node;
      const max = scene ? lastFrameMediaTime({ ...scene, fps }) : timeline.getLastFrameTime();
      const scale = maxWidth > 0 ? Math.min(1, maxWidth / canvasSize.width) : 1;
      const scaled = (side: number) => Math.max(2, Math.round(side * scale));
      const canvas = await drawFrame({
        node,
        time: clampMediaTime({ time, min: ZERO_MEDIA_TIME, max }),
        width: scaled(canvasSize.width),
        height: scaled(canvasSize.height),
        fps,
      });
      return { success: true, dataUrl: canvas.toDataURL('image/png') };
    } catch (error) {
      return failure(error);
    }
  }

  /** `onCancel` is asked again and again whether the user wants to stop. */
  async exportProject(input: {
    options: ExportOptions;
    /** Without one, the open scene. */
    scene?: FilmScene;
    onProgress?: (state: { progress: number }) => void;
    onCancel?: () => boolean;
  }): Promise<ExportResult> {
    const { scenes, project } = this.#editor;
    try {
      const { id: sceneId } = scenes.getActiveScene();
      const { canvasSize, fps } = project.getActive().settings;
      const scene = this.#sceneOf(input.scene ?? { sceneId, canvasSize });
      if (scene.duration === 0) throw new Error('Project is empty');
      return await exportScene({ ...input, scene, fps });
    } catch (error) {
      return failure(error, 'Unknown export error');
    }
  }

  #sceneOf({ sceneId, canvasSize }: FilmScene): SceneInput {
    const { scenes, media, project } = this.#editor;
    const scene = scenes.getScenes().find(({ id }) => id === sceneId);
    if (!scene) throw new Error('Scene not found');
    const { tracks } = scene;
    const { background } = project.getActive().settings;
    const duration = calculateTotalDuration({ tracks });
    return { tracks, mediaAssets: media.getAssets(), duration, canvasSize, background };
  }

  #shown() {
    const project = this.#editor.project.getActive();
    if (!this.#renderTree) throw new Error('No project or scene to capture');
    return { project, node: this.#renderTree };
  }
}
