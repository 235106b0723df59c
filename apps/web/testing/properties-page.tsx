/** The properties panel on a page of its own. */
import { page } from 'vitest/browser';
import { EditorCore } from '../src/editor/core.ts';
import type { TrackElement } from '../src/model/elements/types.ts';
import { TICKS_PER_SECOND } from '../src/model/time/media-time.ts';
import { PropertiesPanel } from '../src/panels/properties/properties-panel.tsx';
import { Toaster } from '../src/ui/toaster.tsx';
import { TooltipProvider } from '../src/ui/tooltip.tsx';
import { sceneTracks } from './scenes.ts';
import { show } from './view.tsx';

/** One selected clip of five seconds, with the playhead at its start. */
export async function openPanel(element: TrackElement) {
  await page.viewport(1280, 900);
  EditorCore.reset();
  const editor = EditorCore.getInstance();
  await editor.project.createNewProject({ name: 'Test' });
  editor.timeline.updateTracks(sceneTracks([element]));
  editor.selection.setSelectedElements({ elements: [{ trackId: 'main', elementId: element.id }] });
  show(
    <TooltipProvider>
      <div className="h-200 w-90">
        <PropertiesPanel />
      </div>
      <Toaster />
    </TooltipProvider>,
  );
  const getElement = () => editor.scenes.getActiveScene().tracks.main.elements[0] as TrackElement;
  const numberOf = (name: string) => page.getByTitle(`${name} — `);
  return {
    editor,
    numberOf,
    openTab: (name: string) =>
      page.getByRole('navigation').getByRole('button', { name, exact: true }).click(),
    /** Takes all steps of the history back, and tells how many there were. */
    undoAll: () => {
      let steps = 0;
      for (; editor.command.canUndo(); steps++) editor.command.undo();
      return steps;
    },
    getElement,
    params: (...keys: string[]) => keys.map((key) => getElement().params[key]),
    seek: (seconds: number) => editor.playback.seek({ time: seconds * TICKS_PER_SECOND }),
    /** The first movement is the jump into the pointer lock. */
    drag: (name: string, ...movements: number[]) => {
      const press = new PointerEvent('pointerdown', { bubbles: true, button: 0, buttons: 1 });
      numberOf(name).element().dispatchEvent(press);
      for (const movementX of [500, ...movements]) {
        document.dispatchEvent(new PointerEvent('pointermove', { movementX, buttons: 1 }));
      }
    },
    release: () => document.dispatchEvent(new PointerEvent('pointerup')),
  };
}
