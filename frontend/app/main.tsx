import type { ComponentType } from 'react';
import { createRoot } from 'react-dom/client';
import { Redirect, Route, Switch } from 'wouter';
import { UiScale } from '../lib/host/appearance.ts';
import { NotYetPage } from './not-yet-page.tsx';
import { OnDemand } from './on-demand.tsx';
import './styles.css';

/** Every tool runs in a frame of its own, which should load no other tool's code. */
const PAGES: Record<string, () => Promise<ComponentType>> = {
  '/studio/*?': async () => (await import('./studio/layout.tsx')).StudioLayout,
  '/signup': async () => (await import('./account/signup-page.tsx')).SignupPage,
  '/app-login': async () => (await import('./account/app-login-page.tsx')).AppLoginPage,
  '/gen': async () => (await import('./gen/gen-page.tsx')).GenerationWorkspace,
  '/work': async () => (await import('./work/canvas-page.tsx')).CanvasPage,
  '/market': async () => (await import('./market/market-page.tsx')).MarketPage,
  '/edit': async () => (await import('./edit/edit-page.tsx')).EditPage,
  '/comfy': async () => (await import('./comfy/comfy-page.tsx')).ComfyPage,
};

const routes = Object.entries(PAGES).map(([path, load]) => (
  <Route key={path} path={path}>
    <OnDemand key={path} load={load} />
  </Route>
));

const root = document.getElementById('root');
if (root)
  createRoot(root).render(
    <>
      <UiScale />
      <Switch>
        <Route path="/">
          <Redirect to="/studio/" replace />
        </Route>
        {routes}
        <Route component={NotYetPage} />
      </Switch>
    </>,
  );
