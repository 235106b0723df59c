/*
 * Drives the timeline manager through an editor from `editorWith`, with the given clips on the
 * main track, and reads the results back from the open scene. Undo serves to count the steps that
 * an edit left in the history. Comparisons with `toBe` check that unchanged tracks and clips are
 * still the same objects, not just equal ones. Times are in ticks, 120000 to the second, so four
 * seconds are 480000.
 */
import { describe, expect, it, onTestFinished, vi } from 'vitest';
import { asset, clip, editorWith, seconds, spansOf } from '../../../testing/editor.ts';
import { getElementKeyframes } from '../../model/animation/queries.ts';
import { buildElementFromMedia, buildTextElement } from '../../model/elements/builders.ts';
import type { ElementRef, TrackElement, VideoElement } from '../../model/elements/types.ts';
import { getSceneElements } from '../../model/project/scene-tracks.ts';
import type { SceneTracks } from '../../model/project/types.ts';
import type { EditorCore } from '../core.ts';

const auto = { mode: 'auto' } as const;
/**
 * The track's id is looked up with each call, as another open scene has another main track.
 */
const onMain = (editor: EditorCore, elementId: string) => ({
  trackId: editor.scenes.getActiveScene().tracks.main.id,
  elementId,
});
/**
 * Read anew each time, because an edit replaces the array and an earlier result would show the old
 * clips.
 */
const mainClips = (editor: EditorCore) =>
  editor.scenes.getActiveScene().tracks.main.elements as readonly VideoElement[];
const film = (startTime = 0) => {
  const element = buildElementFromMedia({
    mediaId: 'film',
    mediaType: 'video',
    name: 'film',
    duration: seconds(4),
    startTime,
  });
  // The builder may give nothing; throwing here narrows the type for the callers.
  if (!element) throw new Error();
  return element;
};

describe('splitting', () => {
  const keys = { id: '', tangentMode: 'flat', segmentToNext: 'linear' } as const;
  // At rate 2 the clip plays 20 s of source in 10 s, so a point on the timeline lies twice as far
  // into the source. Opacity rises evenly from 0 to 1, which is 0.1 a second.
  const original = clip(
    'a',
    { from: 0, to: 10 },
    {
      retime: { rate: 2, maintainPitch: false },
      sourceDuration: seconds(20),
      transitionOut: { type: 'dissolve', duration: seconds(1) },
      animations: {
        opacity: {
          keys: [
            { ...keys, id: '1', time: 0, value: 0 },
            { ...keys, id: '2', time: seconds(10), value: 1 },
          ],
        },
      },
    },
  );
  const keysOf = ({ animations }: TrackElement) =>
    getElementKeyframes({ animations }).map(({ time, value }) => [time, value]);

  it('cuts source, keyframes and transition where the picture is cut', async () => {
    const { editor } = await editorWith(original);
    const rightSide = editor.timeline.splitElements({
      elements: [onMain(editor, 'a')],
      splitTime: seconds(4),
    });
    const [left, right] = mainClips(editor);
    if (!left || !right) throw new Error();
    // The left piece keeps the id. Its 4 s use 8 s of the source, and the other 12 s, 1440000
    // ticks, become `trimEnd`.
    expect(left).toMatchObject({ id: 'a', name: 'a (left)', duration: 480000, trimEnd: 1440000 });
    // The transition sits at the end of the original, which is now the end of the right piece.
    expect(left.transitionOut).toBeUndefined();
    // The cut puts a key on the new edge with the value reached there: 4 s of 10 s give 0.4.
    expect(keysOf(left)).toEqual([
      [0, 0],
      [480000, 0.4],
    ]);
    // The right piece starts at the cut, lasts the remaining 6 s and skips the 8 s of source that
    // the left one has played: 960000 ticks.
    expect(right).toMatchObject({
      name: 'a (right)',
      startTime: 480000,
      duration: 720000,
      trimStart: 960000,
      transitionOut: original.transitionOut,
    });
    // Key times count from the start of their own clip, so the last key moves from 10 s to 6 s,
    // 720000 ticks.
    expect(keysOf(right)).toEqual([
      [0, 0.4],
      [720000, 1],
    ]);
    expect(rightSide).toEqual([onMain(editor, right.id)]);
    expect(editor.selection.getSelectedElements()).toEqual(rightSide);
  });

  it('keeps one side only, and leaves clips whole that the cut does not divide', async () => {
    const grouped = [
      clip('a', { from: 0, to: 4 }, { groupId: 'g' }),
      clip('b', { from: 4, to: 8 }, { groupId: 'g' }),
    ];
    const { editor } = await editorWith(...grouped);
    const elements = [onMain(editor, 'a'), onMain(editor, 'b')];
    // At 4 s one clip ends and the other begins. The cut runs through neither, so both come out
    // unchanged.
    editor.timeline.splitElements({ elements, splitTime: seconds(4) });
    expect(mainClips(editor)).toEqual(grouped);
    // Both clips are handed over each time, but 1 s lies only within the first and 6 s only within
    // the second.
    editor.timeline.splitElements({ elements, splitTime: seconds(1), retainSide: 'left' });
    editor.timeline.splitElements({ elements, splitTime: seconds(6), retainSide: 'right' });
    expect(spansOf(editor)).toEqual([
      [0, 1],
      [6, 8],
    ]);
    // The left piece keeps its group. The right piece that was kept has a new id and no group any
    // more.
    expect(mainClips(editor).map(({ id, groupId }) => [id === 'b', groupId === 'g'])).toEqual([
      [false, true],
      [false, false],
    ]);
  });
});

