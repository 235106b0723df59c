/*
 * Draws one scene of eight seconds straight through the canvas renderer, with neither an editor
 * nor React. The effects are registered and the GPU is set up before the renderer is made and the
 * first picture drawn. After that the time input redraws the current `node`, while the transition
 * list first builds a new one, because the transition type is an input of the scene.
 */
import { initializeGpu } from '../src/core/index.ts';
import { registerDefaultEffects } from '../src/model/effects/registry.ts';
import { TICKS_PER_SECOND } from '../src/model/time/media-time.ts';
import { listTransitionDefinitions } from '../src/model/transitions/definitions.ts';
import { CanvasRenderer } from '../src/render/canvas-renderer.ts';
import { renderQueue } from '../src/render/render-queue.ts';
import { buildScene } from '../src/render/scene/build-scene.ts';
import { filmFile } from '../testing/media.ts';
import { clip, imageFile, mediaAsset, sceneTracks } from '../testing/scenes.ts';

const canvasSize = { width: 1920, height: 1080 };

/**
 * 125 frames at 25 a second last five seconds, one more than the clip shows, so there is still
 * film after the cut at four seconds.
 */
const film = await filmFile({
  frames: 125,
  fps: 25,
  width: 1920,
  height: 1080,
  draw: (context, frame) => {
    const { width, height } = context.canvas;
    context.fillStyle = `hsl(${frame * 2} 60% 45%)`;
    context.fillRect(0, 0, width, height);
    context.fillStyle = 'white';
    // No wrapping is needed: at the last frame, 124, the square reaches from 1488 to 1688, still
    // inside 1920.
    context.fillRect(frame * 12, 700, 200, 200);
  },
});
const photo = await imageFile(1200, 1200, (context) => {
  context.fillStyle = '#f0c040';
  context.fillRect(0, 0, 1200, 1200);
  context.fillStyle = '#204080';
  context.arc(600, 600, 400, 0, 2 * Math.PI);
  context.fill();
});
const mediaAssets = [
  mediaAsset('film', film, { width: 1920, height: 1080 }),
  mediaAsset('photo', photo, { width: 1200, height: 1200 }),
];

const title = {
  content: '안녕하세요, 여러분!\n오늘의 영상',
  fontFamily: 'Pretendard',
  fontWeight: 'bold',
  fontSize: 9,
  color: '#ffffff',
  'shadow.enabled': true,
  'stroke.enabled': true,
  'transform.positionY': -250,
};

/**
 * Clip ranges are given in seconds, but durations in ticks. Film and photo meet exactly at 4,
 * where the transition joins them.
 */
const sceneWith = (type: string) =>
  buildScene({
    canvasSize,
    mediaAssets,
    duration: 8 * TICKS_PER_SECOND,
    background: { type: 'blur', blurIntensity: 200 },
    isPreview: true,
    tracks: sceneTracks(
      [
        clip(
          'video',
          [0, 4],
          {},
          { mediaId: 'film', transitionOut: { type, duration: 2 * TICKS_PER_SECOND } },
        ),
        clip('image', [4, 8], {}, { mediaId: 'photo' }),
      ],
      [
        clip(
          'graphic',
          [0, 8],
          {
            fill: '#ff4060',
            points: 6,
            'transform.scaleX': 0.3,
            'transform.scaleY': 0.3,
            'transform.positionX': 600,
            'transform.positionY': 300,
            'transform.rotate': 20,
            blendMode: 'screen',
          },
          { definitionId: 'star' },
        ),
      ],
      [clip('text', [0, 8], title)],
    ),
  });

/**
 * The caller vouches for both the id and the element type; neither is tested.
 */
function element<Type extends HTMLElement>(id: string): Type {
  return document.getElementById(id) as Type;
}
const time = element<HTMLInputElement>('time');
const transition = element<HTMLSelectElement>('transition');
for (const { type, name } of listTransitionDefinitions()) transition.add(new Option(name, type));

registerDefaultEffects();
// A failed GPU start is only logged, and the page goes on to draw.
await initializeGpu().catch((error) => console.warn(error));
const renderer = new CanvasRenderer({ ...canvasSize, fps: { numerator: 25, denominator: 1 } });
document.body.append(renderer.getOutputCanvas());
let node = sceneWith('dissolve');

async function draw(): Promise<void> {
  const started = performance.now();
  // The input holds seconds as text; rounding gives the renderer whole ticks.
  const ticks = Math.round(Number(time.value) * TICKS_PER_SECOND);
  // The shown milliseconds include any wait in the queue. `node` is read when the job runs,
  // `ticks` when it was asked for.
  await renderQueue.run('preview', () => renderer.render({ node, time: ticks }));
  element('message').textContent = `${time.value} s, ${(performance.now() - started).toFixed()} ms`;
}
time.oninput = () => void draw();
transition.onchange = () => {
  node = sceneWith(transition.value);
  void draw();
};
await draw();
