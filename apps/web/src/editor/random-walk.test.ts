import { expect, it } from 'vitest';
import { asset, editorWith, randomNumbers } from '../../testing/editor.ts';
import { contentOf, findFaults, makeUser } from '../../testing/random-user.ts';
import { isWholeProject } from '../storage/project-check.ts';

it.each([1, 2, 3])(
  'keeps the timeline sound through thousands of edits, back to the start and on to the end again (%i)',
  async (seed) => {
    const { editor } = await editorWith();
    const { command, media } = editor;
    media.setAssets({ assets: [asset()] });
    const random = randomNumbers(seed);
    const act = makeUser(editor, random);
    const start = contentOf(editor);
    for (let round = 0; round < 5000; round++) {
      act();
      // Some wandering back and forth on the way.
      for (let steps = random() < 0.1 ? 3 : 0; steps > 0; steps--) command.undo();
      if (random() < 0.1) command.redo();
      expect(findFaults(editor.scenes.getActiveScene().tracks)).toEqual([]);
      expect(isWholeProject(editor.project.getActive())).toBe(true);
    }
    const states: unknown[][] = [];
    for (; command.canUndo(); command.undo()) states.push(contentOf(editor));
    expect(states.length).toBeGreaterThan(1500);
    expectSame(contentOf(editor), start);
    while (states.length) {
      command.redo();
      expectSame(contentOf(editor), states.pop() ?? []);
    }
  },
);

/** Compares by identity: a deep comparison of each state would take minutes. */
function expectSame(actual: readonly unknown[], expected: readonly unknown[]): void {
  expect(actual.length).toBe(expected.length);
  expect(actual.findIndex((item, index) => item !== expected[index])).toBe(-1);
}
