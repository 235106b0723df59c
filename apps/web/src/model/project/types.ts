import type {
  AudioElement,
  EffectElement,
  GraphicElement,
  ImageElement,
  StickerElement,
  TextElement,
  TrackElement,
  VideoElement,
} from '../elements/types.ts';
import type { FrameRate, MediaTime } from '../time/types.ts';
import type { Bookmark } from '../timeline/types.ts';

export interface CanvasSize {
  readonly width: number;
  readonly height: number;
}

export type ProjectBackground =
  | { readonly type: 'color'; readonly color: string }
  | { readonly type: 'blur'; readonly blurIntensity?: number };

interface TrackOf<Type extends string, Element extends TrackElement> {
  readonly id: string;
  readonly name: string;
  readonly type: Type;
  readonly elements: readonly Element[];
}

export interface VideoTrack extends TrackOf<'video', VideoElement | ImageElement> {
  readonly hidden: boolean;
  readonly muted: boolean;
}
export interface TextTrack extends TrackOf<'text', TextElement> {
  readonly hidden: boolean;
}
export interface AudioTrack extends TrackOf<'audio', AudioElement> {
  readonly muted: boolean;
}
export interface GraphicTrack extends TrackOf<'graphic', GraphicElement | StickerElement> {
  readonly hidden: boolean;
}
export interface EffectTrack extends TrackOf<'effect', EffectElement> {
  readonly hidden: boolean;
}

export type OverlayTrack = VideoTrack | TextTrack | GraphicTrack | EffectTrack;
export type TimelineTrack = OverlayTrack | AudioTrack;
export type TrackType = TimelineTrack['type'];

/** On screen from top to bottom: overlay[0] …, main, audio[0] …; drawn from the bottom up. */
export interface SceneTracks {
  readonly overlay: readonly OverlayTrack[];
  readonly main: VideoTrack;
  readonly audio: readonly AudioTrack[];
}

export interface Scene {
  readonly id: string;
  readonly name: string;
  readonly isMain: boolean;
  readonly tracks: SceneTracks;
  readonly bookmarks: readonly Bookmark[];
  readonly createdAt: Date;
  readonly updatedAt: Date;
}

export interface ProjectMetadata {
  readonly id: string;
  readonly name: string;
  readonly thumbnail?: string;
  readonly duration: MediaTime;
  readonly createdAt: Date;
  readonly updatedAt: Date;
}

export interface ProjectSettings {
  readonly fps: FrameRate;
  readonly canvasSize: CanvasSize;
  readonly canvasSizeMode: 'preset' | 'custom';
  /** A person set the size, so the first film or picture leaves it alone. */
  readonly isCanvasSizeChosen?: boolean;
  readonly lastCustomCanvasSize: CanvasSize | null;
  readonly originalCanvasSize: CanvasSize | null;
  readonly background: ProjectBackground;
}

export interface TimelineViewState {
  readonly zoomLevel: number;
  /** Pixels. */
  readonly scrollLeft: number;
  readonly playheadTime: MediaTime;
}

export interface Project {
  readonly metadata: ProjectMetadata;
  readonly scenes: readonly Scene[];
  readonly currentSceneId: string;
  readonly settings: ProjectSettings;
  readonly version: number;
  readonly timelineViewState?: TimelineViewState;
}

export type MediaType = 'image' | 'video' | 'audio';

/** One imported file of the open project; `url` and `thumbnailUrl` live as long as the page. */
export interface MediaAsset {
  readonly id: string;
  readonly name: string;
  readonly type: MediaType;
  readonly file: File;
  readonly url: string;
  readonly thumbnailUrl?: string;
  /** Seconds. */
  readonly duration?: number;
  /** Seconds: where the file's own times begin, if above 0. The source times of its clips count from there. */
  readonly firstTimestamp?: number;
  readonly width?: number;
  readonly height?: number;
  /** Whole frames per second of a video. */
  readonly fps?: number;
  /** Only false means a silent video. */
  readonly hasAudio?: boolean;
  /** Kept and stored, but not listed in the media panel. */
  readonly ephemeral?: boolean;
}
