/*
 * Checks how boxes are moved, scaled and turned onto the lines of a canvas. Positions count from
 * the canvas's middle, so at 1920 × 1080 the vertical lines stand at -960, 0 and 960. Most cases
 * share that canvas and a threshold of 8 pixels each way.
 */
import { describe, expect, it } from 'vitest';
import { snapPosition, snapRotation, snapScale, snapScaleAxes } from './canvas-snapping.ts';

const common = { canvasSize: { width: 1920, height: 1080 }, snapThreshold: { x: 8, y: 8 } };

describe('a moved box', () => {
  const snapX = (x: number, width = 100, rotation = 0) =>
    snapPosition({
      ...common,
      proposedPosition: { x, y: 200 },
      elementSize: { width, height: 50 },
      rotation,
    }).snappedPosition.x;

  // The box is 100 wide and reaches 50 to each side, so its left side meets the edge at -960 + 50
  // = -910, 3 away from -913.
  it.each([
    ['its middle to the middle line', 3, 0],
    ['its left side to the left edge', -913, -910],
    ['its middle to the left edge', -957, -960],
    ['nothing', 300, 300],
  ])('brings %s', (_, x, expected) => expect(snapX(x)).toBe(expected));

  it('takes up the same room when it is mirrored, and its height when it lies on its side', () => {
    expect(snapX(-913, -100)).toBe(-910);
    // On its side the box's height of 50 lies along x and reaches 25: -960 + 25 = -935.
    expect(snapX(-938, 100, 90)).toBeCloseTo(-935);
  });
});

describe('a scaled box', () => {
  const box = { ...common, position: { x: 0, y: 0 }, baseWidth: 400, baseHeight: 100 };

  // At 4.79 the sides reach 200 × 4.79 = 958, 2 short of the edges; 960 / 200 = 4.8 closes the gap
  // on both sides at once.
  it('names every line that it then touches, or only those of the dragged sides', () => {
    const proposedScale = 4.79;
    const both = snapScale({ ...box, proposedScale });
    expect([both.snappedScale, both.activeLines.map(({ position }) => position)]).toEqual([4.8, [-960, 960]]);
    const { activeLines } = snapScale({ ...box, proposedScale, preferredEdges: { right: true } });
    expect(activeLines).toEqual([{ type: 'vertical', position: 960 }]);
  });

  // The middle line is 3 to the left of the box's middle. The left side reaches it at 3 / 200 =
  // 0.015; the right side would need -0.015, which is also within the threshold but is thrown out.
  it('is never mirrored by a line on the other side of its middle', () => {
    const nearLine = { ...box, position: { x: 3, y: 300 } };
    const { snappedScale } = snapScale({ ...nearLine, proposedScale: 0.012 });
    expect(snappedScale).toBeGreaterThan(0);
    expect(snapScaleAxes({ ...nearLine, proposedScaleX: 0.012, proposedScaleY: 1 }).x.snappedScale).toBe(
      0.015,
    );
  });

  // Turned by 90 degrees, the width of 400 spans the canvas height at 1080 / 400 = 2.7, and the
  // height of 100 spans its width at 1920 / 100 = 19.2.
  it.each([
    [0, 'x', 4.79, 4.8],
    [0, 'x', -4.79, -4.8],
    [90, 'x', 2.69, 2.7],
    [90, 'y', 19.19, 19.2],
  ] as const)('turned by %i degrees keeps its sign along %s: %f', (rotation, axis, proposed, expected) => {
    const other = { proposedScaleX: 0.5, proposedScaleY: 0.5 };
    const scales = { ...other, [axis === 'x' ? 'proposedScaleX' : 'proposedScaleY']: proposed };
    expect(snapScaleAxes({ ...box, ...scales, rotation })[axis].snappedScale).toBeCloseTo(expected);
  });
});

// Exactly 5 degrees away still snaps, 5.1 does not. `toBe` tells minus zero from zero, hence the
// added 0.
it.each([
  [84.9, 84.9],
  [85, 90],
  [-4, 0],
  [357, 360],
])('a turn to %f degrees ends at %f', (proposedRotation, expected) => {
  // Minus zero is zero here.
  expect(snapRotation({ proposedRotation }).snappedRotation + 0).toBe(expected);
});