it('makes room for clips that are slowed down, as one step', async () => {
  const { editor } = await editorWith(
    clip('a', { from: 0, to: 2 }),
    clip('b', { from: 2, to: 4 }),
    clip('c', { from: 7, to: 8 }),
    clip('d', { from: 20, to: 21 }),
  );
  const { timeline, command } = editor;
  const retime = { rate: 0.5, maintainPitch: false };
  // All ids go into one `updateElements` call, which is what makes them one step.
  const slow = (...ids: string[]) =>
    timeline.updateElements({ updates: ids.map((id) => ({ ...onMain(editor, id), patch: { retime } })) });
  slow('a', 'b');
  // At rate 0.5 each of the two clips grows from 2 s to 4 s. The later clips begin 2 s later, the
  // time that `a` gains. `b` gains 2 s too and ends at 8, which fits before `c` at 9, so nothing
  // moves further.
  const slowed = [
    [0, 4],
    [4, 8],
    [9, 10],
    [22, 23],
  ];
  expect(spansOf(editor)).toEqual(slowed);
  // A single undo has to take back both clips and the ones that moved; the spans below show the
  // first three where they began.
  command.undo();
  // Nothing follows the last clip, so it just grows from 20–21 to 20–22.
  slow('d');
  expect(spansOf(editor)).toEqual([
    [0, 2],
    [2, 4],
    [7, 8],
    [20, 22],
  ]);
});

