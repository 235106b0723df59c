import { useEffect } from 'react';
import { Redirect, Route, Switch } from 'wouter';
import { SignedIn } from '../../lib/account/signed-in.tsx';
import { applyTheme, savedTheme } from '../../lib/host/appearance.ts';
import { ToolPage } from './tool-page.tsx';
import { TopBar } from './top-bar.tsx';

const StudioIndexPage = () => <Redirect to="/studio/image" replace />;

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
            <Route path="/studio/:tool?">
              {({ tool }) => (
                <>
                  {/* Always the same, as the pages would go with it. */}
                  <ToolPage id={tool ?? 'image'} userId={user.user_id} />
                  {!tool && <StudioIndexPage />}
                </>
              )}
            </Route>
            <Route component={StudioIndexPage} />
          </Switch>
        </div>
      )}
    </SignedIn>
  );
}
