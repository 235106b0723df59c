import { lazy, Suspense } from 'react';
import { createRoot } from 'react-dom/client';
import { Redirect, Route, Router, Switch } from 'wouter';
import { Toaster } from '../ui/toaster.tsx';
import { TooltipProvider } from '../ui/tooltip.tsx';
import { NotFoundPage } from './not-found-page.tsx';
import { PageFailure } from './page-failure.tsx';
import '../ui/styles.css';

const ProjectsPage = lazy(async () => ({
  default: (await import('../panels/projects/projects-page.tsx')).ProjectsPage,
}));
const EditorPage = lazy(async () => ({ default: (await import('./editor/editor-page.tsx')).EditorPage }));
const ImportPage = lazy(async () => ({ default: (await import('./import-page.tsx')).ImportPage }));

const App = () => (
  <Router base="/editor">
    <TooltipProvider>
      <PageFailure>
        <Suspense>
          <Switch>
            <Route path="/projects" component={ProjectsPage} />
            <Route path="/editor" component={EditorPage} />
            <Route path="/import" component={ImportPage} />
            <Route path="/">
              <Redirect to="/projects" replace />
            </Route>
            <Route component={NotFoundPage} />
          </Switch>
        </Suspense>
      </PageFailure>
    </TooltipProvider>
    <Toaster />
  </Router>
);

const root = document.getElementById('root');
if (root) createRoot(root).render(<App />);
