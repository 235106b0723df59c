/*
 * Shows the colour grade of one element: a main switch, a preset menu and a foldable section for
 * each entry of SECTIONS. Values are read from the element's parameters on each render, and
 * changes go through one writer that the switches, the rows and the preset menu share. Control
 * thus runs in a circle: a control writes, the element changes, and the tab is drawn from the new
 * parameters. Whether a section is folded is the only state kept here.
 */
import { ChevronDown, ChevronRight } from 'lucide-react';
import { type ReactNode, useEffect, useState } from 'react';
import { cn } from '../../../lib/cn.ts';
import { getCorvelaParam, readCorvelaValues } from '../../../model/color/grade.ts';
import type { TrackElement } from '../../../model/elements/types.ts';
import { CORVELA_KEY } from '../../../model/params/color-params.ts';
import { preloadLuts } from '../../../storage/lut-library.ts';
import { Switch } from '../../../ui/switch.tsx';
import { CorvelaPresetMenu } from './preset-menu.tsx';
import { SECTIONS } from './sections.tsx';
import { useCorvelaWriter } from './writer.ts';

/**
 * The order of the keys is the order of the sections. A key also names the section's own switch,
 * so it must exist in the values, in CORVELA_KEY and among the parameters.
 */
const SWITCHES = Object.keys(SECTIONS) as (keyof typeof SECTIONS)[];

/** The colour grade of a film or picture. */
export function ColorTab({ element, trackId }: { element: TrackElement; trackId: string }) {
  const writer = useCorvelaWriter({ trackId, element });
  const values = readCorvelaValues(element.params);
  // Compared with true, so an element without this parameter counts as off.
  const isOn = element.params[CORVELA_KEY.enabled] === true;
  // A library that can't be read says so at the first import.
  useEffect(() => void preloadLuts().catch(() => {}), []);

  // Being off only dims the rows; they stay usable, because moving a value is one way to switch
  // the grade on. With a section's own switch off as well, its rows are drawn at 0.6 × 0.5 = 0.3
  // of full opacity.
  return (
    <>
      <div
        className={cn(
          'm-2.5 flex flex-wrap items-center gap-2 rounded-lg border p-2',
          isOn && 'border-primary/50 bg-primary/10',
        )}
      >
        <Switch
          aria-label="색보정 켜기/끄기"
          checked={isOn}
          onCheckedChange={(enabled) => writer.set({ [CORVELA_KEY.enabled]: enabled })}
        />
        <div className="min-w-32 flex-1">
          <h3 className="truncate font-medium text-sm">{isOn ? '색보정 켜짐' : '색보정 꺼짐'}</h3>
          <p className="truncate text-muted-foreground text-xs" title={element.name}>
            Corvela · {element.name}
          </p>
        </div>
        <CorvelaPresetMenu writer={writer} />
      </div>
      {!isOn && (
        <p className="px-3 pb-2.5 text-muted-foreground text-xs">
          꺼져 있어요. 스위치를 켜거나 값을 움직이면 켜져요.
        </p>
      )}
      <div className={cn('@container', !isOn && 'opacity-60')}>
        {SWITCHES.map((field) => (
          <CorvelaSection
            key={field}
            title={getCorvelaParam(field).label}
            on={values[field]}
            defaultOpen={field === 'basicOn'}
            onToggleOn={(on) => writer.set({ [CORVELA_KEY[field]]: on })}
          >
            {SECTIONS[field].map((Row, index) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: the rows never change
              <Row key={index} {...{ values, writer }} />
            ))}
          </CorvelaSection>
        ))}
      </div>
    </>
  );
}

interface CorvelaSectionProps {
  title: string;
  on: boolean;
  /**
   * Read at the first render alone; a later change neither opens nor folds the section.
   */
  defaultOpen: boolean;
  onToggleOn: (on: boolean) => void;
  children: ReactNode;
}

/**
 * Folding and switching are independent: folding writes nothing to the element, and a section that
 * is off can still be opened. Folded rows are unmounted, so state of their own does not outlast
 * it.
 */
function CorvelaSection({ title, on, defaultOpen, onToggleOn, children }: CorvelaSectionProps) {
  const [open, setOpen] = useState(defaultOpen);
  const Chevron = open ? ChevronDown : ChevronRight;
  // Says the same in either state, since the switch reports its own; the title of the fold button
  // does change, between folding and unfolding.
  const switchName = `${title} 켜기/끄기`;
  return (
    <div className="border-t px-3">
      <div className="flex h-10 items-center gap-2">
        <button
          type="button"
          title={`${title} ${open ? '접기' : '펴기'}`}
          aria-expanded={open}
          className={cn(
            'flex h-full min-w-0 flex-1 cursor-pointer items-center gap-1.5 rounded-sm font-medium text-sm outline-none focus-visible:ring-2 focus-visible:ring-ring',
            !on && 'text-muted-foreground',
          )}
          onClick={() => setOpen(!open)}
        >
          <Chevron className="size-4 shrink-0" />
          <span className="truncate">{title}</span>
        </button>
        <Switch aria-label={switchName} title={switchName} checked={on} onCheckedChange={onToggleOn} />
      </div>
      {open && <div className={cn('flex flex-col gap-1 pb-3', !on && 'opacity-50')}>{children}</div>}
    </div>
  );
}
