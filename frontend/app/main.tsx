import type { ComponentType } from 'react';
import { createRoot } from 'react-dom/client';
import { Route, Switch } from 'wouter';
import { UiScale } from '../lib/host/appearance.ts';
import { NotFoundPage } from './not-found-page.tsx';
import { OnDemand } from './on-demand.tsx';
import './styles.css';

/** Every tool runs in a frame of its own, which should load no other tool's code. */
const PAGES: Record<string, () => Promise<ComponentType>> = {
  '/': async () => (await import('./home/landing-page.tsx')).LandingPage,
  '/studio/*?': async () => (await import('./studio/layout.tsx')).StudioLayout,
  '/signup': async () => (await import('./account/signup-page.tsx')).SignupPage,
  '/app-login': async () => (await import('./account/app-login-page.tsx')).AppLoginPage,
  '/reset': async () => (await import('./account/reset-page.tsx')).ResetPasswordPage,
  '/admin': async () => (await import('./admin/admin-console.tsx')).AdminConsole,
  '/gen': async () => (await import('./gen/gen-page.tsx')).GenerationWorkspace,
  '/work': async () => (await import('./work/canvas-page.tsx')).CanvasPage,
  '/market': async () => (await import('./market/market-page.tsx')).MarketPage,
  '/edit': async () => (await import('./edit/edit-page.tsx')).EditPage,
  '/comfy': async () => (await import('./comfy/comfy-page.tsx')).ComfyPage,
  '/tools': async () => (await import('./tools/tools-page.tsx')).ConvertToolsPage,
  '/mail': async () => (await import('./mail/messenger.tsx')).Messenger,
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
        {routes}
        <Route component={NotFoundPage} />
      </Switch>
    </>,
  );
