import { createRoot } from 'react-dom/client';
import { Redirect, Route, Switch } from 'wouter';
import { UiScale } from '../lib/host/appearance.ts';
import { AppLoginPage } from './account/app-login-page.tsx';
import { SignupPage } from './account/signup-page.tsx';
import { ComfyPage } from './comfy/comfy-page.tsx';
import { EditPage } from './edit/edit-page.tsx';
import { NotYetPage } from './not-yet-page.tsx';
import { StudioLayout } from './studio/layout.tsx';
import './styles.css';

function Pages() {
  return (
    <Switch>
      <Route path="/">
        <Redirect to="/studio/" replace />
      </Route>
      <Route path="/studio/*?" component={StudioLayout} />
      <Route path="/signup" component={SignupPage} />
      <Route path="/app-login" component={AppLoginPage} />
      <Route path="/edit" component={EditPage} />
      <Route path="/comfy" component={ComfyPage} />
      <Route component={NotYetPage} />
    </Switch>
  );
}

const root = document.getElementById('root');
if (root)
  createRoot(root).render(
    <>
      <UiScale />
      <Pages />
    </>,
  );
