import { Sun } from 'lucide-react';
import type { MouseEvent } from 'react';
import { create } from 'zustand';
import { cn } from '../lib/cn.ts';
import { preferencesStorage } from '../lib/preferences-storage.ts';
import { Button } from './button.tsx';

type Theme = 'light' | 'dark';

interface ThemeState {
  readonly theme: Theme;
  setTheme(theme: Theme): void;
}

/** The look of all pages: the class "dark" on the root element. The page template sets it before the first paint. */
export const useTheme = create<ThemeState>()((set) => ({
  theme: document.documentElement.classList.contains('dark') ? 'dark' : 'light',
  setTheme: (theme) => {
    document.documentElement.classList.toggle('dark', theme === 'dark');
    preferencesStorage.setItem('tavo-editor-theme', theme);
    set({ theme });
  },
}));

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
