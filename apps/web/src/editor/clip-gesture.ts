import { GestureController } from '../lib/gesture-controller.ts';
import type { Editor } from './editor.ts';

interface ClipInputs {
  readonly editor: Pick<Editor, 'scenes' | 'timeline'>;
}

/**
 * A gesture that changes clips of the open scene. It works with them as they were at the press, so it is given up
 * when anything else edits them meanwhile: a key such as undo or delete, the host window, an import. For its own edit
 * it must `finish` first.
 */
export abstract class ClipGesture<
  Inputs extends ClipInputs,
  State extends { readonly kind: string },
> extends GestureController<Inputs, State> {
  protected override setState(state: State): void {
    if (!this.isActive) this.#watchScene();
    super.setState(state);
  }

  protected override discard(): void {
    this.inputs.current.editor.timeline.discardPreview();
  }

  #watchScene(): void {
    const { scenes } = this.inputs.current.editor;
    const getTracks = () => scenes.getActiveSceneOrNull()?.tracks;
    const tracks = getTracks();
    this.whileActive(
      scenes.subscribe(() => {
        if (getTracks() !== tracks) this.cancel();
      }),
    );
  }
}
