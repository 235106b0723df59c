import { RecordMigration } from './migration.ts';
import { isRecord, type StoredRecord } from './record.ts';
import { mapElements } from './walk.ts';

const TEXT_FIELDS = [
  'content',
  'fontSize',
  'fontFamily',
  'color',
  'textAlign',
  'fontStyle',
  'textDecoration',
  'letterSpacing',
  'lineHeight',
];
const BACKGROUND_FIELDS = ['enabled', 'color', 'cornerRadius', 'paddingX', 'paddingY', 'offsetX', 'offsetY'];
const SOUND_FIELDS = ['volume', 'muted'];

type Fields = [string, unknown][];

const inside = (value: unknown): StoredRecord => (isRecord(value) ? value : {});
const pick = (element: StoredRecord, fields: readonly string[]): Fields =>
  fields.map((key) => [key, element[key]]);

/** Texts are bold or not; left as it is, each of the finer weights of old projects would be drawn thin. */
function toBoldness(weight: unknown): unknown {
  const thickness = Number(weight);
  if (!(thickness >= 100)) return weight;
  return thickness >= 600 ? 'bold' : 'normal';
}

function readTextFields(element: StoredRecord): Fields {
  const background = inside(element.background);
  return [
    ...pick(element, TEXT_FIELDS),
    ['fontWeight', toBoldness(element.fontWeight)],
    ...BACKGROUND_FIELDS.map((key): Fields[number] => [`background.${key}`, background[key]]),
  ];
}

/** What the element holds in fields of its own, by the name of its parameter. */
function readFields(element: StoredRecord): Fields {
  const { type } = element;
  const transform = inside(element.transform);
  const position = inside(transform.position);
  return [
    ['transform.positionX', position.x],
    ['transform.positionY', position.y],
    ['transform.scaleX', transform.scaleX],
    ['transform.scaleY', transform.scaleY],
    ['transform.rotate', transform.rotate],
    ...pick(element, ['opacity', 'blendMode']),
    ...(type === 'audio' || type === 'video' ? pick(element, SOUND_FIELDS) : []),
    ...(type === 'text' ? readTextFields(element) : []),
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
