/** One project with everything in it, in real storage and on the real canvas. */
import { ALL_FORMATS, BlobSource, CanvasSink, Input } from 'mediabunny';
import { expect, test } from 'vitest';
import { clip, randomNumbers, seconds } from '../../testing/editor.ts';
import { EVERYDAY_GRADE } from '../../testing/grades.ts';
import { INVERTING_CUBE } from '../../testing/luts.ts';
import { filmFile } from '../../testing/media.ts';
import { findFaults, makeUser } from '../../testing/random-user.ts';
import { ToggleReverseCommand } from '../editor/commands/clip-tools.ts';
import { SetClipTransitionCommand } from '../editor/commands/transitions.ts';
import { EditorCore } from '../editor/core.ts';
import { CanvasRenderer } from '../render/canvas-renderer.ts';
import { renderQueue } from '../render/render-queue.ts';
import { buildScene } from '../render/scene/build-scene.ts';
import { importLut } from '../storage/lut-library.ts';
import { insertCaptionChunksAsTextTrack } from '../transcription/insert-captions.ts';

const SIZE = { width: 320, height: 180 };
const FRAMES = [3, 15, 26, 30, 35, 50, 58, 65, 80];

/** No two frames alike, and none alike in a mirror. */
function drawMoving(context: OffscreenCanvasRenderingContext2D, frame: number): void {
  context.fillStyle = `hsl(${frame * 25} 60% 50%)`;
  context.fillRect(0, 0, SIZE.width, SIZE.height);
  context.fillStyle = 'white';
  context.fillRect(frame * 2, 20, 80, 90);
}

async function makeEverything() {
  const editor = new EditorCore();
  const { project, media, timeline, scenes, command } = editor;
  const id = await project.createNewProject({ name: '모두' });
  project.updateSettings({ settings: { canvasSize: SIZE } });
  const file = await filmFile({ frames: 120, ...SIZE, draw: drawMoving });
  const asset = {
    name: file.name,
    type: 'video',
    file,
    url: URL.createObjectURL(file),
    duration: 4,
    ...SIZE,
  } as const;
  const mediaId = (await media.addMediaAsset({ projectId: id, asset }))?.id ?? '';
  const table = await importLut({ name: 'negative.cube', text: INVERTING_CUBE });

  const fill = (...clips: [name: string, from: number, to: number, trimStart: number][]) => {
    const { tracks } = scenes.getActiveScene();
    const elements = clips.map(([name, from, to, start]) => {
      const trims = { trimStart: seconds(start), trimEnd: seconds(4 - start - (to - from)) };
      return clip(name, { from, to }, { mediaId, sourceDuration: seconds(4), ...trims });
    });
    timeline.updateTracks({ ...tracks, main: { ...tracks.main, elements } });
    return (elementId: string) => ({ trackId: tracks.main.id, elementId });
  };
  const first = scenes.getActiveScene().id;
  await scenes.switchToScene({ sceneId: await scenes.createScene({ name: '둘째' }) });
  timeline.addClipEffect({ ...fill(['other', 0, 3, 0])('other'), effectType: 'mosaic' });
  await scenes.switchToScene({ sceneId: first });

  const ref = fill(['graded', 0, 1, 0], ['backwards', 1, 2, 2], ['quick', 2, 4, 1]);
  const params = { ...EVERYDAY_GRADE, 'color.lookLut': table.ref };
  timeline.updateElements({ updates: [{ ...ref('graded'), patch: { params } }] });
  timeline.addClipEffect({ ...ref('graded'), effectType: 'mask:heart' });
  const transition = { type: 'dissolve', duration: seconds(0.5) };
  command.execute({ command: new SetClipTransitionCommand({ ...ref('graded'), transition }) });
  command.execute({ command: new ToggleReverseCommand(ref('backwards')) });
  timeline.addClipEffect({ ...ref('backwards'), effectType: 'tavo-mirror' });
  timeline.updateElementRetime({ ...ref('quick'), retime: { rate: 2, maintainPitch: true } });
  timeline.addClipEffect({ ...ref('quick'), effectType: 'blur' });
  timeline.upsertKeyframes({
    keyframes: [0, 1].map((at) => ({
      ...ref('quick'),
      propertyPath: 'transform.rotate',
      time: seconds(at),
      value: 40 * at,
    })),
  });
  insertCaptionChunksAsTextTrack({ editor, captions: [{ text: '안녕하세요', startTime: 0.4, duration: 2 }] });
  return { editor, id, mediaId };
}

