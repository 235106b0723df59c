import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { makeTestEditor, randomNumbers } from '../../testing/editor.ts';

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

/** An editor whose disk and canvas take their time, and whose disk is full now and then. */
function makeSlowEditor(random: () => number) {
  const test = makeTestEditor();
  const { storage } = test.stored;
  const { saveProject, loadProject, loadAllProjectsMetadata } = storage;
  const wait = (longest: number) => new Promise((resolve) => setTimeout(resolve, random() * longest));
  const slowly =
    <Input, Result>(work: (input: Input) => Promise<Result>) =>
    async (input: Input) => {
      await wait(300);
      const result = await work(input);
      await wait(300);
      return result;
    };
  Object.assign(storage, {
    saveProject: slowly(saveProject),
    loadProject: slowly(loadProject),
    loadAllProjectsMetadata: slowly(loadAllProjectsMetadata),
  });
  vi.spyOn(test.services, 'renderThumbnail').mockImplementation(async () => {
    await wait(5000);
    return 'data:image/jpeg;base64,';
  });
  return test;
}

it.each(Array.from({ length: 100 }, (_, seed) => seed + 1))(
  'stores every edit, name and deletion in whatever order the disk answers (%i)',
  async (seed) => {
    const random = randomNumbers(seed);
    const { editor, stored } = makeSlowEditor(random);
    const { project, scenes, save } = editor;
    const marks = new Map<string, number>();
    const names = new Map<string, string>();
    const deleted = new Set<string>();
    const running: Promise<unknown>[] = [];
    const start = (work: Promise<unknown>) => running.push(work.catch(() => {}));
    const pickId = () => [...stored.projects.keys()][Math.floor(random() * stored.projects.size)] ?? '';

    const mark = (time: number) => {
      const id = project.getActiveOrNull()?.metadata.id;
      if (!id) return;
      void scenes.toggleBookmark({ time });
      if (!deleted.has(id)) marks.set(id, scenes.getScenes()[0]?.bookmarks.length ?? 0);
    };
    const actions: ((round: number) => void)[] = [
      () => start(project.createNewProject({ name: 'New' })),
      () => start(project.loadProject({ id: pickId() })),
      () => start(project.loadProject({ id: pickId() })),
      () => start(project.storeAndClose()),
      () => start(project.loadAllProjects()),
      () => start(save.flush()),
      (round) => {
        const id = pickId();
        if (!id || stored.isFull || deleted.has(id)) return;
        names.set(id, `${round}`);
        start(project.renameProject({ id, name: `${round}` }));
      },
      () => {
        const id = pickId();
        if (!id || stored.isFull) return;
        marks.delete(id);
        deleted.add(id);
        names.set(id, 'deleted');
        start(project.deleteProjects({ ids: [id] }));
      },
      () => {
        stored.isFull = !stored.isFull;
        names.clear(); // a name that can't be stored is given up, with a notice
      },
    ];
    for (let round = 0; round < 200; round++) {
      if (random() < 0.6) mark(round * 4000);
      else actions[Math.floor(random() * actions.length)]?.(round);
      await vi.advanceTimersByTimeAsync(random() * 2000);
    }
    stored.isFull = false;
    await vi.advanceTimersByTimeAsync(100_000);
    await Promise.all(running);

    const listed = new Map(project.getSavedProjects().map(({ id, name }) => [id, name]));
    expect([...listed.keys()].sort()).toEqual([...stored.projects.keys()].sort());
    for (const [id, count] of marks)
      expect(stored.projects.get(id)?.scenes[0]?.bookmarks).toHaveLength(count);
    for (const [id, name] of names) {
      const storedName = stored.projects.get(id)?.metadata.name ?? 'deleted';
      expect([storedName, listed.get(id) ?? 'deleted']).toEqual([name, name]);
    }
  },
);
