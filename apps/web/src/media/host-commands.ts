import type { ActionId } from '../actions/actions.ts';
import { invokeAction } from '../actions/bus.ts';
import type { Editor } from '../editor/editor.ts';
import { clamp } from '../lib/numbers.ts';
import { buildTextElement } from '../model/elements/builders.ts';
import { DEFAULTS, VOLUME_DB_MIN } from '../model/elements/defaults.ts';
import { getElementsAtTime } from '../model/elements/queries.ts';
import type { ElementRef, TrackElement } from '../model/elements/types.ts';
import { canPlaceTimeSpansOnTrack } from '../model/project/tracks.ts';
import type { TimelineTrack } from '../model/project/types.ts';
import { mediaTimeFromSeconds } from '../model/time/media-time.ts';
import type { MediaTime } from '../model/time/types.ts';
import { describeEditorState, type EditorStateSnapshot } from './editor-state.ts';

const LONGEST_TEXT = 500;
const LONGEST_NAME = 20;

const HOST_ALLOWED_ACTIONS: readonly ActionId[] = [
  'undo',
  'redo',
  'delete-selected',
  'duplicate-selected',
  'copy-selected',
  'paste-copied',
  'select-all',
  'deselect-all',
  'goto-start',
  'goto-end',
  'toggle-bookmark',
  'toggle-snapping',
  'split',
];

type Args = Readonly<Record<string, unknown>>;
/** Gives a result, or fails with a text for whoever sent the command. */
type Verb = (editor: Editor, args: Args) => unknown;

const toText = (value: unknown): string => (value == null ? '' : String(value));

const toNumber = (value: unknown): number =>
  typeof value === 'string' || value === null
    ? Number(value)
    : typeof value === 'number'
      ? value
      : Number.NaN;

function toTime(value: unknown): MediaTime {
  const seconds = toNumber(value);
  if (!Number.isFinite(seconds) || seconds < 0) throw new Error(`시간(초)이 이상해요: ${value}`);
  return mediaTimeFromSeconds({ seconds });
}

interface Found {
  readonly ref: ElementRef;
  readonly track: TimelineTrack;
  readonly element: TrackElement;
}

function findElement({ scenes }: Editor, id: string): Found {
  const { main, overlay, audio } = scenes.getActiveScene().tracks;
  for (const track of [main, ...overlay, ...audio]) {
    const element = track.elements.find((one) => one.id === id);
    if (element) return { ref: { trackId: track.id, elementId: id }, track, element };
  }
  throw new Error(`그런 클립이 없어요: ${id}`);
}

function findElements(editor: Editor, { elementIds }: Args): ElementRef[] {
  const ids = Array.isArray(elementIds) ? elementIds : [elementIds];
  return ids.filter((id) => typeof id === 'string').map((id) => findElement(editor, id).ref);
}

function findSomeElements(editor: Editor, args: Args, complaint: string): ElementRef[] {
  const elements = findElements(editor, args);
  if (elements.length === 0) throw new Error(complaint);
  return elements;
}

