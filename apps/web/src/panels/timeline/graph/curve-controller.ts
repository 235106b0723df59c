import { ClipGesture } from '../../../editor/clip-gesture.ts';
import type { Editor } from '../../../editor/editor.ts';
import { clamp } from '../../../lib/numbers.ts';
import { buildGraphEditorCurvePatches, type NormalizedCubicBezier } from '../../../model/animation/curves.ts';
import type { ReadyGraph } from '../../../model/animation/graph-selection.ts';
import { updateScalarKeyframeCurve } from '../../../model/animation/keyframes.ts';
import { EDITOR_PLOT } from './plot.ts';

const buildPatches = ({ segments }: ReadyGraph, cubicBezier: NormalizedCubicBezier) =>
  segments.flatMap(({ allContexts, referenceSpanValue }) =>
    allContexts.flatMap((context) =>
      buildGraphEditorCurvePatches({ context, cubicBezier, referenceSpanValue }),
    ),
  );

/** Gives every selected segment the curve, as one step of the history. */
export function commitCurve({ timeline }: Editor, graph: ReadyGraph, curve: NormalizedCubicBezier): void {
  const { trackId, elementId } = graph;
  timeline.discardPreview();
  timeline.updateKeyframeCurves({
    keyframes: buildPatches(graph, curve).map((patch) => ({ trackId, elementId, ...patch })),
  });
}

interface Dragging {
  readonly kind: 'dragging';
  /** As it was at the press. */
  readonly graph: ReadyGraph;
  readonly handle: 0 | 1;
  /** Null before the first move. */
  readonly curve: NormalizedCubicBezier | null;
}

/** This near to the first or the last value, a handle lies on it. */
const SNAP = 0.06;

type HandlePress = Pick<PointerEvent, 'button' | 'pointerId' | 'preventDefault'>;

/** Drags a handle of the curve; the whole editor shows it live. */
export class CurveController extends ClipGesture<{ editor: Editor; graph: ReadyGraph }, Dragging> {
  press(event: HandlePress, handle: 0 | 1, drawing: Element): void {
    if (event.button !== 0) return;
    event.preventDefault();
    this.cancel();
    const { editor, graph } = this.inputs.current;
    this.setState({ kind: 'dragging', graph, handle, curve: null });
    this.capturePointer(drawing, event.pointerId);
    this.whileActive(editor.selection.subscribe(this.cancel));
    this.listen('pointermove', (move) => this.#move(move, drawing.getBoundingClientRect()));
    this.listen('pointerup', () => this.#release());
    this.listen('pointercancel', this.cancel);
  }

  #move({ clientX, clientY, shiftKey }: PointerEvent, box: DOMRect): void {
    if (this.state.kind === 'idle') return;
    const { graph, handle } = this.state;
    const at = EDITOR_PLOT.valueAt({
      x: ((clientX - box.left) * EDITOR_PLOT.width) / box.width,
      y: ((clientY - box.top) * EDITOR_PLOT.height) / box.height,
    });
    const x = clamp({ value: at.x, min: 0, max: 1 });
    const snapped = shiftKey ? undefined : [0, 1].find((line) => Math.abs(at.y - line) <= SNAP);
    const y = snapped ?? clamp({ value: at.y, min: -0.5, max: 1.5 });
    const [x1, y1, x2, y2] = graph.cubicBezier;
    const curve: NormalizedCubicBezier = handle === 0 ? [x, y, x2, y2] : [x1, y1, x, y];
    this.setState({ ...this.state, curve });
    const animations = buildPatches(graph, curve).reduce(
      (shaped, patch) => updateScalarKeyframeCurve({ ...patch, animations: shaped }),
      graph.element.animations,
    );
    const { timeline } = this.inputs.current.editor;
    timeline.previewElements({ updates: [{ elementId: graph.elementId, updates: { animations } }] });
  }

  #release(): void {
    if (this.state.kind === 'idle') return;
    const { graph, curve } = this.state;
    this.finish();
    if (curve) commitCurve(this.inputs.current.editor, graph, curve);
  }
}
