import { useSyncExternalStore } from 'react';
import { Observable } from '../../../editor/observable.ts';
import { preferencesStorage } from '../../../lib/preferences-storage.ts';
import { generateUUID } from '../../../lib/uuid.ts';
import { LINEAR_CURVE, type NormalizedCubicBezier } from '../../../model/animation/curves.ts';

export interface CurvePreset {
  readonly id: string;
  readonly label: string;
  readonly value: NormalizedCubicBezier;
  readonly isCustom?: boolean;
}

export const GRAPH_EDITOR_PRESETS: readonly CurvePreset[] = [
  { id: 'smooth', label: 'Smooth', value: [0.25, 0.1, 0.25, 1] },
  { id: 'ease-out', label: '천천히 끝', value: [0, 0, 0.2, 1] },
  { id: 'ease-in', label: '천천히 시작', value: [0.8, 0, 1, 1] },
  { id: 'ease-in-out', label: '양쪽 부드럽게', value: [0.4, 0, 0.2, 1] },
  { id: 'pop', label: 'Pop', value: [0.175, 0.885, 0.32, 1.275] },
  { id: 'linear', label: 'Linear', value: LINEAR_CURVE },
];

const STORAGE_KEY = 'graph-editor-presets';

const isPreset = (entry: Partial<CurvePreset> | null): entry is CurvePreset =>
  typeof entry?.id === 'string' &&
  typeof entry.label === 'string' &&
  Array.isArray(entry.value) &&
  entry.value.length === 4 &&
  entry.value.every(Number.isFinite);

/** A list that is broken anywhere counts as empty. */
function parsePresets(text: unknown): readonly CurvePreset[] {
  try {
    const list: unknown = JSON.parse(String(text));
    return Array.isArray(list) && list.every(isPreset) ? list : [];
  } catch {
    return [];
  }
}

const changes = new Observable();
let last: { readonly text: unknown; readonly presets: readonly CurvePreset[] } | undefined;

function readSaved(): readonly CurvePreset[] {
  const text = preferencesStorage.getItem(STORAGE_KEY);
  if (!last || last.text !== text) last = { text, presets: parsePresets(text) };
  return last.presets;
}

function writeSaved(presets: readonly CurvePreset[]): void {
  preferencesStorage.setItem(STORAGE_KEY, JSON.stringify(presets));
  changes.notify();
}

/** Other windows write the list too. */
function subscribe(listener: () => void): () => void {
  const stop = changes.subscribe(listener);
  window.addEventListener('storage', listener);
  return () => {
    stop();
    window.removeEventListener('storage', listener);
  };
}

export const useSavedCurves = (): readonly CurvePreset[] => useSyncExternalStore(subscribe, readSaved);

export function saveCurve(value: NormalizedCubicBezier): void {
  const saved = readSaved();
  writeSaved([...saved, { id: generateUUID(), label: `Custom ${saved.length + 1}`, value, isCustom: true }]);
}

export const deleteCurve = (id: string): void => writeSaved(readSaved().filter((one) => one.id !== id));
