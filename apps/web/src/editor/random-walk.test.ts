import { expect, it } from 'vitest';
import { asset, editorWith, randomNumbers, seconds } from '../../testing/editor.ts';
import { buildElementFromMedia, buildTextElement } from '../model/elements/builders.ts';
import type { ElementRef, TrackElement } from '../model/elements/types.ts';
import { getDisplayTracks } from '../model/project/scene-tracks.ts';
import type { SceneTracks } from '../model/project/types.ts';
import type { EditorCore } from './core.ts';

/** What undo and redo must give back: of each scene the very same objects. */
const contentOf = ({ scenes }: EditorCore) =>
  scenes.getScenes().flatMap(({ id, name, tracks, bookmarks }) => [id, name, tracks, bookmarks]);

const listClips = (tracks: SceneTracks) =>
  getDisplayTracks({ tracks }).flatMap((track) =>
    (track.elements as readonly TrackElement[]).map((element) => ({
      track,
      element,
      ref: { trackId: track.id, elementId: element.id },
    })),
  );

/** Everything a user can do to the timeline, each at random. */
function makeUser(editor: EditorCore, random: () => number) {
  const { timeline, scenes, selection, clipboard, command, project } = editor;
  const below = (limit: number) => Math.floor(random() * limit);
  const pick = <Item>(items: readonly Item[]) => items[below(items.length)];
  const time = () => seconds(below(240)) / 4;
  const clips = () => listClips(scenes.getActiveScene().tracks);
  const some = (): ElementRef[] => clips().flatMap(({ ref }) => (random() < 0.08 ? [ref] : []));
  const placement = { mode: 'auto' } as const;
  const addFilm = () => {
    const element = buildElementFromMedia({
      mediaId: 'film',
      mediaType: pick(['video', 'audio', 'image'] as const) ?? 'video',
      name: 'film',
      duration: seconds(1 + below(10)),
      startTime: time(),
    });
    if (element) timeline.insertElement({ element, placement });
  };
  const withClip = (edit: (clip: ReturnType<typeof clips>[number]) => void) => () => {
    const clip = pick(clips());
    if (clip) edit(clip);
  };
  const actions: (() => void)[] = [
    addFilm,
    addFilm,
    () => timeline.insertElement({ element: buildTextElement({ raw: {}, startTime: time() }), placement }),
    () => timeline.deleteElements({ elements: some() }),
    () => timeline.duplicateElements({ elements: some().slice(0, 3) }),
    () =>
      timeline.splitElements({
        elements: clips().map(({ ref }) => ref),
        splitTime: time(),
        retainSide: pick(['both', 'left', 'right']),
      }),
    withClip(({ ref, track }) =>
      timeline.moveElements({
        moves: [
          {
            elementId: ref.elementId,
            sourceTrackId: ref.trackId,
            targetTrackId: pick(clips().filter((one) => one.track.type === track.type))?.track.id ?? track.id,
            newStartTime: time(),
          },
        ],
      }),
    ),
    withClip(({ ref, element }) =>
      timeline.updateElements({
        updates: [{ ...ref, patch: { duration: Math.ceil(element.duration / 2), startTime: time() } }],
      }),
    ),
    withClip(({ ref }) =>
      timeline.updateElementRetime({ ...ref, retime: { rate: 0.5 + random(), maintainPitch: false } }),
    ),
    withClip(({ ref }) => timeline.addClipEffect({ ...ref, effectType: 'blur' })),
    withClip(({ ref }) =>
      timeline.upsertKeyframes({
        keyframes: [1, 2].map((time) => ({
          ...ref,
          propertyPath: 'opacity',
          time: seconds(time),
          value: random(),
        })),
      }),
    ),
    withClip(({ ref }) => timeline.toggleSourceAudioSeparation(ref)),
    withClip(({ ref }) => {
      timeline.previewElements({ updates: [{ elementId: ref.elementId, updates: { startTime: time() } }] });
      if (random() < 0.7) timeline.commitPreview();
    }),
    () => {
      selection.setSelectedElements({ elements: some() });
      clipboard.copy();
      clipboard.paste({ time: time() });
    },
    () => timeline.toggleTrackMute({ trackId: pick(clips())?.track.id ?? '' }),
    () => scenes.toggleBookmark({ time: time() }),
    () => scenes.renameScene({ sceneId: scenes.getActiveScene().id, name: `${below(100)}` }),
    () => project.updateSettings({ settings: { background: { type: 'blur', blurIntensity: below(9) } } }),
    () => {
      if (scenes.getScenes().length < 4) scenes.createScene({ name: 'New' });
    },
    () => scenes.switchToScene({ sceneId: pick(scenes.getScenes())?.id ?? '' }),
    () => {
      const scene = pick(scenes.getScenes());
      if (scene && !scene.isMain && random() < 0.3) scenes.deleteScene({ sceneId: scene.id });
    },
    () => {
      command.isRippleEnabled = !command.isRippleEnabled;
    },
  ];
  return () => pick(actions)?.();
}

it.each([1, 2, 3])(
  'takes thousands of edits back to the start and on to the end again (%i)',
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
    }
    const states: unknown[][] = [];
    for (; command.canUndo(); command.undo()) states.push(contentOf(editor));
    expect(states.length).toBeGreaterThan(2000);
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
