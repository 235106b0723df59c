/*
 * Draws the keyframe buttons of one property: a diamond that switches a key, and two arrows that
 * move the playhead. The diamond keeps no state and shows what its caller passes in a
 * `KeyframeControl`. The arrows find the neighbouring keys from the element's animations and the
 * playhead's local time, then seek through the editor's playback.
 */
import { ChevronLeft, ChevronRight, Diamond } from 'lucide-react';
import type { ReactNode } from 'react';
import { useEditor } from '../../../editor/use-editor.ts';
import { cn } from '../../../lib/cn.ts';
import {
  listKeyframeTimes,
  nextKeyframeTime,
  previousKeyframeTime,
} from '../../../model/animation/queries.ts';
import type { PropertyPath } from '../../../model/animation/types.ts';
import type { TrackElement } from '../../../model/elements/types.ts';
import { addMediaTime } from '../../../model/time/media-time.ts';
import type { MediaTime } from '../../../model/time/types.ts';
import { Button } from '../../../ui/button.tsx';
import { useElementPlayhead } from '../use-element-playhead.ts';

export interface KeyframeControl {
  /**
   * Placed before the diamond, so arrows can stand to its left.
   */
  nav?: ReactNode;
  isActive: boolean;
  isDisabled: boolean;
  onToggle: () => void;
}

const SMALL = 'size-5 text-muted-foreground [&_svg]:size-3.5';

/** The switch of the key at the playhead. */
export function KeyframeControls({ label, keyframe }: { label: string; keyframe: KeyframeControl }) {
  const { nav, isActive, isDisabled, onToggle } = keyframe;
  const name = `${label} 키프레임 켜기/끄기`;
  return (
    <span className="flex items-center">
      {nav}
      <Button
        variant="ghost"
        size="icon"
        className={cn(SMALL, isActive && 'text-primary')}
        title={name}
        aria-label={name}
        aria-pressed={isActive}
        disabled={isDisabled}
        onClick={onToggle}
      >
        <Diamond fill={isActive ? 'currentColor' : 'none'} />
      </Button>
    </span>
  );
}

interface KeyframeNavProps {
  element: TrackElement;
  propertyPath: PropertyPath;
}

/** Takes the playhead from key to key. */
export function KeyframeNav({ element, propertyPath }: KeyframeNavProps) {
  const { playback } = useEditor();
  const times = listKeyframeTimes({ animations: element.animations, propertyPath });
  // A side without a key gives no time, and its arrow is then disabled.
  const [previous, next] = useElementPlayhead(element, ({ localTime }) => [
    previousKeyframeTime({ times, localTime }),
    nextKeyframeTime({ times, localTime }),
  ]);
  // This return has to stay below the hooks, which must run in the same order on every render,
  // also when the property has no keys.
  if (times.length === 0) return null;

  // The loose comparison with null below also covers undefined, so a time of 0 still counts as a
  // key that can be reached.
  const step = (name: string, time: MediaTime | null | undefined, icon: ReactNode) => (
    <Button
      variant="ghost"
      size="icon"
      className={cn(SMALL, 'w-3.5')}
      title={name}
      aria-label={name}
      disabled={time == null}
      onClick={() => {
        // Key times count from the start of the element, while seeking needs a time on the
        // timeline. A key at 2 s in an element that starts at 5 s takes the playhead to 7 s.
        if (time != null) playback.seek({ time: addMediaTime({ a: element.startTime, b: time }) });
      }}
    >
      {icon}
    </Button>
  );
  return (
    <>
      {step('이전 키프레임으로', previous, <ChevronLeft />)}
      {step('다음 키프레임으로', next, <ChevronRight />)}
    </>
  );
}
