import { describe, expect, it } from 'vitest';
import { randomNumbers } from '../../testing/editor.ts';
import type { TrackElement, VideoElement } from '../model/elements/types.ts';
import { getElementEnd } from '../model/project/tracks.ts';
import type { SceneTracks, VideoTrack } from '../model/project/types.ts';
import { closeGaps } from './ripple.ts';

type Span = readonly [id: string, start: number, end: number];

const track = (id: string, spans: readonly Span[]): VideoTrack => ({
  id,
  name: id,
  type: 'video',
  hidden: false,
  muted: false,
  elements: spans.map(
    ([name, start, end]) => ({ id: name, startTime: start, duration: end - start }) as VideoElement,
  ),
});
const scene = (main: readonly Span[], above: readonly Span[] = []): SceneTracks => ({
  overlay: [track('above', above)],
  main: track('main', main),
  audio: [],
});
const spansOf = ({ elements }: { elements: readonly TrackElement[] }): Span[] =>
  elements.map((element): Span => [element.id, element.startTime, getElementEnd(element)]);

describe('closing the gaps that an edit left', () => {
  const cases: Record<string, [before: Span[], after: Span[], closed: Span[]]> = {
    'a deleted clip': [
      [
        ['a', 0, 2],
        ['b', 2, 4],
        ['c', 6, 8],
      ],
      [
        ['a', 0, 2],
        ['c', 6, 8],
      ],
      [
        ['a', 0, 2],
        ['c', 4, 6],
      ],
    ],
    'two deleted clips, one before and one after a third': [
      [
        ['a', 0, 2],
        ['b', 2, 5],
        ['c', 5, 6],
        ['d', 6, 9],
      ],
      [
        ['b', 2, 5],
        ['d', 6, 9],
      ],
      [
        ['b', 0, 3],
        ['d', 3, 6],
      ],
    ],
    'a clip cut shorter': [
      [
        ['a', 0, 5],
        ['b', 7, 9],
      ],
      [
        ['a', 0, 3],
        ['b', 7, 9],
      ],
      [
        ['a', 0, 3],
        ['b', 5, 7],
      ],
    ],
    'a clip moved to the start, over another one that stays': [
      [
        ['y', 4, 8],
        ['x', 10, 12],
        ['z', 12, 16],
      ],
      [
        ['y', 4, 8],
        ['x', 0, 2],
        ['z', 12, 16],
      ],
      [
        ['y', 4, 8],
        ['x', 0, 2],
        ['z', 8, 12],
      ],
    ],
    'two clips moved to the start together': [
      [
        ['a', 10, 12],
        ['b', 12, 14],
        ['c', 14, 16],
      ],
      [
        ['a', 0, 2],
        ['b', 2, 4],
        ['c', 14, 16],
      ],
      [
        ['a', 0, 2],
        ['b', 2, 4],
        ['c', 4, 6],
      ],
    ],
    'a clip inserted before a shorter one: those behind both stay': [
      [
        ['a', 0, 1],
        ['b', 1, 5],
        ['c', 7, 8],
      ],
      [
        ['a', 4, 5],
        ['b', 0, 4],
        ['c', 11, 12],
      ],
      [
        ['a', 4, 5],
        ['b', 0, 4],
        ['c', 7, 8],
      ],
    ],
    'a clip inserted before a longer one: those behind both stay': [
      [
        ['a', 0, 4],
        ['b', 4, 5],
        ['c', 7, 8],
      ],
      [
        ['a', 1, 5],
        ['b', 0, 1],
        ['c', 8, 9],
      ],
      [
        ['a', 1, 5],
        ['b', 0, 1],
        ['c', 7, 8],
      ],
    ],
    'clips moved up together keep their distances, and the others follow once': [
      [
        ['a', 10, 12],
        ['b', 12, 14],
        ['c', 16, 18],
        ['d', 22, 24],
        ['e', 30, 32],
      ],
      [
        ['a', 7, 9],
        ['b', 9, 11],
        ['c', 16, 18],
        ['d', 19, 21],
        ['e', 30, 32],
      ],
      [
        ['a', 7, 9],
        ['b', 9, 11],
        ['c', 13, 15],
        ['d', 19, 21],
        ['e', 27, 29],
      ],
    ],
    'the right piece of a cut clip, kept alone under a new id': [
      [
        ['a', 0, 10],
        ['b', 10, 12],
      ],
      [
        ['a2', 4, 10],
        ['b', 10, 12],
      ],
      [
        ['a2', 0, 6],
        ['b', 6, 8],
      ],
    ],
    'a clip pasted into the room of a deleted one': [
      [
        ['a', 0, 6],
        ['b', 6, 8],
      ],
      [
        ['b', 6, 8],
        ['new', 1, 4],
      ],
      [
        ['b', 3, 5],
        ['new', 0, 3],
      ],
    ],
    'a clip moved later leaves its place open': [
      [
        ['a', 0, 2],
        ['b', 4, 6],
      ],
      [
        ['a', 8, 10],
        ['b', 4, 6],
      ],
      [
        ['a', 8, 10],
        ['b', 4, 6],
      ],
    ],
  };

  it.each(Object.entries(cases))('%s', (_name, [before, after, closed]) => {
    expect(spansOf(closeGaps({ before: scene(before), after: scene(after) }).main)).toEqual(closed);
  });

  it('leaves both tracks alone when a clip changes its track', () => {
    const before = scene(
      [
        ['a', 0, 2],
        ['b', 2, 4],
      ],
      [['c', 6, 8]],
    );
    const after = scene(
      [['b', 2, 4]],
      [
        ['c', 6, 8],
        ['a', 0, 2],
      ],
    );
    expect(closeGaps({ before, after })).toBe(after);
  });

  it('never makes two clips overlap that did not', () => {
    const random = randomNumbers(7);
    const below = (limit: number) => Math.floor(random() * limit);
    let moved = 0;
    for (let round = 0; round < 5000; round++) {
      const before: Span[] = [];
      for (let end = below(5), index = 0; index < 8; index++) {
        const start = end + below(2) * below(6);
        end = start + 1 + below(6);
        before.push([`${index}`, start, end]);
      }
      const after = before.flatMap((span): Span[] => {
        const [id, start, end] = span;
        const to = below(40);
        const edits: Span[][] = [
          [],
          [[id, start, start + 1]],
          [[id, to, to + end - start]],
          [[`${id}+`, to, to + 2]],
        ];
        return random() < 0.5 ? [span] : (edits[below(edits.length)] ?? []);
      });
      const edited = scene(after);
      const closed = closeGaps({ before: scene(before), after: edited });
      if (closed !== edited) moved++;
      const overlaps = ({ main }: SceneTracks) =>
        main.elements.flatMap((a, index) =>
          main.elements
            .slice(index + 1)
            .flatMap((b) =>
              a.startTime < getElementEnd(b) && b.startTime < getElementEnd(a) ? [`${a.id} and ${b.id}`] : [],
            ),
        );
      const old = overlaps(edited);
      expect(overlaps(closed).filter((pair) => !old.includes(pair))).toEqual([]);
      expect(closed.main.elements.every(({ startTime }) => startTime >= 0)).toBe(true);
    }
    expect(moved).toBeGreaterThan(1000);
  });
});
