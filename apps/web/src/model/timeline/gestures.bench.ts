import { it } from 'vitest';
import { median, printFigure } from '../../../testing/bench.ts';
import { findRef, picture, row, scene } from '../../../testing/timeline.ts';
import { DEFAULT_FPS } from '../time/frame-rate.ts';
import { TICKS_PER_SECOND } from '../time/media-time.ts';
import { computeDropTarget } from './drop-target.ts';
import { buildMoveGroup, planElementMove, snapGroupEdges } from './move.ts';
import { buildResizeMembers, computeGroupResize, planRippleTrim, rippleUpdates, snapTrim } from './trim.ts';

const ROWS = 10;
const CLIPS_PER_ROW = 200;
/** A frame has 16 ms; half of them are for drawing what was planned. */
const LIMIT_MS = 4;

it(`one pointer move over ${ROWS * CLIPS_PER_ROW} clips`, () => {
  const busyRow = (id: string) =>
    row(
      id,
      ...Array.from({ length: CLIPS_PER_ROW }, (_, at) => picture(`${id}-${at}`, at * 2, at * 2 + 1.9)),
    );
  const overlay = Array.from({ length: ROWS - 1 }, (_, index) => busyRow(`${index}`));
  const tracks = scene(busyRow('main'), { overlay });
  const view = { tracks, playheadTime: 0, zoomLevel: 1 };
  const selectedElements = ['main-100', '4-100'].map((id) => findRef(tracks, id));
  const [anchorRef] = selectedElements;
  const group = anchorRef && buildMoveGroup({ anchorRef, selectedElements, tracks });
  if (!group) throw new Error('The clips are missing');

  const drag = (seconds: number) => {
    const anchorStartTime = Math.round(seconds * TICKS_PER_SECOND);
    const { snappedAnchorStartTime } = snapGroupEdges({ ...view, group, anchorStartTime });
    const dropTarget = computeDropTarget({
      ...view,
      elementType: 'image',
      elementDuration: group.anchor.duration,
      mouseX: seconds * 50,
      mouseY: 300,
      isExternalDrop: false,
      startTimeOverride: snappedAnchorStartTime,
      slideOnOverlap: true,
    });
    planElementMove({
      group,
      tracks,
      anchorStartTime: snappedAnchorStartTime,
      dropTarget,
      newTrackIds: ['a', 'b'],
    });
  };

  const members = buildResizeMembers({ tracks, refs: [anchorRef] });
  const ripple = planRippleTrim({ tracks, members, side: 'right' });
  const trim = (seconds: number) => {
    const snapped = snapTrim({ ...view, members, side: 'right', deltaTime: seconds * TICKS_PER_SECOND });
    const { deltaTime } = computeGroupResize({ members, side: 'right', fps: DEFAULT_FPS, ...snapped });
    rippleUpdates({ plan: ripple, deltaTime });
  };

  for (const [name, act] of Object.entries({ 'Plan a move': drag, 'Plan a trim': trim })) {
    const times = Array.from({ length: 300 }, (_, step) => {
      const start = performance.now();
      act(step);
      return performance.now() - start;
    });
    printFigure(name, median(times), LIMIT_MS);
  }
});
