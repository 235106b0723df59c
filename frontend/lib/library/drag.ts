/** What is dragged out of the library, for its own folders and for the Canvas. */
import { parseRecord } from '../base/text.ts';

export const GEN_DRAG_TYPE = 'application/x-zumble-gen';

/** A tile has the first five; a workflow's folder only `wf` and `folder`. */
export interface GenDragData {
  modality?: string;
  session_id?: string;
  id?: number;
  prompt?: string;
  model_id?: string;
  /** The run's tag. */
  run?: string;
  sessions?: string[];
  wf?: string;
  /** The folder's name. */
  folder?: string;
}

export const writeGenDrag = (drag: Pick<DataTransfer, 'setData'>, data: GenDragData): void =>
  drag.setData(GEN_DRAG_TYPE, JSON.stringify(data));

const isText = (value: unknown) => typeof value === 'string';

const CHECKS: Record<keyof GenDragData, (value: unknown) => boolean> = {
  modality: isText,
  session_id: isText,
  id: Number.isInteger,
  prompt: isText,
  model_id: isText,
  run: isText,
  sessions: (value) => Array.isArray(value) && value.every(isText),
  wf: isText,
  folder: isText,
};

/** Any page may start such a drag: what is unreadable counts as absent, as a whole or field by field. */
export function readGenDrag(drag: Pick<DataTransfer, 'getData'>): GenDragData | undefined {
  const data = parseRecord(drag.getData(GEN_DRAG_TYPE));
  if (!data) return undefined;
  const sound = Object.entries(CHECKS).filter(([key, check]) => check(data[key]));
  return Object.fromEntries(sound.map(([key]) => [key, data[key]]));
}
