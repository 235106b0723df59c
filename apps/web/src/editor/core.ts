import { registerDefaultEffects } from '../model/effects/registry.ts';
import { registerDefaultMasks } from '../model/masks/default-masks.ts';
import type { SceneTracks } from '../model/project/types.ts';
import type { Editor } from './editor.ts';
import { AudioManager } from './managers/audio-manager.ts';
import { ClipboardManager } from './managers/clipboard-manager.ts';
import { CommandManager } from './managers/command-manager.ts';
import { DiagnosticsManager } from './managers/diagnostics-manager.ts';
import { MediaManager } from './managers/media-manager.ts';
import { PlaybackManager } from './managers/playback-manager.ts';
import { ProjectManager } from './managers/project-manager.ts';
import { RendererManager } from './managers/renderer-manager.ts';
import { SaveManager } from './managers/save-manager.ts';
import { ScenesManager } from './managers/scenes-manager.ts';
import { SelectionManager } from './managers/selection-manager.ts';
import { TimelineManager } from './managers/timeline-manager.ts';
import { Observable } from './observable.ts';
import { browserServices, type EditorServices } from './services.ts';
import { registerTranscriptionDiagnostics } from './transcription-diagnostics.ts';

/** The one editor of the page: the managers, and what ties them together. */
export class EditorCore implements Editor {
  static #instance: EditorCore | null = null;

  readonly command: CommandManager;
  readonly timeline: TimelineManager;
  readonly playback: PlaybackManager;
  readonly scenes: ScenesManager;
  readonly project: ProjectManager;
  readonly media: MediaManager;
  readonly renderer: RendererManager;
  readonly save: SaveManager;
  readonly audio: AudioManager;
  readonly selection: SelectionManager;
  readonly clipboard: ClipboardManager;
  readonly diagnostics: DiagnosticsManager;
  /** Tells of anything that panels show: all managers with listeners in one. */
  readonly changes = new Observable();

  constructor(services: EditorServices = browserServices) {
    registerDefaultEffects();
    registerDefaultMasks();
    this.command = new CommandManager(this);
    this.timeline = new TimelineManager(this);
    this.playback = new PlaybackManager(this, services.clock);
    this.scenes = new ScenesManager(this);
    this.project = new ProjectManager(this, services);
    this.media = new MediaManager(this, services);
    this.renderer = new RendererManager(this);
    this.save = new SaveManager({ editor: this, services });
    this.audio = new AudioManager(this);
    this.selection = new SelectionManager();
    this.clipboard = new ClipboardManager(this);
    this.diagnostics = new DiagnosticsManager(this);
    registerTranscriptionDiagnostics(this);
    this.playback.bindTimelineScope();
    this.command.registerReactor(() => this.#removeEmptyTracks());
    this.save.start();
    for (const manager of this.#observed()) manager.subscribe(() => this.changes.notify());
  }

  static getInstance(): EditorCore {
    EditorCore.#instance ??= new EditorCore();
    return EditorCore.#instance;
  }

  /** The next `getInstance` makes a new editor; nothing of the old one is stopped. */
  static reset(): void {
    EditorCore.#instance = null;
  }

  #observed(): readonly Observable[] {
    const { playback, timeline, scenes, project, media, renderer, selection, clipboard, diagnostics } = this;
    return [playback, timeline, scenes, project, media, renderer, selection, clipboard, diagnostics];
  }

  /** Overlay and audio tracks exist only as long as they hold clips. */
  #removeEmptyTracks(): void {
    const tracks = this.scenes.getActiveSceneOrNull()?.tracks;
    if (tracks) this.timeline.updateTracks(withoutEmptyTracks(tracks));
  }
}

function withoutEmptyTracks(tracks: SceneTracks): SceneTracks {
  const isInUse = ({ elements }: { elements: readonly unknown[] }) => elements.length > 0;
  const { overlay, main, audio } = tracks;
  if (overlay.every(isInUse) && audio.every(isInUse)) return tracks;
  return { overlay: overlay.filter(isInUse), main, audio: audio.filter(isInUse) };
}