describe('inserting', () => {
  it('takes the format of the first film, and only of the first in the whole project', async () => {
    const { editor } = await editorWith();
    const { timeline, media, project, scenes, command } = editor;
    // The format comes from the asset, not from the clip, so the asset has to be there before the
    // insert.
    media.setAssets({ assets: [asset({ width: 1280, height: 720, fps: 25 })] });
    timeline.insertElement({ element: film(), placement: auto });
    const adopted = {
      canvasSize: { width: 1280, height: 720 },
      originalCanvasSize: { width: 1280, height: 720 },
      fps: { numerator: 25, denominator: 1 },
    };
    expect(project.getActive().settings).toMatchObject(adopted);
    media.setAssets({ assets: [asset({ width: 640, height: 480, fps: 24 })] });
    // The new scene has no film yet, but the project has one, so the second format must not be
    // adopted.
    await scenes.switchToScene({ sceneId: await scenes.createScene({ name: 'B' }) });
    timeline.insertElement({ element: film(), placement: auto });
    expect(project.getActive().settings).toMatchObject(adopted);
    // Even when every step is taken back, the adopted format stays: it is not part of what an undo
    // restores.
    while (command.canUndo()) command.undo();
    expect(project.getActive().settings).toMatchObject(adopted);
  });

  it('takes the size of each first film, however many were taken back before', async () => {
    const { editor } = await editorWith();
    // After the undo the project holds no film, so the next one counts as the first again. If it
    // did not, the width would stay at 1280 in the second round.
    for (const width of [1280, 640, 320]) {
      editor.media.setAssets({ assets: [asset({ width, height: 720 })] });
      editor.timeline.insertElement({ element: film(), placement: auto });
      expect(editor.project.getActive().settings.canvasSize.width).toBe(width);
      editor.command.undo();
    }
  });

  it('keeps a canvas size that was chosen before the first film', async () => {
    const { editor } = await editorWith();
    const { timeline, media, project } = editor;
    const vertical = { width: 1080, height: 1920 };
    project.updateSettings({ settings: { canvasSize: vertical } });
    media.setAssets({ assets: [asset({ width: 1280, height: 720 })] });
    timeline.insertElement({ element: film(), placement: auto });
    // The chosen canvas stays vertical, and the film's size is noted only as the original one.
    const originalCanvasSize = { width: 1280, height: 720 };
    expect(project.getActive().settings).toMatchObject({ canvasSize: vertical, originalCanvasSize });
  });

  it.each<[string, Parameters<EditorCore['timeline']['insertElement']>[0]]>([
    [
      'an empty text',
      { element: buildTextElement({ raw: { params: { content: '' } }, startTime: 0 }), placement: auto },
    ],
    ['a film on a sound track', { element: film(), placement: { mode: 'auto', trackType: 'audio' } }],
    ['a track that is not there', { element: film(), placement: { mode: 'explicit', trackId: 'none' } }],
  ])('changes nothing for %s', async (_name, input) => {
    const { editor } = await editorWith();
    const { tracks } = editor.scenes.getActiveScene();
    editor.timeline.insertElement(input);
    // Compared by identity: a refused insert must not even put an equal copy of the tracks in
    // place.
    expect(editor.scenes.getActiveScene().tracks).toBe(tracks);
  });

  it('removes a track that is left empty, together with the edit that emptied it', async () => {
    const { editor } = await editorWith();
    const { timeline, scenes, command, selection } = editor;
    timeline.insertElement({ element: buildTextElement({ raw: {}, startTime: 0 }), placement: auto });
    expect(scenes.getActiveScene().tracks.overlay).toHaveLength(1);
    // The insert selected the new clip, so the selection is what names it here.
    timeline.deleteElements({ elements: selection.getSelectedElements() });
    expect(scenes.getActiveScene().tracks.overlay).toEqual([]);
    // One undo brings back the track together with its clip, so the removal of the track was no
    // step of its own.
    command.undo();
    expect(scenes.getActiveScene().tracks.overlay[0]?.elements).toHaveLength(1);
  });
});

describe('the live preview', () => {
  it('shows a drag without touching the scene, and ends as one step', async () => {
    const { editor } = await editorWith(clip('a', { from: 0, to: 2 }), clip('b', { from: 2, to: 4 }));
    const { timeline, scenes, command } = editor;
    const { tracks } = scenes.getActiveScene();
    let told = 0;
    timeline.subscribe(() => told++);
    const drag = (startTime: number) =>
      timeline.previewElements({ updates: [{ elementId: 'b', updates: { startTime } }] });
    drag(seconds(5));
    drag(seconds(6));
    drag(seconds(6));
    // Three calls, two notifications: the third asks for the same start as the second and changes
    // nothing.
    expect(told).toBe(2);
    const shown = timeline.getPreviewTracks();
    // The clip that is not dragged stays the same object in the previewed tracks.
    expect(shown?.main.elements[0]).toBe(tracks.main.elements[0]);
    expect(scenes.getActiveScene().tracks).toBe(tracks);
    timeline.commitPreview();
    // The second call finds no preview and returns. The end of the test shows that it left no
    // step, as nothing remains to be undone after one undo.
    timeline.commitPreview();
    // The scene takes over the very object that was shown, not one worked out again.
    expect(scenes.getActiveScene().tracks).toBe(shown);
    command.undo();
    expect(scenes.getActiveScene().tracks).toBe(tracks);
    expect(command.canUndo()).toBe(false);
  });

  it.each<[string, (editor: EditorCore) => void]>([
    ['discardPreview', ({ timeline }) => timeline.discardPreview()],
    ['a command', ({ project }) => project.updateSettings({ settings: { canvasSizeMode: 'custom' } })],
    ['undo', ({ command }) => command.undo()],
  ])('is dropped by %s', async (_name, end) => {
    const { editor } = await editorWith(clip('a', { from: 0, to: 2 }));
    const { timeline, scenes } = editor;
    // Gives the history a step, without which the undo case would have nothing to take back.
    timeline.updateElements({ updates: [{ ...onMain(editor, 'a'), patch: { name: 'new' } }] });
    timeline.previewElements({ updates: [{ elementId: 'a', updates: { startTime: seconds(5) } }] });
    end(editor);
    expect(timeline.isPreviewActive()).toBe(false);
    // With no preview left, the tracks to be shown are the scene's own object.
    expect(timeline.getPreviewTracks()).toBe(scenes.getActiveScene().tracks);
  });
});

