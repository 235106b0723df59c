import { useEffect, useEffectEvent, useRef } from 'react';
import { ORIENTATIONS, orientationOf, ratioTrack, typicalRatio } from '../../rules/ratios.ts';
import type { FieldProps } from './field.ts';

export function RatioTrack({ control, value, set }: FieldProps) {
  const { sorted, current, position, ticks, preview } = ratioTrack(
    control.options ?? [],
    value,
    control.default,
  );
  const track = useRef<HTMLDivElement>(null);
  const onWheel = useEffectEvent((event: WheelEvent) => {
    event.preventDefault();
    const next = sorted[position + Math.sign(event.deltaY)];
    if (next && event.deltaY !== 0) set(next);
  });
  // React's own wheel listener is passive and could not keep the page from scrolling.
  useEffect(() => {
    const element = track.current;
    element?.addEventListener('wheel', onWheel, { passive: false });
    return () => element?.removeEventListener('wheel', onWheel);
  }, []);

  return (
    <div className="flex items-center gap-4">
      <div className="flex h-[54px] w-[68px] shrink-0 items-center justify-center">
        <output
          className="flex items-center justify-center rounded-md border-2 border-brand/60 bg-brand/10 text-[0.65rem] font-semibold whitespace-nowrap transition-all"
          style={preview}
        >
          {current.replace(':', ' : ')}
        </output>
      </div>
      <div className="flex gap-1.5">
        {ORIENTATIONS.map((orientation) => {
          const typical = typicalRatio(sorted, orientation);
          return (
            <button
              key={orientation}
              className="chip"
              type="button"
              disabled={!typical}
              aria-pressed={orientationOf(current) === orientation}
              onClick={() => set(typical)}
            >
              {orientation}
            </button>
          );
        })}
      </div>
      <div ref={track} className="flex min-w-16 flex-1 flex-col gap-0.5 pt-2">
        <input
          type="range"
          aria-label="비율"
          aria-valuetext={current}
          min={0}
          max={sorted.length - 1}
          value={position}
          onChange={({ target }) => set(sorted[target.valueAsNumber])}
        />
        <div className="relative mx-2 h-1.5">
          {ticks.map((tick) => (
            <span
              key={tick}
              className={`absolute size-1.5 -translate-x-1/2 rounded-full ${sorted[tick] === current ? 'bg-brand' : 'bg-soft/40'}`}
              style={{ left: `${(100 * tick) / (sorted.length - 1 || 1)}%` }}
              title={sorted[tick]}
            />
          ))}
        </div>
      </div>
    </div>
  );
}
