/*
 * Puts a media tab together from the workspace store. Before the first call the stage shows the
 * headline and, on tabs that have one, the model gallery; afterwards the session's records take
 * the gallery's place. The viewer lies outside the stage and shows itself when an item is chosen.
 */
import { hasGallery } from '../../rules/tabs.ts';
import { change, useWorkspace } from '../../state/workspace.ts';
import { AttachedText } from '../attached.tsx';
import { Composer, ROUND_BUTTON } from '../composer/composer.tsx';
import { Headline, Stage } from '../stage.tsx';
import { Gallery } from './gallery.tsx';
import { OptionsPanel } from './options-panel.tsx';
import { SessionRecords } from './records.tsx';
import { MediaViewer } from './viewer.tsx';

/**
 * The arrow button only flips `optionsOpen`; OptionsPanel reads it from the store itself. The
 * panel stays mounted while closed because it then still draws the error line.
 */
function Dock({ docked }: { docked: boolean }) {
  const text = useWorkspace((state) => state.mediaText);
  const open = useWorkspace((state) => state.optionsOpen);
  return (
    <>
      {text && <AttachedText text={text} onRemove={() => change({ mediaText: undefined })} />}
      <Composer docked={docked}>
        <button
          className={`${ROUND_BUTTON} text-xs`}
          type="button"
          title="상세 옵션 열기/닫기"
          aria-expanded={open}
          onClick={() => change({ optionsOpen: !open })}
        >
          {open ? '▲' : '▼'}
        </button>
      </Composer>
      <OptionsPanel />
    </>
  );
}

/** The tabs for pictures, video and sound. */
export function MediaView() {
  const tab = useWorkspace((state) => state.tab);
  const results = useWorkspace((state) => state.results);
  // A pending call counts as well as a result, so the dock moves down as soon as the call starts.
  const docked = useWorkspace((state) => state.pending !== undefined) || results.length > 0;
  return (
    <>
      <Stage
        docked={docked}
        headroom={hasGallery(tab) ? 'basis-[12%]' : 'basis-[20%]'}
        width="max-w-216"
        entries={results}
        dock={<Dock docked={docked} />}
      >
        <Headline />
        {docked ? (
          <SessionRecords results={results} />
        ) : (
          hasGallery(tab) && <Gallery video={tab === 'video'} />
        )}
      </Stage>
      <MediaViewer />
    </>
  );
}