describe('what someone types', () => {
  // Puts the focus on an element of the given kind, by which the manager tells typing from a
  // gesture.
  const focus = (tagName: string) => vi.stubGlobal('document', { activeElement: { tagName } });
  const title = (startTime: number) => ({
    element: buildTextElement({ raw: { params: { content: 'old', color: '#ffffff' } }, startTime }),
    placement: auto,
  });

  async function typeTitle() {
    const { editor } = await editorWith(clip('a', { from: 0, to: 2 }));
    const { timeline, selection } = editor;
    timeline.insertElement(title(0));
    const [ref] = selection.getSelectedElements();
    if (!ref) throw new Error('The new clip is not selected');
    // The focus is set before the preview begins, since the edits that land later must find
    // someone typing.
    focus('TEXTAREA');
    // Takes the stub away even if the test fails; otherwise later tests would count as typing too.
    onTestFinished(() => void vi.unstubAllGlobals());
    // The preview carries all the params, though only the content is new. An edit that lands
    // meanwhile must therefore be told apart from what was typed.
    const params = { ...timeline.getElementByRef(ref)?.params, content: 'typed' };
    timeline.previewElements({ updates: [{ elementId: ref.elementId, updates: { params } }] });
    const shown = () =>
      getSceneElements({ tracks: timeline.getPreviewTracks() as SceneTracks }).find(
        ({ id }) => id === ref.elementId,
      )?.params;
    return { editor, ref, shown };
  }

  it.each<[string, (editor: EditorCore, ref: ElementRef) => void]>([
    ['a new clip', ({ timeline }) => timeline.insertElement(title(seconds(9)))],
    [
      'a setting',
      ({ project }) => void project.updateSettings({ settings: { canvasSize: { width: 9, height: 16 } } }),
    ],
    [
      'another value of the same title',
      ({ timeline }, ref) =>
        timeline.updateElements({ updates: [{ ...ref, patch: { params: { color: '#ff0000' } } }] }),
    ],
    [
      'an edit outside the history',
      ({ timeline }, ref) =>
        timeline.updateElements({ updates: [{ ...ref, patch: { name: 'new' } }], pushHistory: false }),
    ],
  ])('outlasts %s, and is one step of its own', async (_name, land) => {
    const { editor, ref, shown } = await typeTitle();
    const { timeline, command, selection } = editor;
    land(editor, ref);
    const landed = timeline.getElementByRef(ref);
    // While someone is typing, a new clip does not take the selection away from the title.
    expect(selection.getSelectedElements()).toEqual([ref]);
    expect(landed?.params.content).toBe('old');
    // What landed and what was typed both show: in the colour case the title is `#ff0000` and
    // reads 'typed'.
    expect(shown()).toEqual({ ...landed?.params, content: 'typed' });
    timeline.commitPreview();
    expect(timeline.getElementByRef(ref)?.params).toEqual({ ...landed?.params, content: 'typed' });
    // The undo takes back the typing alone and leaves the edit that landed before it.
    command.undo();
    expect(timeline.getElementByRef(ref)).toEqual(landed);
  });

  it('goes with its clip, and leaves no step behind', async () => {
    const { editor, ref } = await typeTitle();
    editor.timeline.deleteElements({ elements: [ref] });
    expect(editor.selection.getSelectedElements()).toEqual([]);
    editor.timeline.commitPreview();
    // This has to undo the deletion. Had the commit left a step, the undo would take back that one
    // and the clip would still be gone.
    editor.command.undo();
    expect(editor.timeline.getElementByRef(ref)?.params.content).toBe('old');
  });
});

