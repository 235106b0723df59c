/*
 * Takes the playhead to a clicked place, judged from two events. The press is kept as pending, and
 * the click that follows is measured against it in distance and time. A click that passes clears
 * the selection, seeks and saves the view.
 */
import { GestureController } from '../../lib/gesture-controller.ts';
import { snapSeekMediaTime } from '../../model/time/media-time.ts';
import { saveView, type TimelineInputs } from './inputs.ts';
import { type ClientPoint, isNear } from './stage.ts';

interface SeekInputs extends TimelineInputs {
  /** The click that ends a rubber band is no click. */
  readonly shouldIgnoreClick: () => boolean;
}

type Press = ClientPoint & { readonly timeStamp: number };

const LONGEST_CLICK_MS = 500;

/** A short click on empty space takes the playhead there. */
export class SeekController extends GestureController<SeekInputs, { kind: 'pending'; press: Press }> {
  override get isCancellable(): boolean {
    return false;
  }

  readonly onMouseDown = ({ button, clientX, clientY, timeStamp }: Press & { button: number }): void => {
    if (button === 0) this.setState({ kind: 'pending', press: { clientX, clientY, timeStamp } });
  };

  readonly onClick = (click: Press): void => {
    if (this.state.kind !== 'pending') return;
    const { press } = this.state;
    // Uses up the press before the checks, so that a refused click leaves nothing pending for the
    // next one.
    this.finish();
    // The limit itself still counts: 500 ms after the press seeks, 501 does not.
    const isShort = click.timeStamp - press.timeStamp <= LONGEST_CLICK_MS;
    if (!isNear(press, click) || !isShort || this.inputs.current.shouldIgnoreClick()) return;
    const { editor, stage, zoomLevel } = this.inputs.current;
    editor.selection.clearSelection();
    const time = snapSeekMediaTime({
      time: stage.timeAt(click, zoomLevel),
      duration: editor.timeline.getTotalDuration(),
      fps: editor.project.getActive().settings.fps,
    });
    editor.playback.seek({ time });
    saveView(this.inputs.current);
  };
}
