import type { FaceDetector } from '@mediapipe/tasks-vision';
import { withBasePath } from '../../lib/base-path.ts';
import { createCanvasSurface } from '../../lib/canvas-surface.ts';
import type { ClipFrame } from '../clip-frames.ts';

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

export type FindFaces = (frame: ClipFrame) => Face[];

let loading: Promise<FindFaces | null> | undefined;

/** Null when the detector can't be had; the next call tries again. */
export function loadFaceDetector(): Promise<FindFaces | null> {
  loading ??= createDetector().then(searchInSquares, (error) => {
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

/** Squeezed into one square, a wide picture loses its small faces. */
function searchInSquares(detector: FaceDetector): FindFaces {
  const { context } = createCanvasSurface({ width: SIDE, height: SIDE, willReadFrequently: true });
  context.imageSmoothingQuality = 'high';
  context.globalCompositeOperation = 'copy';
  return ({ picture, width, height }) => {
    const side = Math.min(width, height);
    const count = width === height ? 1 : Math.ceil((OVERLAP * Math.max(width, height)) / side);
    return Array.from({ length: count }, (_, index) => index / Math.max(1, count - 1)).flatMap((along) => {
      const [left, top] = [along * (width - side), along * (height - side)];
      context.drawImage(picture, left, top, side, side, 0, 0, SIDE, SIDE);
      const { detections } = detector.detect(context.getImageData(0, 0, SIDE, SIDE));
      return detections
        .flatMap(({ boundingBox }) => boundingBox ?? [])
        .map((box) => ({
          x: (left + ((box.originX + box.width / 2) * side) / SIDE) / width,
          y: (top + ((box.originY + box.height / 2) * side) / SIDE) / height,
          size: (box.width * side) / SIDE / width,
        }));
    });
  };
}
