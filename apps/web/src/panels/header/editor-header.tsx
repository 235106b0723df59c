import { ThemeToggle } from '../../ui/theme.tsx';
import { ExportButton } from '../export/export-button.tsx';
import { PageMenu } from './page-menu.tsx';
import { ProjectNameField } from './project-name-field.tsx';

export const EditorHeader = () => (
  <header className="flex h-12 shrink-0 items-center justify-between gap-4 px-3">
    <div className="flex min-w-0 items-center gap-1">
      <PageMenu />
      <ProjectNameField />
    </div>
    <div className="flex items-center gap-2">
      <ExportButton />
      <ThemeToggle />
    </div>
  </header>
);
