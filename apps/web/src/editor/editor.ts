import type { AudioManager } from './managers/audio-manager.ts';
import type { ClipboardManager } from './managers/clipboard-manager.ts';
import type { CommandManager } from './managers/command-manager.ts';
import type { DiagnosticsManager } from './managers/diagnostics-manager.ts';
import type { MediaManager } from './managers/media-manager.ts';
import type { PlaybackManager } from './managers/playback-manager.ts';
import type { ProjectManager } from './managers/project-manager.ts';
import type { RendererManager } from './managers/renderer-manager.ts';
import type { SaveManager } from './managers/save-manager.ts';
import type { ScenesManager } from './managers/scenes-manager.ts';
import type { SelectionManager } from './managers/selection-manager.ts';
import type { TimelineManager } from './managers/timeline-manager.ts';

/** The switchboard: panels, commands and managers reach the managers through it. */
export interface Editor {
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
}
