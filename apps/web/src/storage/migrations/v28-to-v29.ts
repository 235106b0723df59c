import { RecordMigration } from './migration.ts';
import { isRecord, type StoredRecord } from './record.ts';
import { mapElements } from './walk.ts';

const TEXT_FIELDS = [
  'content',
  'fontSize',
  'fontFamily',
  'color',
  'textAlign',
  'fontWeight',
  'fontStyle',
  'textDecoration',
  'letterSpacing',
  'lineHeight',
];
const BACKGROUND_FIELDS = ['enabled', 'color', 'cornerRadius', 'paddingX', 'paddingY', 'offsetX', 'offsetY'];
const SOUND_FIELDS = ['volume', 'muted'];

const inside = (value: unknown): StoredRecord => (isRecord(value) ? value : {});

/** What the element holds in fields of its own, by the name of its parameter. */
function readFields(element: StoredRecord): [string, unknown][] {
  const { type } = element;
  const transform = inside(element.transform);
  const position = inside(transform.position);
  const background = inside(element.background);
  const own = (fields: readonly string[]) => fields.map((key): [string, unknown] => [key, element[key]]);
  return [
    ['transform.positionX', position.x],
    ['transform.positionY', position.y],
    ['transform.scaleX', transform.scaleX],
    ['transform.scaleY', transform.scaleY],
    ['transform.rotate', transform.rotate],
    ...own(['opacity', 'blendMode']),
    ...own(type === 'audio' || type === 'video' ? SOUND_FIELDS : []),
    ...(type === 'text' ? own(TEXT_FIELDS) : []),
    ...(type === 'text' ? BACKGROUND_FIELDS : []).map((key): [string, unknown] => [
      `background.${key}`,
      background[key],
    ]),
  ];
}

/** Every adjustable value of an element is in one flat map. */
export class V28toV29Migration extends RecordMigration {
  readonly from = 28;
  readonly to = 29;

  protected upgrade(project: StoredRecord): StoredRecord {
    return mapElements(project, (element) => {
      const values = readFields(element).filter(([, value]) =>
        ['number', 'string', 'boolean'].includes(typeof value),
      );
      return { ...element, params: { ...inside(element.params), ...Object.fromEntries(values) } };
    });
  }
}
