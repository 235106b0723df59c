import { useEffect } from 'react';
import { Redirect, Route, Switch } from 'wouter';
import { applyTheme, savedTheme } from '../../lib/appearance.ts';
import { SignedIn } from '../../lib/signed-in.tsx';
import { ToolPage } from './tool-page.tsx';
import { TopBar } from './top-bar.tsx';

/** The frame of every address under /studio: the bar above, one tool below. */
export function StudioLayout() {
  useEffect(() => {
    document.title = 'TAVO LABS Studio';
    applyTheme(savedTheme());
  }, []);
  return (
    <SignedIn>
      {(user, setUser) => (
        <div className="flex h-full flex-col">
          <TopBar key={user.user_id} user={user} setUser={setUser} />
          <Switch>
            <Route path="/studio/:tool">{({ tool }) => <ToolPage id={tool} />}</Route>
            <Route>
              <Redirect to="/studio/image" replace />
            </Route>
          </Switch>
        </div>
      )}
    </SignedIn>
  );
}
