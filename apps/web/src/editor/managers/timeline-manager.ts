/*
 * Turns edits into commands on the open scene's tracks, answers questions about these tracks and
 * holds the live preview of a gesture. It keeps no copy of its own to edit: `#tracks` asks the
 * scenes manager each time. An edit goes from a public method through `#run` or `#runAll` to a
 * command, and changed tracks come back in through `updateTracks`, which settles the preview,
 * measures the tracks and hands them to the scenes manager. What is previewed stays outside the
 * scene until `commitPreview` makes a command of it.
 */
import { isTyping } from '../../lib/dom.ts';
import { resolveAnimationTarget } from '../../model/animation/targets.ts';
import { getElementLocalTime, resolveAnimationPathValueAtTime } from '../../model/animation/values.ts';
import { isPresetEffectType } from '../../model/effects/catalog-ids.ts';
import { effectFolderOf, MOSAIC_EFFECT_TYPE } from '../../model/effects/folders.ts';
import { canElementBeHidden, canElementHaveAudio } from '../../model/elements/kinds.ts';
import type { ElementRef, NewElement, Retime, TrackElement } from '../../model/elements/types.ts';
import { maskTypeFromEffectType } from '../../model/masks/catalog.ts';
import type { ParamValue } from '../../model/params/types.ts';
import {
  calculateTotalDuration,
  findElementInSceneTracks,
  findTrackInSceneTracks,
} from '../../model/project/scene-tracks.ts';
import type { SceneTracks, TimelineTrack, TrackType } from '../../model/project/types.ts';
import { lastFrameMediaTime, ZERO_MEDIA_TIME } from '../../model/time/media-time.ts';
import type { MediaTime } from '../../model/time/types.ts';
import { TimelineDragSource } from '../../model/timeline/drag-source.ts';
import type { KeyframeRef, MaskPointSelection } from '../../model/timeline/types.ts';
import { applyEffectToClip } from '../apply-effect.ts';
import { applyMaskToClip } from '../apply-mask.ts';
import { BatchCommand, type Command } from '../command.ts';
import { DeleteElementsCommand } from '../commands/delete-elements.ts';
import { DuplicateElementsCommand } from '../commands/duplicate-elements.ts';
import {
  AddClipEffectCommand,
  type ClipEffectRef,
  RemoveClipEffectCommand,
  ReorderClipEffectsCommand,
  ToggleClipEffectCommand,
  UpdateClipEffectParamsCommand,
} from '../commands/effects.ts';
import { type ElementPlacement, InsertElementCommand } from '../commands/insert-element.ts';
import {
  type EffectParamKeyframeRef,
  type KeyframeCurveInput,
  RemoveEffectParamKeyframeCommand,
  RemoveKeyframeCommand,
  RetimeKeyframeCommand,
  UpdateScalarKeyframeCurveCommand,
  UpsertEffectParamKeyframeCommand,
  type UpsertEffectParamKeyframeInput,
  UpsertKeyframeCommand,
  type UpsertKeyframeInput,
} from '../commands/keyframes.ts';
import {
  DeleteFreeformPathMaskPointsCommand,
  InsertFreeformPathMaskPointCommand,
  type MaskRef,
  type MaskSegmentPress,
  RemoveMaskCommand,
  ToggleMaskInvertedCommand,
} from '../commands/masks.ts';
import { MoveElementCommand, type MoveElementsInput } from '../commands/move-elements.ts';
import { ToggleSourceAudioSeparationCommand } from '../commands/source-audio.ts';
import { SplitElementsCommand, type SplitElementsInput } from '../commands/split-elements.ts';
import {
  AddTrackCommand,
  RemoveTrackCommand,
  ToggleTrackMuteCommand,
  ToggleTrackVisibilityCommand,
  TracksSnapshotCommand,
} from '../commands/tracks.ts';
import { type ElementUpdate, UpdateElementsCommand } from '../commands/update-elements.ts';
import type { Editor } from '../editor.ts';
import { LivePreview, type PreviewUpdate } from '../live-preview.ts';
import { Observable, together } from '../observable.ts';

