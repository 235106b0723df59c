import type { ElementRef, TrackElement } from '../model/elements/types.ts';
import { updateElementInSceneTracks } from '../model/project/scene-tracks.ts';
import type { SceneTracks } from '../model/project/types.ts';
import type { SelectionSnapshot } from '../model/timeline/types.ts';
import type { Editor } from './editor.ts';

export interface CommandResult {
  /** Becomes the user's selection; a part left out stays as it is. */
  readonly selection?: Partial<SelectionSnapshot>;
}

/**
 * One edit. It is made once: the history keeps the scenes from before and after and puts them back itself,
 * by reference. `undo` and `redo` are only for what lies outside the scenes, such as settings and stored files.
 */
export abstract class Command<Input = unknown> {
  protected readonly input: Input;

  constructor(input: Input) {
    this.input = input;
  }

  abstract execute(editor: Editor): CommandResult;
  /** What becomes of the scene's tracks in the end: gaps that the edit has left may have been closed. */
  settle({ after }: Record<'before' | 'after', SceneTracks>): SceneTracks {
    return after;
  }
  undo(_editor: Editor): void {}
  redo(_editor: Editor): void {}
}

/** Several edits as one step. */
export class BatchCommand extends Command<readonly Command[]> {
  execute(editor: Editor): CommandResult {
    const results = this.input.map((command) => command.execute(editor));
    return results.findLast(({ selection }) => selection !== undefined) ?? {};
  }

  override undo(editor: Editor): void {
    for (const command of this.input.toReversed()) command.undo(editor);
  }

  override redo(editor: Editor): void {
    for (const command of this.input) command.redo(editor);
  }
}

/** An edit of the open scene's tracks: a subclass only says what becomes of them. */
export abstract class TracksCommand<Input> extends Command<Input> {
  /** `change` sets it to select something. */
  protected result: CommandResult = {};

  protected abstract change(tracks: SceneTracks, editor: Editor): SceneTracks;

  execute(editor: Editor): CommandResult {
    editor.timeline.updateTracks(this.change(editor.scenes.getActiveScene().tracks, editor));
    return this.result;
  }
}

/** An edit of one clip, if it is there and of the right kind. */
export abstract class ElementCommand<
  Input extends ElementRef,
  Element extends TrackElement = TrackElement,
> extends TracksCommand<Input> {
  protected readonly accepts: (element: TrackElement) => boolean = () => true;

  protected abstract update(element: Element, editor: Editor): TrackElement;

  protected change(tracks: SceneTracks, editor: Editor): SceneTracks {
    return updateElementInSceneTracks<Element>({
      tracks,
      trackId: this.input.trackId,
      elementId: this.input.elementId,
      update: (element) => this.update(element, editor),
      elementPredicate: this.accepts,
    });
  }
}

/** Selects these clips and nothing else. */
export const createElementSelectionResult = (elements: readonly ElementRef[]): CommandResult => ({
  selection: {
    selectedElements: elements,
    selectedKeyframes: [],
    keyframeSelectionAnchor: null,
    selectedMaskPoints: null,
  },
});
