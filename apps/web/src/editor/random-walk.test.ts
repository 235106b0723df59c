import { expect, it } from 'vitest';
import { asset, editorWith, randomNumbers, seconds } from '../../testing/editor.ts';
import { getChannelsFromData } from '../model/animation/channels.ts';
import { buildElementFromMedia, buildTextElement } from '../model/elements/builders.ts';
import { byStartThenId } from '../model/elements/order.ts';
import { getSourceTimeAtClipTime } from '../model/elements/retime.ts';
import type { ElementRef, TrackElement } from '../model/elements/types.ts';
import { getDisplayTracks } from '../model/project/scene-tracks.ts';
import { getElementEnd } from '../model/project/tracks.ts';
import type { SceneTracks } from '../model/project/types.ts';
import { buildMoveGroup, planElementMove } from '../model/timeline/move.ts';
import {
  buildResizeMembers,
  computeGroupResize,
  getTrimCommit,
  planRippleTrim,
  releaseRightBound,
} from '../model/timeline/trim.ts';
import { isWholeProject } from '../storage/project-check.ts';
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

const isTime = (time: number) => Number.isInteger(time) && time >= 0;

/** What must hold whatever the user does: whole times, keys within their clip, and all of the source accounted for. */
function isSound(element: TrackElement): boolean {
  const { startTime, duration, trimStart, trimEnd, animations = {} } = element;
  const channels = Object.values(animations).flatMap((data) => getChannelsFromData({ data }));
  const keyTimes = channels.flatMap(({ keys }) => keys.map(({ time }) => time));
  const { sourceDuration, retime } = 'sourceDuration' in element ? element : {};
  const shown = getSourceTimeAtClipTime({ clipTime: duration, retime });
  return (
    [startTime, duration - 1, trimStart, trimEnd].every(isTime) &&
    keyTimes.every((time) => isTime(time) && time <= duration) &&
    (sourceDuration === undefined || Math.abs(trimStart + shown + trimEnd - sourceDuration) < 10)
  );
}

function findFaults(tracks: SceneTracks): TrackElement[] {
  return getDisplayTracks({ tracks }).flatMap((track) => {
    const elements = (track.elements as readonly TrackElement[]).toSorted(byStartThenId);
    const isOverlapped = ({ startTime }: TrackElement, index: number) => {
      const previous = elements[index - 1];
      return previous !== undefined && getElementEnd(previous) > startTime;
    };
    return elements.filter((element, index) => isOverlapped(element, index) || !isSound(element));
  });
}

/** Everything a user can do to the timeline, each at random. */
function makeUser(editor: EditorCore, random: () => number) {
  const { timeline, scenes, selection, clipboard, command, project } = editor;
  const below = (limit: number) => Math.floor(random() * limit);
  const pick = <Item>(items: readonly Item[]) => items[below(items.length)];
  const time = () => below(seconds(60));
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
    withClip(({ element }) =>
      timeline.splitElements({
        elements: clips().map(({ ref }) => ref),
        splitTime: element.startTime + below(element.duration),
        retainSide: pick(['both', 'left', 'right']),
      }),
    ),
    withClip(({ ref }) => {
      const { tracks } = scenes.getActiveScene();
      const group = buildMoveGroup({ anchorRef: ref, selectedElements: some(), tracks });
      const dropTarget = {
        trackIndex: below(getDisplayTracks({ tracks }).length),
        isNewTrack: random() < 0.3,
        insertPosition: null,
        xPosition: 0,
        targetElement: null,
      };
      const move = group && { group, tracks, anchorStartTime: time(), dropTarget, newTrackIds: [] };
      const plan = move && planElementMove(move).plan;
      if (plan) timeline.moveElements(plan);
    }),
    () => {
      const { tracks } = scenes.getActiveScene();
      const side = pick(['left', 'right'] as const) ?? 'left';
      const members = buildResizeMembers({ tracks, refs: some() });
      const ripple = planRippleTrim({ tracks, members, side });
      const result = computeGroupResize({
        members: releaseRightBound({ members, plan: ripple }),
        side,
        deltaTime: below(seconds(6)) - seconds(3),
        fps: project.getActive().settings.fps,
      });
      const { isRippleEnabled } = command;
      timeline.updateElements({ updates: getTrimCommit({ tracks, result, ripple, isRippleEnabled }) });
    },
    withClip(({ ref }) =>
      timeline.updateElementRetime({ ...ref, retime: { rate: 0.5 + random(), maintainPitch: false } }),
    ),
    withClip(({ ref, element }) => {
      if (element.type !== 'video') return;
      timeline.updateElements({ updates: [{ ...ref, patch: { reversed: !element.reversed } }] });
    }),
    withClip(({ ref }) => timeline.addClipEffect({ ...ref, effectType: 'blur' })),
    withClip(({ ref }) =>
      timeline.upsertKeyframes({
        keyframes: [1, 2].map(() => ({
          ...ref,
          propertyPath: 'opacity',
          time: below(seconds(10)),
          value: random(),
          interpolation: pick(['linear', 'bezier', 'hold']),
        })),
      }),
    ),
    withClip(({ ref }) => timeline.toggleSourceAudioSeparation(ref)),
    withClip(({ ref, element }) => {
      const params = { ...element.params, opacity: random() };
      timeline.previewElements({ updates: [{ elementId: ref.elementId, updates: { params } }] });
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