/** The way to the open scene's tracks: every edit here is one step of the history unless it says otherwise. */
export class TimelineManager extends Observable {
  /** The asset that is being dragged here from the assets panel. */
  readonly dragSource = new TimelineDragSource();

  readonly #editor: Editor;
  /**
   * Holds the pending updates, which are laid over the scene's tracks whenever the preview is
   * read.
   */
  readonly #preview = new LivePreview();
  /** Asked for with every frame of playback. */
  #measured: { readonly tracks: SceneTracks; readonly duration: MediaTime } | null = null;

  constructor(editor: Editor) {
    super();
    this.#editor = editor;
  }

  // Tracks

  addTrack(input: { type: TrackType; index?: number }): string {
    // The id is read from the command after it has run.
    return this.#run(new AddTrackCommand(input)).getTrackId();
  }

  removeTrack({ trackId }: { trackId: string }): void {
    this.#run(new RemoveTrackCommand(trackId));
  }

  toggleTrackMute({ trackId }: { trackId: string }): void {
    this.#run(new ToggleTrackMuteCommand(trackId));
  }

  toggleTrackVisibility({ trackId }: { trackId: string }): void {
    this.#run(new ToggleTrackVisibilityCommand(trackId));
  }

  // Clips

  insertElement(input: { element: NewElement; placement: ElementPlacement }): void {
    this.#run(new InsertElementCommand(input));
  }

  moveElements(input: MoveElementsInput): void {
    // An empty move would otherwise leave a step in the history that changes nothing.
    if (input.moves.length) this.#run(new MoveElementCommand(input));
  }

  /** Gives the right-hand pieces. */
  splitElements(input: SplitElementsInput): readonly ElementRef[] {
    return this.#run(new SplitElementsCommand(input)).getRightSideElements();
  }

  deleteElements({ elements }: { elements: readonly ElementRef[] }): void {
    this.#run(new DeleteElementsCommand({ elements }));
  }

  /** Gives the copies. */
  duplicateElements({ elements }: { elements: readonly ElementRef[] }): readonly ElementRef[] {
    return this.#run(new DuplicateElementsCommand({ elements })).getDuplicatedElements();
  }

  toggleSourceAudioSeparation(element: ElementRef): void {
    this.#run(new ToggleSourceAudioSeparationCommand(element));
  }

  /** Without `pushHistory` the change stands, but can't be taken back by itself. */
  updateElements(input: { updates: readonly ElementUpdate[]; pushHistory?: boolean }): void {
    // The input is passed a second time for its `pushHistory`, which `#run` reads.
    if (input.updates.length) this.#run(new UpdateElementsCommand(input), input);
  }

  /** The duration follows the speed. Without a retime the clip plays at normal speed. */
  updateElementRetime(input: ElementRef & { retime?: Retime; pushHistory?: boolean }): void {
    const { trackId, elementId, retime, pushHistory } = input;
    // `retime` is in the patch even when it is `undefined`; the bare key is what brings the clip
    // back to normal speed.
    this.updateElements({ updates: [{ trackId, elementId, patch: { retime } }], pushHistory });
  }

  /** Hides all as long as one of them shows. */
  toggleElementsVisibility({ elements }: { elements: readonly ElementRef[] }): void {
    const targets = this.#resolve(elements).filter(({ element }) => canElementBeHidden(element));
    // A clip without the field counts as showing. One shown and one hidden clip give `true`, so
    // both get hidden; a second call finds none showing, gives `false` and brings both back. With
    // no target left the list of updates is empty and nothing runs.
    const hidden = targets.some(({ element }) => !('hidden' in element && element.hidden));
    this.updateElements({ updates: targets.map(({ ref }) => ({ ...ref, patch: { hidden } })) });
  }

  /** Mutes all as long as one of them sounds. */
  toggleElementsMuted({ elements }: { elements: readonly ElementRef[] }): void {
    const targets = this.#resolve(elements).filter(({ element }) => canElementHaveAudio(element));
    // Only an explicit `true` counts as muted, so a clip whose params lack the value still counts
    // as sounding.
    const muted = targets.some(({ element }) => element.params.muted !== true);
    this.updateElements({ updates: targets.map(({ ref }) => ({ ...ref, patch: { params: { muted } } })) });
  }

