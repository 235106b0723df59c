/** Colour theme and size of the Studio's pages, kept in the browser's storage. */
import { useEffect } from 'react';
import { readStored, writeStored } from '../base/storage.ts';

export type Theme = 'light' | 'dark' | '';
const THEME_KEY = 'st_theme';
const SCALE_KEY = 'ui_scale';

export const savedTheme = () => readStored(THEME_KEY) as Theme;

/** The empty theme follows the system. */
export function applyTheme(theme: Theme): void {
  const root = document.documentElement;
  if (theme) root.setAttribute('data-theme', theme);
  else root.removeAttribute('data-theme');
  writeStored(THEME_KEY, theme);
}

const ZOOMS: Readonly<Record<string, number>> = { small: 1, normal: 1.15, large: 1.3 };
const WIDTH_FACTORS = [
  [430, 0.78],
  [560, 0.85],
  [760, 0.92],
] as const;

/** The zoom of a framed page: narrow frames are drawn smaller. `width` is what it would be without zoom. */
export function framedZoom(scale: string, width: number): number {
  const factor = WIDTH_FACTORS.find(([limit]) => width <= limit)?.[1] ?? 1;
  return Math.round(zoomOf(scale) * factor * 1000) / 1000;
}

const zoomOf = (scale: string) => (Object.hasOwn(ZOOMS, scale) ? (ZOOMS[scale] as number) : 1.15);

function applyScale(scale: string): void {
  const { style } = document.documentElement;
  const framed = window.parent !== window;
  const zoom = framed ? framedZoom(scale, innerWidth * (Number(style.zoom) || 1)) : 1;
  document.documentElement.toggleAttribute('data-framed', framed);
  style.zoom = zoom === 1 ? '' : String(zoom);
  style.setProperty('--zoom', String(zoom));
  style.setProperty('--uik', String(zoomOf(scale)));
}

/** Follows the stored scale and the window's width; draws nothing. */
export function UiScale(): null {
  useEffect(() => {
    const apply = () => applyScale(readStored(SCALE_KEY));
    const onStorage = (event: StorageEvent) => {
      if (event.key === SCALE_KEY || event.key === null) apply();
    };
    apply();
    addEventListener('storage', onStorage);
    addEventListener('resize', apply);
    return () => {
      removeEventListener('storage', onStorage);
      removeEventListener('resize', apply);
    };
  }, []);
  return null;
}
