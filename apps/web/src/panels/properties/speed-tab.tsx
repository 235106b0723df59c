import { Gauge } from 'lucide-react';
import { useRef, useState } from 'react';
import { useEditor } from '../../editor/use-editor.ts';
import { snapToStep } from '../../lib/numbers.ts';
import {
  buildConstantRetime,
  clampRetimeRate,
  DEFAULT_RETIME_RATE,
  MAX_RETIME_RATE,
  MIN_RETIME_RATE,
} from '../../model/elements/retime.ts';
import type { Retime, TrackElement } from '../../model/elements/types.ts';
import { NumberField } from '../../ui/number-field.tsx';
import { SectionField } from '../../ui/section.tsx';
import { Switch } from '../../ui/switch.tsx';
import { PropSection } from './fields/prop-row.tsx';
import { usePropertyDraft } from './use-property-draft.ts';

const SCRUB_RANGES = [
  { from: MIN_RETIME_RATE, to: DEFAULT_RETIME_RATE, pixelsPerUnit: 160 },
  { from: DEFAULT_RETIME_RATE, to: MAX_RETIME_RATE, pixelsPerUnit: 48 },
];
const KEEPS_NO_PITCH = '음높이 유지 안 함';

function parseRate(text: string): number | null {
  const value = Number.parseFloat(text);
  return Number.isNaN(value) ? null : clampRetimeRate({ rate: snapToStep({ value, step: 0.01 }) });
}

/** A clip that plays as it was recorded carries no record. */
const retimeOf = (rate: number, maintainPitch: boolean): Retime | undefined =>
  rate === DEFAULT_RETIME_RATE && !maintainPitch ? undefined : buildConstantRetime({ rate, maintainPitch });

export function SpeedTab({ element, trackId }: { element: TrackElement; trackId: string }) {
  const { timeline } = useEditor();
  const ref = { trackId, elementId: element.id };
  const retime = 'retime' in element ? element.retime : undefined;
  const rate = clampRetimeRate({ rate: retime?.rate ?? DEFAULT_RETIME_RATE });
  const maintainPitch = retime?.maintainPitch ?? false;
  const [shownRate, setShownRate] = useState<number | null>(null);
  const previewed = useRef<number | null>(null);

  const endEdit = () => {
    const next = previewed.current;
    previewed.current = null;
    setShownRate(null);
    return next;
  };
  const write = (next: Retime | undefined) => {
    endEdit();
    timeline.discardPreview();
    timeline.updateElementRetime({ ...ref, retime: next });
  };
  // The preview is never committed as it is: the clip would keep its old length.
  const commit = () => {
    const next = endEdit();
    if (next === null) return;
    if (next !== rate && timeline.getElementByRef(ref)) write(retimeOf(next, maintainPitch));
    else timeline.discardPreview();
  };

  const draft = usePropertyDraft({
    displayValue: (shownRate ?? rate).toFixed(2),
    parse: parseRate,
    onPreview: (next: number) => {
      previewed.current = next;
      setShownRate(next);
      timeline.previewElements({
        updates: [{ elementId: element.id, updates: { retime: retimeOf(next, maintainPitch) } }],
      });
    },
    onCommit: commit,
  });

  return (
    <PropSection sectionKey={`${element.id}:speed`} title="속도">
      <SectionField label="속도">
        <NumberField
          icon={<Gauge />}
          suffix="x"
          value={draft.displayValue}
          scrubRanges={SCRUB_RANGES}
          scrubClamp={{ min: MIN_RETIME_RATE, max: MAX_RETIME_RATE }}
          onFocus={draft.onFocus}
          onChange={draft.onChange}
          onBlur={draft.onBlur}
          onScrub={draft.scrubTo}
          onScrubEnd={draft.commitScrub}
          isDefault={rate === DEFAULT_RETIME_RATE}
          onReset={() => write(retimeOf(DEFAULT_RETIME_RATE, maintainPitch))}
        />
      </SectionField>
      <div className="flex h-8 items-center justify-between gap-2 text-muted-foreground text-xs">
        {KEEPS_NO_PITCH}
        <Switch
          aria-label={KEEPS_NO_PITCH}
          checked={!maintainPitch}
          onCheckedChange={(isOn) => write(retimeOf(rate, !isOn))}
        />
      </div>
    </PropSection>
  );
}
