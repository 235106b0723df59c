import { type ReactNode, useEffect, useRef } from 'react';
import { GEN_TABS } from '../rules/tabs.ts';
import { isBusy, useWorkspace } from '../state/workspace.ts';

export function Headline() {
  const tab = useWorkspace((state) => state.tab);
  return <h1 className="text-center text-3xl font-bold tracking-tight">{GEN_TABS[tab].headline}</h1>;
}

interface StageProps {
  /** The dock stands at the foot, and the content scrolls above it. Otherwise the two stand together. */
  docked: boolean;
  /** The class for the space above both while they stand together. It gives way in a low window. */
  headroom: string;
  /** The class for the column's width. */
  width: string;
  /** The content scrolls to its end whenever this changes. */
  entries: unknown;
  dock: ReactNode;
  children: ReactNode;
}

/** The layout of a tab. The dock is the same element in both places, so the prompt box keeps focus and caret. */
export function Stage({ docked, headroom, width, entries, dock, children }: StageProps) {
  const scroller = useRef<HTMLDivElement>(null);
  const atEnd = useRef(true);
  const shown = useRef(false);
  const busy = useWorkspace(isBusy);

  // biome-ignore lint/correctness/useExhaustiveDependencies: these are the occasions to scroll
  useEffect(() => {
    const area = scroller.current;
    area?.scrollTo({ top: area.scrollHeight, behavior: shown.current ? 'smooth' : 'instant' });
    shown.current = true;
    atEnd.current = true;
  }, [entries, busy]);

  // When the dock grows, the newest entry stays in view, unless the user has gone back to an older one.
  useEffect(() => {
    const area = scroller.current;
    if (!area) return;
    let top = 0;
    const onScroll = () => {
      const isEnd = area.scrollHeight - area.scrollTop - area.clientHeight < 8;
      if (isEnd || area.scrollTop < top) atEnd.current = isEnd;
      top = area.scrollTop;
    };
    const observer = new ResizeObserver(() => atEnd.current && area.scrollTo({ top: area.scrollHeight }));
    observer.observe(area);
    area.addEventListener('scroll', onScroll);
    return () => {
      observer.disconnect();
      area.removeEventListener('scroll', onScroll);
    };
  }, []);

  return (
    <div className={`flex min-h-0 flex-1 flex-col ${docked ? '' : 'overflow-y-auto'}`}>
      <div className={docked ? '' : headroom} />
      <div
        ref={scroller}
        className={
          docked
            ? '@container-[size] min-h-0 flex-1 overflow-y-auto px-2.5 [scrollbar-gutter:stable_both-edges]'
            : 'shrink-0 px-5'
        }
      >
        <div className={`mx-auto flex flex-col gap-5 py-5 ${width}`}>{children}</div>
      </div>
      <div className={`flex shrink-0 justify-center px-5 pb-4 ${docked ? 'max-h-[63%]' : ''}`}>
        <div className={`flex min-w-0 flex-1 flex-col gap-2 ${width}`}>{dock}</div>
      </div>
    </div>
  );
}
