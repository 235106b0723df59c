import { RecordMigration } from './migration.ts';
import { isText, type StoredRecord, without } from './record.ts';
import { mapElements } from './walk.ts';

const PROVIDERS = ['icons', 'emoji', 'flags', 'shapes'];

function convertSticker(element: StoredRecord): StoredRecord {
  const { stickerId, iconName } = element;
  const source = isText(stickerId) ? stickerId : iconName;
  const rest = without(element, 'iconName', 'color');
  if (!isText(source) || !source) return rest;
  const hasProvider = source.includes(':') && PROVIDERS.includes(source.split(':')[0] ?? '');
  return { ...rest, stickerId: hasProvider ? source : `icons:${source}` };
}

/** A sticker names its provider. */
export class V4toV5Migration extends RecordMigration {
  readonly from = 4;
  readonly to = 5;

  protected upgrade(project: StoredRecord): StoredRecord {
    return mapElements(project, (element) =>
      element.type === 'sticker' ? convertSticker(element) : element,
    );
  }
}