describe('effects and keyframes', () => {
  it('replaces an effect of the same folder in one step', async () => {
    const { editor } = await editorWith(clip('a', { from: 0, to: 2 }));
    const { timeline, command } = editor;
    const ref = onMain(editor, 'a');
    const typesOf = () => mainClips(editor)[0]?.effects?.map(({ type }) => type);
    // The sepia effect shares its folder with the invert effect and replaces it. The second sepia
    // has the same type and is added beside the first, while the blur is not touched.
    for (const effectType of ['tavo-invert', 'blur', 'tavo-sepia', 'tavo-sepia']) {
      expect(timeline.addClipEffect({ ...ref, effectType })).not.toBe('');
    }
    expect(typesOf()).toEqual(['blur', 'tavo-sepia', 'tavo-sepia']);
    command.undo();
    // The second undo takes back the first sepia and the removal of the invert effect together,
    // which returns to its old place.
    command.undo();
    expect(typesOf()).toEqual(['tavo-invert', 'blur']);
    expect(() => timeline.addClipEffect({ ...ref, effectType: 'nope' })).toThrow('Unknown effect: nope');
    // A clip that does not exist gives no error, just an empty id.
    expect(timeline.addClipEffect({ trackId: 'x', elementId: 'y', effectType: 'blur' })).toBe('');
  });

  it('keeps what the playhead shows when the last keyframe goes', async () => {
    const { editor } = await editorWith(clip('a', { from: 0, to: 4 }));
    const { timeline, playback } = editor;
    const path = { ...onMain(editor, 'a'), propertyPath: 'opacity' };
    // The second key is asked for at 9 s, but the clip lasts 4 s. The value of 0.25 expected below
    // at 1 s fits a rise that ends at 4 s; one that ended at 9 s would give about 0.11.
    timeline.upsertKeyframes({
      keyframes: [
        { ...path, time: 0, value: 0, keyframeId: 'first' },
        { ...path, time: seconds(9), value: 1, keyframeId: 'last' },
      ],
    });
    playback.seek({ time: seconds(1) });
    // Both keys go in one call. Each removal has to know the value from before the first of them.
    timeline.removeKeyframes({ keyframes: ['first', 'last'].map((keyframeId) => ({ ...path, keyframeId })) });
    const [element] = mainClips(editor);
    expect(element?.animations).toBeUndefined();
    expect(element?.params.opacity).toBe(0.25);
  });
});

it('hides or mutes all clips as long as one of them shows or sounds', async () => {
  const { editor } = await editorWith(
    clip('a', { from: 0, to: 2 }),
    clip('b', { from: 2, to: 4 }, { hidden: true, params: { muted: true } }),
  );
  const elements = [onMain(editor, 'a'), onMain(editor, 'b')];
  const flags = () => mainClips(editor).map(({ hidden, params }) => [hidden, params.muted]);
  // In the first round one clip still shows and sounds, so both are hidden and muted. In the
  // second none does, so both come back.
  for (const state of [true, false]) {
    editor.timeline.toggleElementsVisibility({ elements });
    editor.timeline.toggleElementsMuted({ elements });
    expect(flags()).toEqual([
      [state, state],
      [state, state],
    ]);
  }
});

it('separates the sound of a film, gives it back, and ends a link', async () => {
  const { editor } = await editorWith(
    clip('a', { from: 1, to: 3 }, { params: { volume: -6 }, trimStart: seconds(1) }),
  );
  const { timeline, scenes, media } = editor;
  const ref = onMain(editor, 'a');
  // Without the asset there is no sound to take out, and the call leaves the audio tracks empty.
  timeline.toggleSourceAudioSeparation(ref);
  expect(scenes.getActiveScene().tracks.audio).toEqual([]);
  media.setAssets({ assets: [asset()] });
  timeline.toggleSourceAudioSeparation(ref);
  const [track] = scenes.getActiveScene().tracks.audio;
  // The sound clip takes over place, trim and volume, so it plays what the film played.
  expect(track?.elements).toMatchObject([
    { type: 'audio', mediaId: 'film', startTime: seconds(1), trimStart: seconds(1), params: { volume: -6 } },
  ]);
  expect(mainClips(editor)[0]?.isSourceAudioEnabled).toBe(false);
  const elements = [ref, { trackId: track?.id ?? '', elementId: track?.elements[0]?.id ?? '' }];
  timeline.updateElements({ updates: elements.map((one) => ({ ...one, patch: { groupId: 'g' } })) });
  // For linked clips the call only ends the link. The sound returns to the film with the call
  // after it.
  timeline.toggleSourceAudioSeparation(ref);
  expect(mainClips(editor)[0]).not.toHaveProperty('groupId');
  timeline.toggleSourceAudioSeparation(ref);
  expect(mainClips(editor)[0]?.isSourceAudioEnabled).toBe(true);
});
