/*
 * Moves the feather, inversion and stroke of each mask into its params, with defaults for what is
 * missing.
 */
import { RecordMigration } from './migration.ts';
import { isRecord, numberOr, type StoredRecord, textOr, without } from './record.ts';
import { mapMasks } from './walk.ts';

/** Feather, inversion and stroke of a mask are parameters like the others. */
export class V12toV13Migration extends RecordMigration {
  readonly from = 12;
  readonly to = 13;

  protected upgrade(project: StoredRecord): StoredRecord {
    return mapMasks(project, (mask) => {
      const stroke = isRecord(mask.stroke) ? mask.stroke : {};
      // The moved values are spread last, so they replace params of the same name. Only a literal
      // true counts as inverted.
      return {
        ...without(mask, 'feather', 'inverted', 'stroke'),
        params: {
          ...(isRecord(mask.params) ? mask.params : {}),
          feather: numberOr(mask.feather, 0),
          inverted: mask.inverted === true,
          strokeColor: textOr(stroke.color, '#ffffff'),
          strokeWidth: numberOr(stroke.width, 0),
        },
      };
    });
  }
}
