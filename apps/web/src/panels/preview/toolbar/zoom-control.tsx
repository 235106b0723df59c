/*
 * Sets the preview's zoom with a slider and a list, both driven by the shared viewport and holding
 * no value of their own. Choices go to setViewportPercent or fitToScreen, and the resulting
 * zoomPercent comes back to both controls.
 */
import { clamp } from '../../../lib/numbers.ts';
import { Select, SelectContent, SelectItem, SelectTrigger, SelectValue } from '../../../ui/select.tsx';
import { Separator } from '../../../ui/separator.tsx';
import { Slider } from '../../../ui/slider.tsx';
import { PREVIEW_ZOOM } from '../viewport/geometry.ts';
import { usePreviewViewport } from '../viewport/preview-viewport.ts';

/** Percent of project pixels. */
export const PREVIEW_ZOOM_PRESETS = [25, 50, 75, 100, 150, 200] as const;
const SLIDER = { min: PREVIEW_ZOOM.min * 100, max: 200 };
const FIT = 'fit';

export function PreviewZoomControl() {
  const { zoomPercent, isAtFit, fitToScreen, setViewportPercent } = usePreviewViewport();
  // Select values are strings, so a preset arrives as "150" and is turned back into the number
  // 150, while 'fit' is caught first because it has no number.
  const choose = (value: string) =>
    value === FIT ? fitToScreen() : setViewportPercent({ percent: Number(value) });
  // The wheel can zoom past the slider's range, so its value is clamped: at 800% the thumb rests
  // at 200. The trigger writes its own label, since a percent such as 37 matches no item in the
  // list.
  return (
    <>
      <Slider
        aria-label="미리보기 확대"
        className="mr-1 w-20 min-w-6"
        {...SLIDER}
        value={clamp({ value: zoomPercent, ...SLIDER })}
        onValueChange={(percent) => setViewportPercent({ percent })}
      />
      <Select value={isAtFit ? FIT : String(zoomPercent)} onValueChange={choose}>
        <SelectTrigger aria-label="미리보기 크기" className="w-16 shrink-0 gap-0 pr-1 pl-2 text-xs">
          <SelectValue>{isAtFit ? '맞춤' : `${zoomPercent}%`}</SelectValue>
        </SelectTrigger>
        <SelectContent>
          <SelectItem value={FIT}>맞춤</SelectItem>
          <Separator className="my-1" />
          {PREVIEW_ZOOM_PRESETS.map((percent) => (
            <SelectItem key={percent} value={String(percent)}>
              {percent}%
            </SelectItem>
          ))}
        </SelectContent>
      </Select>
    </>
  );
}
