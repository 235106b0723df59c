/** The timeline panel on a page of its own, for tests with a real mouse. One second is 50 pixels wide. */

import { page } from 'vitest/browser';
import { waitFor } from '../../../tests/patience.ts';
import { EditorCore } from '../src/editor/core.ts';
import type { MediaAsset, SceneTracks } from '../src/model/project/types.ts';
import { Timeline } from '../src/panels/timeline/timeline-panel.tsx';
import { useTimelineStore } from '../src/panels/timeline/timeline-store.ts';
import { nextFrame } from './mouse.ts';
import { read } from './timeline.ts';
import { show } from './view.tsx';

export async function openTimeline(tracks: SceneTracks, assets: readonly MediaAsset[] = []) {
  await page.viewport(1280, 600);
  useTimelineStore.setState({ snappingEnabled: false, rippleEditingEnabled: false });
  EditorCore.reset();
  const editor = EditorCore.getInstance();
  await editor.project.createNewProject({ name: 'Test' });
  editor.media.setAssets({ assets });
  editor.timeline.updateTracks(tracks);
  show(
    <div className="h-120">
      <Timeline />
    </div>,
  );
  const button = (name: string) => page.getByRole('button', { name, exact: true });
  const boxOf = (name: string) => button(name).element().getBoundingClientRect();
  const row = await waitFor(() => {
    const element = document.querySelector(`[data-track-id="${tracks.main.id}"]`);
    if (!element) throw new Error('The rows are not there yet');
    return element.getBoundingClientRect();
  });

  await nextFrame(); // measured, and scrolled to where the project was left
  return {
    editor,
    button,
    clips: () => read(editor.scenes.getActiveScene().tracks).map((line) => line.replace('main:', '')),
    selected: () => editor.selection.getSelectedElements().map(({ elementId }) => elementId),
    /** In the middle of the main track, unless moved up or down. */
    at: (seconds: number, { below = 0 } = {}) => ({
      x: row.left + 50 * seconds,
      y: row.top + row.height / 2 + below,
    }),
    middleOf: (name: string) => {
      const { left, top, width, height } = boxOf(name);
      return { x: left + width / 2, y: top + height / 2 };
    },
    /** Just inside: at the edge itself the next clip's handle begins. */
    rightEdgeOf: (name: string) => {
      const { right, top, height } = boxOf(name);
      return { x: right - 3, y: top + height / 2 };
    },
  };
}
