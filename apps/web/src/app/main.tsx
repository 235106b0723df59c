import { createRoot } from 'react-dom/client';
import { toast } from 'sonner';
import { Redirect, Route, Router, Switch } from 'wouter';
import { onDataLoss } from '../storage/data-loss.ts';
import { removeAbandonedFilms } from '../storage/film-file.ts';
import { Toaster } from '../ui/toaster.tsx';
import { TooltipProvider } from '../ui/tooltip.tsx';
import { loadPage } from './load-page.tsx';
import { NotFoundPage } from './not-found-page.tsx';
import { PageFailure } from './page-failure.tsx';
import '../ui/styles.css';

const ProjectsPage = loadPage(
  async () => (await import('../panels/projects/projects-page.tsx')).ProjectsPage,
);
const EditorPage = loadPage(async () => (await import('./editor/editor-page.tsx')).EditorPage);
const ImportPage = loadPage(async () => (await import('./import-page.tsx')).ImportPage);

const App = () => (
  <Router base="/editor">
    <TooltipProvider>
      <PageFailure>
        <Switch>
          <Route path="/projects" component={ProjectsPage} />
          <Route path="/editor" component={EditorPage} />
          <Route path="/import" component={ImportPage} />
          <Route path="/">
            <Redirect to="/projects" replace />
          </Route>
          <Route component={NotFoundPage} />
        </Switch>
      </PageFailure>
    </TooltipProvider>
    <Toaster />
  </Router>
);

onDataLoss(() =>
  toast.error('저장 파일이 손상돼서 프로젝트나 미디어 목록을 잃었어요', {
    id: 'data-loss',
    description: '가져온 미디어 파일은 지우지 않았어요.',
    duration: Number.POSITIVE_INFINITY,
    closeButton: true,
  }),
);

void removeAbandonedFilms().catch(() => {}); // an insecure page has no storage, and says so elsewhere

const root = document.getElementById('root');
if (root) createRoot(root).render(<App />);
