import { it } from 'vitest';
import { median, printFigure } from '../../testing/bench.ts';
import { asset, clip, editorWith, seconds } from '../../testing/editor.ts';

const TRACKS = 20;
const CLIPS_PER_TRACK = 250;
const LIMIT_MS = 4;

it('an edit on a full timeline, with all listeners', async () => {
  const { editor } = await editorWith();
  const { timeline, scenes, command, media } = editor;
  media.setAssets({ assets: [asset()] });
  const { main } = scenes.getActiveScene().tracks;
  const [first, ...overlay] = Array.from({ length: TRACKS }, (_, row) => ({
    ...main,
    id: row === 0 ? main.id : `${row}`,
    elements: Array.from({ length: CLIPS_PER_TRACK }, (_, index) =>
      clip(`${row}-${index}`, { from: index * 2, to: index * 2 + 2 }),
    ),
  }));
  if (first) timeline.updateTracks({ main: first, overlay, audio: [] });
  // What the panels add: each change makes every mounted component read its value anew.
  for (let component = 0; component < 200; component++) {
    const ref = { trackId: '10', elementId: `10-${component}` };
    editor.changes.subscribe(() => timeline.getElementByRef(ref));
  }
  const update = () => {
    const patch = { startTime: seconds(Math.floor(Math.random() * 100)) };
    timeline.updateElements({ updates: [{ trackId: '10', elementId: '10-100', patch }] });
  };
  const undo = () => command.undo();
  for (const isRippleEnabled of [false, true]) {
    command.isRippleEnabled = isRippleEnabled;
    for (const [name, act] of Object.entries({ 'Changing one clip': update, 'Taking it back': undo })) {
      const times = Array.from({ length: 300 }, () => {
        const start = performance.now();
        act();
        return performance.now() - start;
      });
      const ripple = isRippleEnabled ? ', ripple editing on' : '';
      printFigure(`${name} of ${TRACKS * CLIPS_PER_TRACK}${ripple}`, median(times), LIMIT_MS);
    }
  }
});
