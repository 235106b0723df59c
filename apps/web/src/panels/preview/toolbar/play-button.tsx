/*
 * Draws the button that starts and stops playback. It holds no state: the playing flag is read
 * from the editor, and a click only sends the 'toggle-play' action, the same one whose shortcut is
 * looked up for the tooltip.
 */
import { Pause, Play } from 'lucide-react';
import { invokeAction } from '../../../actions/bus.ts';
import { useKeyboardShortcutsHelp } from '../../../actions/shortcuts-help.ts';
import { useEditor } from '../../../editor/use-editor.ts';
import { Button } from '../../../ui/button.tsx';
import { Tooltip, TooltipContent, TooltipTrigger } from '../../../ui/tooltip.tsx';

export function PreviewPlayButton() {
  const isPlaying = useEditor(({ playback }) => playback.getIsPlaying());
  const { shortcuts } = useKeyboardShortcutsHelp();
  // Stays undefined when no shortcut is listed for the action, and the tooltip then shows
  // 'Play/Pause' without keys. Two keys, "K" and "Space", would read "Play/Pause (K or Space)".
  const keys = shortcuts.find(({ action }) => action === 'toggle-play')?.keys;
  // Names what a click will do, not the present state, so it is the pause label while playing.
  const name = isPlaying ? '일시정지' : '재생';
  return (
    <Tooltip delayDuration={200}>
      <TooltipTrigger asChild>
        <Button
          variant="ghost"
          size="icon"
          aria-label={name}
          title={`${name} (Space)`}
          onClick={() => invokeAction('toggle-play')}
        >
          {isPlaying ? <Pause className="fill-current" /> : <Play className="fill-current" />}
        </Button>
      </TooltipTrigger>
      <TooltipContent>{keys ? `Play/Pause (${keys.join(' or ')})` : 'Play/Pause'}</TooltipContent>
    </Tooltip>
  );
}
