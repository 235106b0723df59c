import { createRoot } from 'react-dom/client';
import { Redirect, Route, Router, Switch } from 'wouter';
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

const root = document.getElementById('root');
if (root) createRoot(root).render(<App />);
