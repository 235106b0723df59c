/**
 * A stored project of an older format is an untyped record: every level is tested before it is read, and what
 * has another shape stays as it is. Records are never changed in place.
 */
export type StoredRecord = Readonly<Record<string, unknown>>;

export const isRecord = (value: unknown): value is StoredRecord =>
  typeof value === 'object' && value !== null;
export const isText = (value: unknown): value is string => typeof value === 'string';
export const isFiniteNumber = (value: unknown): value is number => Number.isFinite(value);

export const textOr = <Default>(value: unknown, otherwise: Default): string | Default =>
  isText(value) ? value : otherwise;
export const numberOr = <Default>(value: unknown, otherwise: Default): number | Default =>
  isFiniteNumber(value) ? value : otherwise;

export function getProjectId({ project }: { project: unknown }): string | null {
  if (!isRecord(project)) return null;
  const { id, metadata } = project;
  if (isText(id) && id) return id;
  return isRecord(metadata) && isText(metadata.id) && metadata.id ? metadata.id : null;
}

export function getVersion({ version, scenes }: StoredRecord): number {
  if (typeof version === 'number') return version;
  return Array.isArray(scenes) && scenes.length > 0 ? 1 : 0;
}

/** The list with each record changed; the same list when none was. */
export function mapRecords(list: unknown, change: (record: StoredRecord) => unknown): unknown {
  if (!Array.isArray(list)) return list;
  const changed = list.map((item) => (isRecord(item) ? change(item) : item));
  return changed.some((item, index) => item !== list[index]) ? changed : list;
}

/** The record with the given fields replaced; the same record when they hold these values already. */
export const withFields = (record: StoredRecord, fields: StoredRecord): StoredRecord =>
  Object.entries(fields).some(([key, value]) => record[key] !== value) ? { ...record, ...fields } : record;

export const without = (record: StoredRecord, ...keys: readonly string[]): StoredRecord =>
  Object.fromEntries(Object.entries(record).filter(([key]) => !keys.includes(key)));
