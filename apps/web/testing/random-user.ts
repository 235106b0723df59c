/** Someone who edits at random, and what must hold whatever they do. */

import { RemoveSilenceCommand } from '../src/automation/cut-clip.ts';
import type { Command } from '../src/editor/command.ts';
import { ApplyAudioFadeCommand } from '../src/editor/commands/audio-fades.ts';
import { FreezeFrameCommand } from '../src/editor/commands/clip-tools.ts';
import { SetClipTransitionCommand } from '../src/editor/commands/transitions.ts';
import type { EditorCore } from '../src/editor/core.ts';
import { applyEdgeFade, removeEdgeFade } from '../src/editor/edge-fades.ts';
import { getChannelsFromData } from '../src/model/animation/channels.ts';
import { buildElementFromMedia, buildTextElement } from '../src/model/elements/builders.ts';
import { byStartThenId } from '../src/model/elements/order.ts';
import { getSourceTimeAtClipTime } from '../src/model/elements/retime.ts';
import type { ElementRef, TrackElement } from '../src/model/elements/types.ts';
import { getDisplayTracks } from '../src/model/project/scene-tracks.ts';
import { getElementEnd } from '../src/model/project/tracks.ts';
import type { SceneTracks } from '../src/model/project/types.ts';
import { buildMoveGroup, planElementMove } from '../src/model/timeline/move.ts';
import {
  buildResizeMembers,
  computeGroupResize,
  getTrimCommit,
  planRippleTrim,
  releaseRightBound,
} from '../src/model/timeline/trim.ts';
import { seconds } from './editor.ts';
import { EVERYDAY_GRADE } from './grades.ts';

/** What undo and redo must give back: of each scene the very same objects. */
export const contentOf = ({ scenes }: EditorCore) =>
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
  // A still may be of any length.
  const { sourceDuration, retime } =
    'sourceDuration' in element && !('freezeSourceTime' in element) ? element : {};
  const shown = getSourceTimeAtClipTime({ clipTime: duration, retime });
  return (
    [startTime, duration - 1, trimStart, trimEnd].every(isTime) &&
    keyTimes.every((time) => isTime(time) && time <= duration) &&
    (sourceDuration === undefined || Math.abs(trimStart + shown + trimEnd - sourceDuration) < 10)
  );
}

export function findFaults(tracks: SceneTracks): TrackElement[] {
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
export function makeUser(editor: EditorCore, random: () => number, mediaId = 'film') {
  const { timeline, scenes, selection, clipboard, command, project } = editor;
  const below = (limit: number) => Math.floor(random() * limit);
  const pick = <Item>(items: readonly Item[]) => items[below(items.length)];
  const time = () => below(seconds(60));
  const clips = () => listClips(scenes.getActiveScene().tracks);
  const some = (): ElementRef[] => clips().flatMap(({ ref }) => (random() < 0.08 ? [ref] : []));
  const placement = { mode: 'auto' } as const;
  const addFilm = () => {
    const element = buildElementFromMedia({
      mediaId,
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
  const execute = (edit: Command) => command.execute({ command: edit });
  const either = <Item>(one: Item, other: Item) => (random() < 0.5 ? one : other);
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
      timeline.updateElements({ updates: getTrimCommit({ result, ripple, isRippleEnabled }) });
    },
    withClip(({ ref }) =>
      timeline.updateElementRetime({ ...ref, retime: { rate: 0.5 + random(), maintainPitch: false } }),
    ),
    withClip(({ ref, element }) => {
      if (element.type !== 'video') return;
      timeline.updateElements({ updates: [{ ...ref, patch: { reversed: !element.reversed } }] });
    }),
    withClip(({ ref }) => {
      const effects = ['blur', 'tavo-sepia', 'mosaic', 'mask:star', 'mask:split', 'anim:zoom-out'];
      timeline.addClipEffect({ ...ref, effectType: pick(effects) ?? '' });
    }),
    withClip(({ ref }) =>
      timeline.updateElements({ updates: [{ ...ref, patch: { params: EVERYDAY_GRADE } }] }),
    ),
    withClip(({ ref }) => {
      const transition = either({ type: 'dissolve', duration: seconds(1) }, null);
      execute(new SetClipTransitionCommand({ ...ref, transition }));
    }),
    withClip(({ ref }) =>
      either(applyEdgeFade, removeEdgeFade)({ editor, ...ref, side: either('head', 'tail') }),
    ),
    withClip(({ ref, element }) => {
      if (element.type !== 'audio') return;
      execute(new ApplyAudioFadeCommand({ ...ref, side: either('in', 'out'), duration: seconds(2) }));
    }),
    withClip(({ ref, element }) => {
      if (element.type !== 'video') return;
      execute(new FreezeFrameCommand({ ...ref, playheadTime: element.startTime + below(element.duration) }));
    }),
    withClip(({ ref, element }) => {
      const length = element.duration / seconds(1);
      const keptRanges = [0, 0.6].map((from) => ({ start: from * length, end: (from + 0.3) * length }));
      if ('sourceDuration' in element) execute(new RemoveSilenceCommand({ ...ref, keptRanges }));
    }),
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
