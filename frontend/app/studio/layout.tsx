import { useEffect } from 'react';
import { type AroundNavHandler, Redirect, Route, Router, Switch } from 'wouter';
import { SignedIn } from '../../lib/account/signed-in.tsx';
import { applyTheme, savedTheme } from '../../lib/host/appearance.ts';
import { askBeforeGoingBack, mayLeaveTool } from '../../lib/ui/leaving.ts';
import { ToolPage } from './tool-page.tsx';
import { TopBar } from './top-bar.tsx';

const askAndGo: AroundNavHandler = async (navigate, to, options) => {
  const stays = new URL(to, location.href).href === location.href;
  if (stays || (await mayLeaveTool())) navigate(to, options);
};

const StudioIndexPage = () => <Redirect to="/studio/image" replace />;

/** The frame of every address under /studio: the bar above, one tool below. */
export function StudioLayout() {
  useEffect(() => {
    document.title = 'TAVO LABS Studio';
    applyTheme(savedTheme());
    return askBeforeGoingBack();
  }, []);
  return (
    <SignedIn>
      {(user, setUser) => (
        <Router aroundNav={askAndGo}>
          <div className="flex h-full flex-col">
            <TopBar key={user.user_id} user={user} setUser={setUser} />
            <Switch>
              <Route path="/studio/:tool?">
                {({ tool }) => (
                  <>
                    {/* Always the same, as pages that still send would go with it. */}
                    <ToolPage id={tool ?? 'image'} />
                    {!tool && <StudioIndexPage />}
                  </>
                )}
              </Route>
              <Route component={StudioIndexPage} />
            </Switch>
          </div>
        </Router>
      )}
    </SignedIn>
  );
}
