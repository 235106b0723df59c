import { clamp } from '../../lib/numbers.ts';
import { type CorvelaValues, isNeutralCorvela, readCorvelaValues } from '../../model/color/grade.ts';
import { CORVELA_KEY } from '../../model/params/color-params.ts';
import type { ElementParams } from '../../model/params/types.ts';
import { preloadLuts, resolveLut } from '../../storage/lut-library.ts';
import { applyCorvela, gradeReach } from './grade/apply-corvela.ts';
import type { Band, FindLut, PictureStage, WorkSizes } from './stage.ts';

const lutRefs = ({ inputLut, lookLut }: CorvelaValues) => [inputLut, lookLut].filter(Boolean);

/** A library that can't be read holds no table. */
const loadLuts = () => preloadLuts().catch(() => {});

function readColorFromParams({ params }: { params: ElementParams }): CorvelaValues | undefined {
  if (params[CORVELA_KEY.enabled] !== true) return undefined;
  const values = readCorvelaValues(params);
  if (lutRefs(values).length > 0) void loadLuts();
  return isNeutralCorvela(values) ? undefined : values;
}

/**
 * Filters are measured for a frame 1920 pixels wide; on a smaller copy they cover the same part of the picture. A drawing
 * that was enlarged counts as a picture of its new size.
 */
function pxScaleOf({ picture, original }: WorkSizes): number {
  const width = Math.max(picture.width, original.width);
  return (clamp({ value: width / 1920, min: 0.35, max: 1 }) * picture.width) / width;
}

function applyColor(band: Band, values: CorvelaValues, findLut: FindLut): void {
  const luts = { input: findLut(values.inputLut), look: findLut(values.lookLut) };
  applyCorvela({ ...band, values, luts, pxScale: pxScaleOf(band) });
}

export const colorStage: PictureStage<CorvelaValues> = {
  read: readColorFromParams,
  async steps(values) {
    if (lutRefs(values).length > 0) await loadLuts();
    // A table that comes into the library later makes another step, and so a new picture.
    const known = (ref: string) => (resolveLut(ref) ? ref : '');
    return [{ ...values, inputLut: known(values.inputLut), lookLut: known(values.lookLut) }];
  },
  apply: applyColor,
  reach: (values, sizes) => gradeReach(values, pxScaleOf(sizes)),
  lutRefs,
};