  // Effects and masks

  /**
   * Takes any id of the effects catalogue. A clip carries effects of one type per folder: another type of the same
   * folder replaces the present one. Gives the new effect's id, or an empty text when none was added.
   */
  addClipEffect(input: ElementRef & { effectType: string }): string {
    const { trackId, elementId, effectType } = input;
    // Masks have to be sorted out first: they share the catalogue's ids, but are applied by
    // another function and yield no effect id.
    const maskType = maskTypeFromEffectType({ effectType });
    if (maskType) {
      applyMaskToClip({ editor: this.#editor, trackId, elementId, maskType });
      return '';
    }
    if (isPresetEffectType({ effectType }) || effectType === MOSAIC_EFFECT_TYPE) {
      applyEffectToClip({ ...input, editor: this.#editor });
      return '';
    }
    const element = this.getElementByRef(input);
    const folder = effectFolderOf({ effectType });
    // A clip that is not there, a kind without effects and a missing list all become an empty list
    // here.
    const present = (element && 'effects' in element && element.effects) || [];
    // The folder 'other' excludes nothing, and an effect of the same type is not replaced but
    // joined by a second one. With an invert effect present, a sepia from the same folder removes
    // it; another sepia then leaves the first in place.
    const replaced = present.filter(
      ({ type }) =>
        folder !== 'other' && type !== effectType && effectFolderOf({ effectType: type }) === folder,
    );
    const add = new AddClipEffectCommand(input);
    // The removals and the new effect form one batch, so a single undo brings the replaced effects
    // back.
    this.#runAll([
      ...replaced.map(({ id }) => new RemoveClipEffectCommand({ trackId, elementId, effectId: id })),
      add,
    ]);
    // Only known once the command has run, and missing if there was no such clip.
    return add.getEffectId() ?? '';
  }

  removeClipEffect(effect: ClipEffectRef): void {
    this.#run(new RemoveClipEffectCommand(effect));
  }

  toggleClipEffect(effect: ClipEffectRef): void {
    this.#run(new ToggleClipEffectCommand(effect));
  }

  reorderClipEffects(input: ElementRef & { fromIndex: number; toIndex: number }): void {
    this.#run(new ReorderClipEffectsCommand(input));
  }

  updateClipEffectParams(
    input: ClipEffectRef & {
      params: Readonly<Record<string, ParamValue | undefined>>;
      pushHistory?: boolean;
    },
  ): void {
    this.#run(new UpdateClipEffectParamsCommand(input), input);
  }

  removeMask(mask: MaskRef): void {
    this.#run(new RemoveMaskCommand(mask));
  }

  toggleMaskInverted(mask: MaskRef): void {
    this.#run(new ToggleMaskInvertedCommand(mask));
  }

  deleteFreeformPathMaskPoints(points: MaskPointSelection): void {
    // Without points there is nothing to delete and no step to record.
    if (points.pointIds.length) this.#run(new DeleteFreeformPathMaskPointsCommand(points));
  }

  /** Selects the new point. */
  insertFreeformPathMaskPoint(press: MaskSegmentPress): void {
    this.#run(new InsertFreeformPathMaskPointCommand(press));
  }

  // Keyframes

  upsertKeyframes({ keyframes }: { keyframes: readonly UpsertKeyframeInput[] }): void {
    // All keyframes together are one step, and an empty list is none.
    this.#runAll(keyframes.map((keyframe) => new UpsertKeyframeCommand(keyframe)));
  }

  /** A value that loses its last key keeps what the playhead shows. */
  removeKeyframes({ keyframes }: { keyframes: readonly KeyframeRef[] }): void {
    // The values are gathered for all keyframes before the first command runs, while every key is
    // still there. With opacity going from 0 to 1 over 4 s and the playhead at 1 s, the commands
    // for both keys carry 0.25; read after the first removal, the value could be another.
    this.#runAll(
      keyframes.map(
        (keyframe) =>
          new RemoveKeyframeCommand({ ...keyframe, valueAtPlayhead: this.#valueAtPlayhead(keyframe) }),
      ),
    );
  }

  retimeKeyframe({ time, ...keyframe }: KeyframeRef & { time: MediaTime }): void {
    this.#run(new RetimeKeyframeCommand({ ...keyframe, nextTime: time }));
  }

  updateKeyframeCurves({ keyframes }: { keyframes: readonly KeyframeCurveInput[] }): void {
    this.#runAll(keyframes.map((keyframe) => new UpdateScalarKeyframeCurveCommand(keyframe)));
  }

  upsertEffectParamKeyframe(input: UpsertEffectParamKeyframeInput): void {
    this.#run(new UpsertEffectParamKeyframeCommand(input));
  }

  removeEffectParamKeyframe(input: EffectParamKeyframeRef): void {
    this.#run(new RemoveEffectParamKeyframeCommand(input));
  }

  // Reading, without the live preview

  getTotalDuration(): MediaTime {
    const tracks = this.#tracks();
    return tracks ? this.#measure(tracks) : ZERO_MEDIA_TIME;
  }

  /** The start of the last frame, at which the end of the film is drawn. */
  getLastFrameTime(): MediaTime {
    const duration = this.getTotalDuration();
    const fps = this.#editor.project.getActiveOrNull()?.settings.fps;
    // An empty timeline has no last frame, and without a frame rate none can be worked out; both
    // give the duration itself.
    return fps && duration > 0 ? lastFrameMediaTime({ duration, fps }) : duration;
  }

  getTrackById({ trackId }: { trackId: string }): TimelineTrack | null {
    const tracks = this.#tracks();
    return tracks && findTrackInSceneTracks({ tracks, trackId });
  }

  getElementByRef(ref: ElementRef): TrackElement | null {
    const tracks = this.#tracks();
    return tracks && findElementInSceneTracks({ tracks, ...ref });
  }

  /** Leaves out what no longer exists. */
  getElementsWithTracks(input: {
    elements: readonly ElementRef[];
  }): { track: TimelineTrack; element: TrackElement }[] {
    return this.#resolve(input.elements).map(({ track, element }) => ({ track, element }));
  }

  findTrackIdForElement({ elementId }: { elementId: string }): string | null {
    const tracks = this.#tracks();
    if (!tracks) return null;
    // Needed when only the clip's id is known: it searches the main track first, then the
    // overlays, then the sound.
    const all: readonly TimelineTrack[] = [tracks.main, ...tracks.overlay, ...tracks.audio];
    return all.find(({ elements }) => elements.some(({ id }) => id === elementId))?.id ?? null;
  }

  // Live preview: what a gesture shows until it ends

  isPreviewActive(): boolean {
    return this.#preview.isActive;
  }

  previewElements({ updates }: { updates: readonly PreviewUpdate[] }): void {
    // The updates are taken in even without an open scene, but subscribers hear of them only if
    // they changed something and there are tracks to show. Dragging to the same place twice tells
    // them once.
    if (this.#preview.add(updates) && this.#tracks()) this.notify();
  }

  getPreviewTracks(): SceneTracks | null {
    const tracks = this.#tracks();
    return tracks && this.#preview.apply(tracks);
  }

  /**
   * The clip as a new value finds it: with what is being typed, which it would undo otherwise, but without what a
   * gesture shows.
   */
  getElementToEdit({ trackId, elementId }: ElementRef): TrackElement | null {
    // The test for typing decides here as it does in `interruptPreview`, so a value is built on
    // the typed text exactly when that text will outlast the edit.
    const tracks = isTyping() ? this.getPreviewTracks() : this.#tracks();
    return tracks && findElementInSceneTracks({ tracks, trackId, elementId });
  }

  /** Makes what the preview shows one step of the history, if it is another scene. */
  commitPreview(): void {
    const tracks = this.#tracks();
    if (!this.#preview.isActive || !tracks) return;
    // Both this and the shown tracks must be read before the preview is discarded, as they come
    // from its updates.
    const isChange = this.#preview.changes(tracks);
    const shown = this.#preview.apply(tracks);
    together(() => {
      // Comes before the push: while someone is typing, `updateTracks` would not end the preview
      // but carry it over to tracks that already contain it.
      this.discardPreview();
      // A preview that leads back to the same scene, such as a clip dragged away and returned,
      // leaves no step.
      if (isChange) this.#editor.command.push({ command: new TracksSnapshotCommand(shown) });
    });
  }

  discardPreview(): void {
    // Keeps calls without a preview silent, so it can be called freely before other edits.
    if (!this.#preview.isActive) return;
    this.#preview.clear();
    this.notify();
  }

  /** Another edit ends what a gesture shows. What someone is typing outlasts it. */
  interruptPreview(): void {
    if (!isTyping()) this.discardPreview();
  }

  /** The one way in which edits change the tracks. */
  updateTracks(tracks: SceneTracks): void {
    // Stands before the comparison, so an edit that gives back the same tracks ends a gesture's
    // preview too.
    this.interruptPreview();
    const before = this.#tracks();
    // The same object means no change; going on would stamp the scene with a new time and tell the
    // subscribers for nothing.
    if (tracks === before) return;
    // Fails for a fraction of a tick: once it is in the scene, nothing can be measured, played or stored any more.
    this.#measure(tracks);
    // What is being typed has survived up to here and is fitted to the new tracks while the old
    // ones are still at hand. If a title turns red meanwhile, the preview shows the typed text in
    // red and not in the colour from before.
    if (before) this.#preview.carryOver({ before, after: tracks });
    this.#editor.scenes.updateSceneTracks({ tracks });
  }

  #tracks(): SceneTracks | null {
    return this.#editor.scenes.getActiveSceneOrNull()?.tracks ?? null;
  }

  #measure(tracks: SceneTracks): MediaTime {
    // Identity is enough, because an edit brings a new tracks object. The field is set only after
    // the calculation succeeds, so tracks that can't be measured leave the last result in place.
    if (this.#measured?.tracks !== tracks) {
      this.#measured = { tracks, duration: calculateTotalDuration({ tracks }) };
    }
    return this.#measured.duration;
  }

  #resolve(refs: readonly ElementRef[]) {
    return refs.flatMap((ref) => {
      // The clip is sought only on the track that the reference names, so a reference from before
      // a move to another track finds nothing and is left out.
      const track = this.getTrackById(ref);
      const element = track?.elements.find(({ id }) => id === ref.elementId);
      return track && element ? [{ ref, track, element }] : [];
    });
  }

  #run<Made extends Command>(command: Made, { pushHistory = true }: { pushHistory?: boolean } = {}): Made {
    // The command comes back either way, so callers can read its results, such as a new id, after
    // it has run.
    if (pushHistory) return this.#editor.command.execute({ command });
    // Runs the command on the editor directly, and the history does not learn of it.
    command.execute(this.#editor);
    return command;
  }

  #runAll(commands: readonly Command[]): void {
    const [first, ...others] = commands;
    // A single command goes in unwrapped, and an empty list does nothing at all.
    if (first) this.#run(others.length ? new BatchCommand(commands) : first);
  }

  #valueAtPlayhead(keyframe: KeyframeRef): ParamValue | null {
    const { propertyPath } = keyframe;
    const element = this.getElementByRef(keyframe);
    const target = element && resolveAnimationTarget({ element, path: propertyPath });
    const baseValue = target?.getBaseValue() ?? null;
    // Without a clip or a base value for this path there is nothing to keep, and the command is
    // given `null`.
    if (!element || baseValue === null) return null;
    // The playhead counts from the start of the timeline, the keys from the start of their clip:
    // at 5 s over a clip that starts at 4 s, the value is the one at 1 s.
    const localTime = getElementLocalTime({
      timelineTime: this.#editor.playback.getCurrentTime(),
      elementStartTime: element.startTime,
      elementDuration: element.duration,
    });
    const { animations } = element;
    // The base value is the fallback for a path that has no keys to read from.
    return resolveAnimationPathValueAtTime({ animations, propertyPath, localTime, fallbackValue: baseValue });
  }
}
