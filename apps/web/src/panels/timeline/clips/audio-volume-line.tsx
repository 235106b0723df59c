import { useRef } from 'react';
import { createPortal } from 'react-dom';
import { getElementVolume } from '../../../audio/gain.ts';
import { useEditor } from '../../../editor/use-editor.ts';
import { cn } from '../../../lib/cn.ts';
import { useGestureController, useGestureView } from '../../../lib/gesture-controller.ts';
import { formatNumberForDisplay } from '../../../lib/numbers.ts';
import { getGoverningKeys } from '../../../model/animation/own-values.ts';
import type { AudioElement } from '../../../model/elements/types.ts';
import { VolumeController } from './volume-controller.ts';
import { getLinePosFromDb, SOUND_PLACE } from './volume-scale.ts';

interface AudioVolumeLineProps {
  element: AudioElement;
  trackId: string;
}

/** A line over the waveform that is dragged to set the clip's volume; keyframes other than a fade's take its place. */
export const AudioVolumeLine = (props: AudioVolumeLineProps) =>
  getGoverningKeys(props.element)?.volume ? null : <VolumeLine {...props} />;

function VolumeLine({ element, trackId }: AudioVolumeLineProps) {
  const area = useRef<HTMLDivElement>(null);
  const drag = useGestureController(VolumeController, { editor: useEditor(), element, trackId });
  const pointer = useGestureView(drag, () => drag.pointer);
  const volume = getElementVolume({ element });
  return (
    <div ref={area} className="pointer-events-none absolute inset-x-0" style={SOUND_PLACE}>
      <button
        type="button"
        tabIndex={-1}
        title="끌어서 클립 볼륨 조절"
        className="-translate-y-1/2 pointer-events-auto absolute inset-x-0 flex h-3.5 cursor-row-resize items-center"
        style={{ top: `${getLinePosFromDb({ db: volume })}%` }}
        onPointerDown={(event) => area.current && drag.press(event, event.currentTarget, area.current)}
        onClick={(event) => event.stopPropagation()}
      >
        <span
          className={cn('h-px w-full bg-white/50 group-hover/clip:bg-white/80', pointer && 'bg-white!')}
        />
      </button>
      {pointer &&
        createPortal(
          <div
            className="-translate-y-full pointer-events-none fixed z-300 rounded-sm bg-popover px-2 py-1 text-popover-foreground text-xs tabular-nums shadow-md"
            style={{ left: pointer.clientX + 10, top: pointer.clientY - 10 }}
          >
            {formatNumberForDisplay({ value: volume, fractionDigits: 1 })} dB
          </div>,
          document.body,
        )}
    </div>
  );
}