const VERBS: Readonly<Record<string, Verb>> = {
  state: () => {},
  play: ({ playback }) => playback.play(),
  pause: ({ playback }) => playback.pause(),
  seek: ({ playback }, { seconds }) => playback.seek({ time: toTime(seconds) }),

  split: (editor, args) => {
    const { timeline, playback, scenes } = editor;
    const splitTime = args.seconds == null ? playback.getCurrentTime() : toTime(args.seconds);
    const named = findElements(editor, args);
    const elements =
      named.length > 0 ? named : getElementsAtTime({ ...scenes.getActiveScene(), time: splitTime });
    if (elements.length === 0) throw new Error('그 시각에 걸친 클립이 없어요');
    return { split: timeline.splitElements({ elements, splitTime }).length };
  },
  delete: (editor, args) => {
    const elements = findSomeElements(editor, args, '지울 클립 id 가 없어요');
    editor.timeline.deleteElements({ elements });
    return { deleted: elements.length };
  },
  duplicate: (editor, args) => {
    const elements = findSomeElements(editor, args, '복제할 클립 id 가 없어요');
    const copies = editor.timeline.duplicateElements({ elements });
    return { created: copies.map(({ elementId }) => elementId) };
  },
  move: (editor, { elementId, seconds }) => {
    const { ref, track, element } = findElement(editor, toText(elementId));
    const startTime = toTime(seconds);
    const span = { startTime, duration: element.duration, excludeElementId: element.id };
    if (!canPlaceTimeSpansOnTrack({ track, timeSpans: [span] }))
      throw new Error('그 자리에 다른 클립이 있어요');
    editor.timeline.updateElements({ updates: [{ ...ref, patch: { startTime } }] });
  },
  select: (editor, args) => editor.selection.setSelectedElements({ elements: findElements(editor, args) }),

  add_text: ({ timeline, playback }, args) => {
    const content = toText(args.text).slice(0, LONGEST_TEXT);
    if (!content) throw new Error('넣을 글이 없어요');
    const fontSize = args.fontSize == null ? Number.NaN : toNumber(args.fontSize);
    const color = toText(args.color);
    const duration = args.duration == null ? DEFAULTS.text.element.duration : toTime(args.duration);
    // A clip without a length could be neither seen nor removed.
    if (duration === 0) throw new Error(`시간(초)이 이상해요: ${args.duration}`);
    const params = {
      ...DEFAULTS.text.element.params,
      content,
      ...(!Number.isNaN(fontSize) && { fontSize: clamp({ value: fontSize, min: 4, max: 200 }) }),
      ...(/^#[\da-f]{6}$/i.test(color) && { color }),
    };
    const element = buildTextElement({
      raw: { name: content.slice(0, LONGEST_NAME), params, duration },
      startTime: args.seconds == null ? playback.getCurrentTime() : toTime(args.seconds),
    });
    timeline.insertElement({ element, placement: { mode: 'auto' } });
  },
  set_text: (editor, { elementId, text }) => {
    const { ref, element } = findElement(editor, toText(elementId));
    if (element.type !== 'text') throw new Error('글 클립이 아니에요');
    const content = toText(text).slice(0, LONGEST_TEXT);
    editor.timeline.updateElements({ updates: [{ ...ref, patch: { params: { content } } }] });
  },

  /** From 0 (silent) to 1 (as recorded). */
  set_volume: (editor, args) => {
    const level = toNumber(args.volume);
    if (!(level >= 0 && level <= 1)) throw new Error('볼륨은 0~1 사이');
    const elements = findSomeElements(editor, args, '클립 id 가 없어요');
    const patch = { params: { volume: Math.max(VOLUME_DB_MIN, 20 * Math.log10(level)) } };
    editor.timeline.updateElements({ updates: elements.map((ref) => ({ ...ref, patch })) });
  },
  mute_track: ({ timeline }, args) => {
    const trackId = toText(args.trackId);
    const track = timeline.getTrackById({ trackId });
    if (track && 'muted' in track) timeline.toggleTrackMute({ trackId });
  },

  action: (_editor, args) => {
    const name = toText(args.name);
    const action = HOST_ALLOWED_ACTIONS.find((id) => id === name);
    if (!action) throw new Error(`허용되지 않은 동작: ${name}`);
    invokeAction(action);
  },
};

function run(editor: Editor, name: string, args: unknown) {
  const verb = Object.hasOwn(VERBS, name) ? VERBS[name] : undefined;
  if (!verb) throw new Error(`모르는 명령: ${name}`);
  return verb(editor, typeof args === 'object' && args !== null ? (args as Args) : {}) ?? null;
}

export type HostAnswer = { readonly state: EditorStateSnapshot } & (
  | { readonly ok: true; readonly result: unknown }
  | { readonly ok: false; readonly error: string }
);

/** Carries out a command of the host window; the answer tells of a failure and shows the editor afterwards. */
export function answerHostCommand(input: { editor: Editor; name: string; args: unknown }): HostAnswer {
  const { editor, name, args } = input;
  try {
    const result = run(editor, name, args);
    return { ok: true, result, state: describeEditorState(editor) };
  } catch (error) {
    const message = error instanceof Error ? error.message : String(error);
    return { ok: false, error: message, state: describeEditorState(editor) };
  }
}
