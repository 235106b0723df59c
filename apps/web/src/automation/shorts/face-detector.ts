import type { FaceDetector } from '@mediapipe/tasks-vision';
import { withBasePath } from '../../lib/base-path.ts';
import { createCanvasSurface } from '../../lib/canvas-surface.ts';
import type { ClipFrame } from '../clip-frames.ts';
import { createShrinker } from '../shrinker.ts';

/** The side of the model's square input. */
const SIDE = 192;
/** Squares overlap by at least this, so that no face is cut in two in both. */
const OVERLAP = 1.1;

export interface Face {
  /** Its middle and its width, as shares of the picture. */
  readonly x: number;
  readonly y: number;
  readonly size: number;
}

let loading: Promise<FaceDetector | null> | undefined;

/** Null when the detector can't be had; the next call tries again. */
function loadFaceDetector(): Promise<FaceDetector | null> {
  loading ??= createDetector().catch((error) => {
    console.warn('No face detection:', error);
    loading = undefined;
    return null;
  });
  return loading;
}

export const warmUpFaceDetector = (): void => void loadFaceDetector();

async function createDetector(): Promise<FaceDetector> {
  const { FaceDetector } = await import('@mediapipe/tasks-vision');
  const runtime = withBasePath('/mediapipe/tasks-vision/wasm/vision_wasm_internal');
  return FaceDetector.createFromOptions(
    { wasmLoaderPath: `${runtime}.js`, wasmBinaryPath: `${runtime}.wasm` },
    {
      baseOptions: { modelAssetPath: withBasePath('/models/face.tflite'), delegate: 'CPU' },
      runningMode: 'IMAGE',
    },
  );
}

/** For the frames of one film. It looks square by square: squeezed into one, a wide picture loses its small faces. */
export async function createFaceFinder(): Promise<((frame: ClipFrame) => Promise<Face[]>) | null> {
  const detector = await loadFaceDetector();
  if (!detector) return null;
  const { context: square } = createCanvasSurface({ width: SIDE, height: SIDE, willReadFrequently: true });
  let shrink: ReturnType<typeof createShrinker> | undefined;
  return async (frame) => {
    const scale = SIDE / Math.min(frame.width, frame.height);
    shrink ??= createShrinker(
      { width: Math.round(frame.width * scale), height: Math.round(frame.height * scale) },
      2,
    );
    const picture = await shrink(frame.picture);
    const { width, height } = picture;
    const count = width === height ? 1 : Math.ceil((OVERLAP * Math.max(width, height)) / SIDE);
    return Array.from({ length: count }, (_, index) => index / Math.max(1, count - 1)).flatMap((along) => {
      const [left, top] = [Math.round(along * (width - SIDE)), Math.round(along * (height - SIDE))];
      square.putImageData(picture, -left, -top);
      const { detections } = detector.detect(square.getImageData(0, 0, SIDE, SIDE));
      return detections
        .flatMap(({ boundingBox }) => boundingBox ?? [])
        .map((box) => ({
          x: (left + box.originX + box.width / 2) / width,
          y: (top + box.originY + box.height / 2) / height,
          size: box.width / width,
        }));
    });
  };
}