/** Sums of 10 × 10 pixels: an encoder blurs edges, but moves nothing. */
function coarse(picture: CanvasImageSource): number[] {
  const context = new OffscreenCanvas(SIZE.width / 10, SIZE.height / 10).getContext('2d');
  if (!context) throw new Error('No 2D context');
  const { width, height } = context.canvas;
  context.imageSmoothingQuality = 'high';
  context.drawImage(picture, 0, 0, width, height);
  return [...context.getImageData(0, 0, width, height).data];
}

async function previewed({ scenes, media, project, timeline }: EditorCore): Promise<number[][]> {
  const { canvasSize, background, fps } = project.getActive().settings;
  const scene = {
    tracks: scenes.getActiveScene().tracks,
    mediaAssets: media.getAssets(),
    canvasSize,
    background,
  };
  const node = buildScene({ ...scene, duration: timeline.getTotalDuration(), isPreview: true });
  const renderer = new CanvasRenderer({ ...canvasSize, fps });
  const pictures: number[][] = [];
  for (const frame of FRAMES)
    await renderQueue.run('preview', async () => {
      await renderer.render({ node, time: (frame * seconds(1)) / 30 });
      expect(node.problems).toEqual([]);
      pictures.push(coarse(renderer.getOutputCanvas()));
    });
  return pictures;
}

async function exported({ renderer }: EditorCore): Promise<number[][]> {
  const result = await renderer.exportProject({ options: { format: 'mp4', quality: 'very_high' } });
  if (!result.success) throw new Error(JSON.stringify(result));
  const track = await new Input({
    source: new BlobSource(result.file),
    formats: ALL_FORMATS,
  }).getPrimaryVideoTrack();
  const pictures: number[][] = [];
  for await (const shown of track
    ? new CanvasSink(track).canvasesAtTimestamps(FRAMES.map((n) => (n + 0.5) / 30))
    : [])
    pictures.push(shown ? coarse(shown.canvas) : []);
  return pictures;
}

/** The frames in which the two differ. */
const differing = (ours: number[][], theirs: number[][]) =>
  FRAMES.filter((_, at) =>
    ours[at]?.some((value, place) => !(Math.abs(value - (theirs[at]?.[place] ?? Number.NaN)) < 16)),
  );

const contentOf = ({ scenes }: EditorCore) =>
  JSON.parse(
    JSON.stringify(scenes.getScenes().map(({ name, tracks, bookmarks }) => ({ name, tracks, bookmarks }))),
  );

/** Closes the project, and opens one as after a reload. */
async function reopen({ project }: EditorCore, id: string): Promise<EditorCore> {
  expect(await project.prepareExit()).toBe(true);
  project.closeProject();
  const editor = new EditorCore();
  await editor.project.loadProject({ id });
  return editor;
}

test('it survives a reload, a copy and any edits that are undone, and exports what it showed', async () => {
  const { editor: maker, id, mediaId } = await makeEverything();
  const content = contentOf(maker);
  const shown = await previewed(maker);
  expect(differing(shown, [...shown.slice(1), shown[0] ?? []])).toEqual(FRAMES);

  const reloaded = await reopen(maker, id);
  expect(contentOf(reloaded)).toEqual(content);
  expect(differing(shown, await exported(reloaded))).toEqual([]);

  const [copyId = ''] = await reloaded.project.duplicateProjects({ ids: [id] });
  const copy = await reopen(reloaded, copyId);
  await copy.project.deleteProjects({ ids: [id] });
  const { command, scenes } = copy;
  const sceneId = scenes.getActiveScene().id;
  const act = makeUser(copy, randomNumbers(7), mediaId);
  for (let round = 0; round < 400; round++) {
    act();
    expect(findFaults(scenes.getActiveScene().tracks)).toEqual([]);
  }
  const edited = contentOf(copy);
  const undoAll = () => {
    while (command.canUndo()) command.undo();
  };
  undoAll();
  while (command.canRedo()) command.redo();
  expect(contentOf(copy)).toEqual(edited);
  undoAll();
  await scenes.switchToScene({ sceneId });

  const last = await reopen(copy, copyId);
  expect(contentOf(last)).toEqual(content);
  expect(differing(shown, await exported(last))).toEqual([]);
  await last.project.deleteProjects({ ids: [copyId] });
});
