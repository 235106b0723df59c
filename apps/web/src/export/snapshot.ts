import type { Project } from '../model/project/types.ts';
import { formatTimecode } from '../model/time/media-time.ts';
import type { FrameRate, MediaTime } from '../model/time/types.ts';
import { CanvasRenderer } from '../render/canvas-renderer.ts';
import { renderQueue } from '../render/render-queue.ts';
import type { RootNode } from '../render/scene/nodes.ts';

/** One frame of a scene on a canvas of its own. */
export async function drawFrame(input: {
  node: RootNode;
  time: MediaTime;
  width: number;
  height: number;
  fps: FrameRate;
}): Promise<HTMLCanvasElement> {
  const { node, time, ...size } = input;
  const targetCanvas = document.createElement('canvas');
  targetCanvas.width = size.width;
  targetCanvas.height = size.height;
  const renderer = new CanvasRenderer(size);
  await renderQueue.run('snapshot', () => renderer.renderToCanvas({ node, time, targetCanvas }));
  return targetCanvas;
}

export const canvasToPng = (canvas: HTMLCanvasElement): Promise<Blob> =>
  new Promise((resolve, reject) => {
    canvas.toBlob(
      (blob) => (blob ? resolve(blob) : reject(new Error('Failed to create image'))),
      'image/png',
    );
  });

/** The project's name and the moment, in characters that every file system takes. */
export function snapshotName({ project, time }: { project: Project; time: MediaTime }): string {
  const name = project.metadata.name.replace(/[<>:"/\\|?*]/g, '-').trim() || 'snapshot';
  const timecode = formatTimecode({ time, rate: project.settings.fps }) ?? '';
  return `${name}-${timecode.replaceAll(':', '-')}.png`;
}
