/** An editor for tests. Only storage, codecs, canvas and the display's clock are stand-ins. */

import { EditorCore } from '../src/editor/core.ts';
import type { EditorServices } from '../src/editor/services.ts';
import type { VideoElement } from '../src/model/elements/types.ts';
import type { MediaAsset, Project } from '../src/model/project/types.ts';
import { TICKS_PER_SECOND } from '../src/model/time/media-time.ts';

/**
 * Model times are in ticks, so tests write seconds and convert here.
 */
export const seconds = (count: number) => count * TICKS_PER_SECOND;

/** A film on the timeline, times in seconds. */
export const clip = (
  id: string,
  span: { from: number; to: number },
  more: Partial<VideoElement> = {},
): VideoElement => ({
  id,
  type: 'video',
  name: id,
  mediaId: 'film',
  hidden: false,
  startTime: seconds(span.from),
  duration: seconds(span.to - span.from),
  trimStart: 0,
  trimEnd: 0,
  params: {},
  ...more,
});

/**
 * The id matches the `mediaId` that `clip` uses, so the two fit together without further
 * arguments. The file is empty.
 */
export const asset = (more: Partial<MediaAsset> = {}): MediaAsset => ({
  id: 'film',
  name: 'film.mp4',
  type: 'video',
  file: new File([], 'film.mp4'),
  url: 'blob:film',
  ...more,
});

export interface Notice {
  readonly title: string;
  readonly error?: unknown;
}

/** Keeps projects and media in memory, and refuses to write while `isFull`. */
export function makeTestStorage() {
  const projects = new Map<string, Project>();
  const media = new Map<string, Map<string, MediaAsset>>();
  // `Object.assign` below returns this same object, so a test that sets `isFull` on the result
  // changes what `write` sees.
  const state = { projects, media, isFull: false, projectWrites: 0 };
  // For a project without media this is a fresh map that is not stored; only saving puts it into
  // `media`.
  const mediaOf = (projectId: string) => media.get(projectId) ?? new Map<string, MediaAsset>();
  const write = () => {
    if (state.isFull) throw new Error('The disk quota is used up');
  };
  const saveMediaAsset = async (input: { projectId: string; mediaAsset: MediaAsset }) => {
    write();
    const { projectId, mediaAsset } = input;
    // `Map.set` returns the map, so the first save also registers the new map for the project.
    media.set(projectId, mediaOf(projectId).set(mediaAsset.id, mediaAsset));
  };
  // Does not go through `write`, so media can be deleted even while the disk is full.
  const deleteMediaAsset = async ({ projectId, id }: { projectId: string; id: string }) => {
    mediaOf(projectId).delete(id);
  };
  const storage: EditorServices['storage'] = {
    saveProject: async ({ project }) => {
      // Comes first, so a refused save neither counts as a write nor replaces the stored project.
      write();
      state.projectWrites++;
      projects.set(project.metadata.id, project);
    },
    loadProject: async ({ id }) => {
      const project = projects.get(id);
      return project ? { project } : null;
    },
    loadAllProjectsMetadata: async () => [...projects.values()].map(({ metadata }) => metadata),
    deleteProject: async ({ id }) => {
      write();
      projects.delete(id);
    },
    // Runs the change at once, without any locking, and returns its result.
    changeUnclaimed: (_id, change) => change(),
    saveMediaAsset,
    recallMediaAsset: saveMediaAsset,
    loadMediaAsset: async ({ projectId, id }) => mediaOf(projectId).get(id) ?? null,
    loadAllMediaAssets: async ({ projectId }) => [...mediaOf(projectId).values()],
    deleteMediaAsset,
    forgetMediaAsset: deleteMediaAsset,
    deleteProjectMedia: async ({ projectId }) => {
      media.delete(projectId);
    },
    deleteForgottenMedia: async () => {},
    // Depends on the word "quota" in the message thrown by `write`; change the two together.
    isQuotaExceededError: ({ error }) => error instanceof Error && error.message.includes('quota'),
    ensureMigrations: async () => {},
  };
  return Object.assign(state, { storage });
}

/** A display whose frames and time move only when the test says so. */
export function makeTestClock() {
  let time = 0;
  let frames = new Map<number, () => void>();
  let count = 0;
  return {
    now: () => time,
    requestFrame: (callback: () => void) => {
      // Counting up before use makes the first handle 1, so a handle is never 0.
      frames.set(++count, callback);
      return count;
    },
    cancelFrame: (handle: number) => {
      frames.delete(handle);
    },
    /** Lets time pass, then shows one frame. */
    advance: (milliseconds: number) => {
      // Time moves first, so callbacks already see the new time. The map is swapped before they
      // run, so a frame requested from within a callback waits for the next `advance`: a loop that
      // requests itself runs once per call, not forever.
      time += milliseconds;
      const due = frames;
      frames = new Map();
      for (const callback of due.values()) callback();
    },
  };
}

export function makeTestEditor() {
  const stored = makeTestStorage();
  const clock = makeTestClock();
  const notices: Notice[] = [];
  const services: EditorServices = {
    storage: stored.storage,
    clock,
    videoCache: { clearAll: () => {}, clearVideo: () => {} },
    waveformCache: { clearAll: () => {}, clearSource: () => {} },
    loadFonts: async () => {},
    renderThumbnail: async () => null,
    showError: (notice) => {
      notices.push(notice);
    },
  };
  const editor = new EditorCore(services);
  editor.audio.dispose(); // there are no loudspeakers here
  return { editor, services, stored, clock, notices };
}

/** An editor with an open project whose main track holds these clips. */
export async function editorWith(...clips: readonly VideoElement[]) {
  const test = makeTestEditor();
  // The project comes first, because the active scene whose tracks are changed below belongs to
  // it.
  await test.editor.project.createNewProject({ name: 'Test' });
  const { tracks } = test.editor.scenes.getActiveScene();
  // Replaces only the elements of the main track; the other tracks stay as the new project made
  // them.
  test.editor.timeline.updateTracks({ ...tracks, main: { ...tracks.main, elements: clips } });
  return test;
}

/** Where the clips of the main track stand, in seconds. */
export const spansOf = (editor: EditorCore): [number, number][] =>
  editor.scenes
    .getActiveScene()
    .tracks.main.elements.map(({ startTime, duration }): [number, number] => [
      startTime / TICKS_PER_SECOND,
      (startTime + duration) / TICKS_PER_SECOND,
    ])
    .sort(([a], [b]) => a - b);

/** Holds whatever awaits it until the test opens it. */
export function makeGate() {
  // A promise runs its executor at once, so `open` is already the resolver when it is returned.
  // Once opened, the gate stays open.
  let open = () => {};
  const opened = new Promise<void>((resolve) => {
    open = resolve;
  });
  return { opened, open };
}

/** The same numbers from 0 to 1 in each run. */
export function randomNumbers(seed: number): () => number {
  // Each number follows from the one before: seed 1 gives 48271 / 2147483647, about 0.00002. The
  // products stay far below 2^53, so they are exact. A seed of 0 would yield 0 forever.
  let state = seed;
  return () => {
    state = (state * 48271) % 2147483647;
    return state / 2147483647;
  };
}
