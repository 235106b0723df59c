import { generateUUID } from '../../lib/uuid.ts';
import { DEFAULT_NEW_ELEMENT_DURATION } from '../../model/elements/defaults.ts';
import { findMediaAsset } from '../../model/elements/queries.ts';
import type { NewElement, TrackElement } from '../../model/elements/types.ts';
import { graphicsRegistry, registerDefaultGraphics } from '../../model/graphics/registry.ts';
import { hasChosenCanvasSize } from '../../model/project/canvas-size.ts';
import { getDisplayTracks } from '../../model/project/scene-tracks.ts';
import { canElementGoOnTrack } from '../../model/project/tracks.ts';
import type { ProjectSettings, SceneTracks, TrackType } from '../../model/project/types.ts';
import { floatToFrameRate } from '../../model/time/frame-rate.ts';
import { placeElements } from '../../model/timeline/placement.ts';
import { createElementSelectionResult, TracksCommand } from '../command.ts';
import type { Editor } from '../editor.ts';
import { UpdateProjectSettingsCommand } from './settings.ts';

/** "auto" takes the topmost track with room, or makes one at `insertIndex` (in display order). */
export type ElementPlacement =
  | { readonly mode: 'explicit'; readonly trackId: string }
  | { readonly mode: 'auto'; readonly trackType?: TrackType; readonly insertIndex?: number };

export interface InsertElementInput {
  readonly element: NewElement;
  readonly placement: ElementPlacement;
}

/** Places a new clip. One that lacks what it shows, or has no place, changes nothing. */
export class InsertElementCommand extends TracksCommand<InsertElementInput> {
  readonly #elementId = generateUUID();
  #trackId: string | null = null;

  getElementId(): string {
    return this.#elementId;
  }

  /** Null when the clip found no place. */
  getTrackId(): string | null {
    return this.#trackId;
  }

  protected change(tracks: SceneTracks, editor: Editor): SceneTracks {
    const element: TrackElement = {
      ...this.input.element,
      id: this.#elementId,
      // Hosts and older callers may leave these out.
      trimStart: this.input.element.trimStart ?? 0,
      trimEnd: this.input.element.trimEnd ?? 0,
      duration: this.input.element.duration ?? DEFAULT_NEW_ELEMENT_DURATION,
    };
    const placed = isComplete(element) ? place(tracks, element, this.input.placement) : null;
    if (!placed) return tracks;
    this.#trackId = placed.targetTrackId;
    this.result = createElementSelectionResult([{ trackId: this.#trackId, elementId: element.id }]);
    if (isProjectEmpty(editor)) adoptMediaFormat(editor, element);
    return placed.updatedTracks;
  }
}

/** What each kind of clip can't do without. */
const REQUIREMENTS: {
  readonly [Type in TrackElement['type']]: (element: Extract<TrackElement, { type: Type }>) => boolean;
} = {
  video: ({ mediaId }) => Boolean(mediaId),
  image: ({ mediaId }) => Boolean(mediaId),
  audio: (element) => Boolean(element.sourceType === 'library' ? element.sourceUrl : element.mediaId),
  text: ({ params }) => Boolean(params.content),
  sticker: ({ stickerId }) => Boolean(stickerId),
  graphic: ({ definitionId }) => {
    registerDefaultGraphics();
    return graphicsRegistry.has(definitionId);
  },
  effect: ({ effectType }) => Boolean(effectType),
};

const isComplete = (element: TrackElement): boolean =>
  (REQUIREMENTS[element.type] as (element: TrackElement) => boolean)(element);

function place(tracks: SceneTracks, element: TrackElement, placement: ElementPlacement) {
  const isAuto = placement.mode === 'auto';
  const trackType = isAuto ? placement.trackType : undefined;
  if (trackType && !canElementGoOnTrack({ elementType: element.type, trackType })) return null;
  return placeElements({
    tracks,
    elements: [element],
    elementType: element.type,
    strategy: isAuto ? { type: 'firstAvailable' } : { type: 'explicit', trackId: placement.trackId },
    newTrackInsertIndexOverride: isAuto ? placement.insertIndex : undefined,
  });
}

const isProjectEmpty = ({ scenes }: Editor): boolean =>
  scenes
    .getScenes()
    .every(({ tracks }) => getDisplayTracks({ tracks }).every(({ elements }) => elements.length === 0));

/**
 * A project takes on the size and rate of its first film or picture, for good: undo keeps them.
 * A size that was chosen before stays.
 */
function adoptMediaFormat(editor: Editor, element: TrackElement): void {
  if (element.type !== 'video' && element.type !== 'image') return;
  const asset = findMediaAsset({ element, mediaAssets: editor.media.getAssets() });
  const settings = editor.project.getActiveOrNull()?.settings;
  if (!asset || !settings) return;
  const size = asset.width && asset.height ? { width: asset.width, height: asset.height } : undefined;
  const changes: Partial<ProjectSettings> = {
    ...(size && { originalCanvasSize: settings.originalCanvasSize ?? size }),
    ...(size && !hasChosenCanvasSize(settings) && { canvasSize: size }),
    ...(element.type === 'video' && asset.fps && { fps: floatToFrameRate(asset.fps) }),
  };
  if (Object.keys(changes).length) new UpdateProjectSettingsCommand(changes).execute(editor);
}
