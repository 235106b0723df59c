/*
 * Fills a project with generated media and shows the preview panel alone on it. The top-level
 * steps run strictly in order: media, GPU renderer, project, assets, tracks, keys, and only then
 * React, so the panel's first render finds a filled editor. Clips name their assets by 'film' and
 * 'photo', and these ids must match those given to `setAssets`.
 */
import { useState } from 'react';
import { createRoot } from 'react-dom/client';
import { EditorCore } from '../src/editor/core.ts';
import { bookmarkNotesPreviewOverlay } from '../src/panels/preview/bookmark-notes.tsx';
import { PreviewPanel } from '../src/panels/preview/preview-panel.tsx';
import { gpuRenderer } from '../src/render/gpu-renderer.ts';
import { ThemeToggle } from '../src/ui/theme.tsx';
import { Toaster } from '../src/ui/toaster.tsx';
import { TooltipProvider } from '../src/ui/tooltip.tsx';
import { filmFile } from '../testing/media.ts';
import { clip, imageFile, mediaAsset, sceneTracks } from '../testing/scenes.ts';
import { bindKeys } from './keys.ts';
import '../src/ui/styles.css';

const film = await filmFile({
  frames: 300,
  width: 1920,
  height: 1080,
  draw: (context, frame) => {
    const { width, height } = context.canvas;
    // The hue moves from 200 at frame 0 to almost 300 at frame 299, so a picture's colour tells
    // roughly which frame is shown.
    context.fillStyle = `hsl(${200 + frame / 3} 45% 40%)`;
    context.fillRect(0, 0, width, height);
    context.fillStyle = 'white';
    // The square advances 12 pixels a frame and starts again at the left edge: at frame 160 it
    // would stand at 1920, and the remainder makes that 0.
    context.fillRect((frame * 12) % width, 700, 160, 160);
  },
});
const photo = await imageFile(400, 200, (context) => {
  context.fillStyle = '#f0c040';
  context.fillRect(0, 0, 400, 200);
  context.fillStyle = '#204080';
  context.arc(120, 100, 70, 0, 2 * Math.PI);
  context.fill();
});

const editor = EditorCore.getInstance();
await gpuRenderer.initializeGpuRenderer();
await editor.project.createNewProject({ name: 'Preview' });
editor.media.setAssets({
  assets: [
    mediaAsset('film', film, { width: 1920, height: 1080, duration: 10 }),
    mediaAsset('photo', photo, { width: 400, height: 200 }),
  ],
});

const title = {
  content: '안녕하세요, 여러분!\n오늘의 영상',
  fontFamily: 'Pretendard',
  fontWeight: 'bold',
  fontSize: 9,
  color: '#ffffff',
  'shadow.enabled': true,
  'transform.positionY': -280,
};
const tilted = {
  'transform.scaleX': 0.3,
  'transform.scaleY': 0.3,
  'transform.positionX': 500,
  'transform.positionY': 200,
  'transform.rotate': 30,
};
editor.timeline.updateTracks(
  sceneTracks(
    [clip('video', [0, 10], {}, { mediaId: 'film' })],
    [clip('image', [0, 8], tilted, { mediaId: 'photo' })],
    [clip('text', [0, 10], title)],
  ),
);

bindKeys(editor);

function Demo() {
  // One flag is enough because a single overlay is passed in; the change handler does not look at
  // which overlay it is about.
  const [isVisible, setIsVisible] = useState(true);
  return (
    <TooltipProvider>
      <div className="tavo-editor flex h-dvh flex-col gap-2 p-2">
        <ThemeToggle />
        <div className="min-h-0 grow">
          <PreviewPanel
            overlayControls={[{ ...bookmarkNotesPreviewOverlay, isVisible }]}
            overlayInstances={[]}
            onOverlayVisibilityChange={(change) => setIsVisible(change.isVisible)}
          />
        </div>
      </div>
      <Toaster />
    </TooltipProvider>
  );
}

const root = document.getElementById('root');
if (root) createRoot(root).render(<Demo />);
