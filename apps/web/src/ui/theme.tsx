import { Sun } from 'lucide-react';
import type { MouseEvent } from 'react';
import { create } from 'zustand';
import { cn } from '../lib/cn.ts';
import { preferencesStorage } from '../lib/preferences-storage.ts';
import { Button } from './button.tsx';

type Theme = 'light' | 'dark';
const THEME_KEY = 'tavo-editor-theme';

interface ThemeState {
  readonly theme: Theme;
  setTheme(theme: Theme): void;
}

/** The look of all pages: the class "dark" on the root element. The page template sets it before the first paint. */
export const useTheme = create<ThemeState>()(() => ({
  theme: document.documentElement.classList.contains('dark') ? 'dark' : 'light',
  setTheme: (theme) => {
    preferencesStorage.setItem(THEME_KEY, theme);
    show(theme);
  },
}));

// Until a look is chosen here, the editor changes with the Studio that frames it.
addEventListener('storage', ({ key, newValue }) => {
  if (key !== 'st_theme' || preferencesStorage.getItem(THEME_KEY)) return;
  const isDark = newValue ? newValue === 'dark' : matchMedia('(prefers-color-scheme: dark)').matches;
  show(isDark ? 'dark' : 'light');
});

function show(theme: Theme): void {
  document.documentElement.classList.toggle('dark', theme === 'dark');
  useTheme.setState({ theme });
}

interface ThemeToggleProps {
  className?: string;
  iconClassName?: string;
  onToggle?: (event: MouseEvent<HTMLButtonElement>) => void;
}

export function ThemeToggle({ className, iconClassName, onToggle }: ThemeToggleProps) {
  const { theme, setTheme } = useTheme();
  return (
    <Button
      variant="ghost"
      size="icon"
      className={className}
      onClick={(event) => {
        setTheme(theme === 'dark' ? 'light' : 'dark');
        onToggle?.(event);
      }}
    >
      <Sun className={cn('size-4.5', iconClassName)} />
      <span className="sr-only">{theme === 'dark' ? 'Light' : 'Dark'}</span>
    </Button>
  );
}
