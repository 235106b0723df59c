import { type DragEvent, type ReactNode, useState } from 'react';
import type { LibraryFolder } from '../../../../lib/api/index.ts';
import { readGenDrag, writeGenDrag } from '../../../../lib/library/drag.ts';
import { folderGroups, WORKFLOW_GROUP, workflowOfFolder } from '../../rules/tiles.ts';
import {
  deleteFolder,
  moveToFolder,
  newFolder,
  newGroup,
  showView,
  useLibrary,
} from '../../state/library.ts';

interface PlaceProps {
  /** Empty for all items, "inbox", or a folder's id. */
  selection: string;
  title?: string;
  onDragStart?: ((event: DragEvent) => void) | undefined;
  children: ReactNode;
}

/** Shows a place's items when pressed, and takes tiles that are dropped on it. */
function Place({ selection, children, ...button }: PlaceProps) {
  const selected = useLibrary((state) => state.folder === selection);
  const [over, setOver] = useState(false);
  const drops = selection && {
    onDragOver: (event: DragEvent) => {
      event.preventDefault();
      setOver(true);
    },
    onDragLeave: () => setOver(false),
    onDrop: (event: DragEvent) => {
      event.preventDefault();
      setOver(false);
      const dragged = readGenDrag(event.dataTransfer);
      if (dragged) void moveToFolder(dragged, selection === 'inbox' ? null : Number(selection));
    },
  };
  return (
    <button
      {...button}
      {...drops}
      className={`btn min-w-0 grow justify-between px-2.5 font-normal -outline-offset-2 aria-pressed:chosen ${over ? 'bg-brand/10 ring-2 ring-brand ring-inset' : ''}`}
      type="button"
      aria-pressed={selected}
      draggable={button.onDragStart !== undefined}
      onClick={() => showView({ folder: selection })}
    >
      {children}
    </button>
  );
}

function FolderRow({ folder }: { folder: LibraryFolder }) {
  const wf = useLibrary(({ items = [] }) => workflowOfFolder(folder, items));
  const dragOut = ({ dataTransfer }: DragEvent) => {
    writeGenDrag(dataTransfer, { wf, folder: folder.name });
    dataTransfer.setData('text/plain', folder.name);
    dataTransfer.effectAllowed = 'copy';
  };
  return (
    <div className="group flex max-w-64 items-center">
      <Place
        selection={String(folder.id)}
        title={`클릭하면 이 폴더 보기${wf ? ' · Canvas 로 끌면 워크플로우를 통째로 가져옵니다' : ''}`}
        onDragStart={wf ? dragOut : undefined}
      >
        <span className="truncate">{folder.name}</span>
        <span className="text-xs text-soft tabular-nums">{folder.count}</span>
      </Place>
      <button
        className="btn-small on-hover px-1.5"
        type="button"
        title="폴더 삭제"
        onClick={() => void deleteFolder(folder)}
      >
        ✕
      </button>
    </div>
  );
}

export function FolderColumn() {
  const groups = folderGroups(useLibrary((state) => state.folders)).filter(
    ({ name }) => name !== WORKFLOW_GROUP,
  );
  return (
    <nav
      className="flex w-52 shrink-0 flex-col gap-4 overflow-y-auto border-r border-line bg-panel p-3"
      aria-label="폴더"
    >
      <div className="flex flex-col gap-0.5">
        <div className="mb-1 flex items-center justify-between pl-2.5">
          <h2 className="text-sm font-semibold text-soft">폴더</h2>
          <button className="btn-small" type="button" title="새 폴더 그룹" onClick={() => void newGroup()}>
            ＋ 그룹
          </button>
        </div>
        <Place selection="">전체</Place>
        <Place selection="inbox">📥 받은함</Place>
      </div>
      {(groups.length > 0 ? groups : [{ name: '', folders: [] }]).map(({ name, folders }) => (
        <div key={name} className="flex flex-col gap-0.5">
          {name && <h3 className="truncate px-2.5 pb-1 text-xs font-semibold text-soft">{name}</h3>}
          {folders.map((folder) => (
            <FolderRow key={folder.id} folder={folder} />
          ))}
          <button
            className="btn-small justify-start px-2.5"
            type="button"
            onClick={() => void newFolder(name)}
          >
            ＋ New Folder
          </button>
        </div>
      ))}
      <p className="mt-auto px-2.5 text-xs text-soft">타일을 폴더로 드래그하면 그 작업(세션)이 이동해요.</p>
    </nav>
  );
}

/** The folders of workflows, which show under their own filter only. */
export function WorkflowBar() {
  const shown = useLibrary(({ filter }) => filter === 'workflow');
  const folders = useLibrary((state) => state.folders).filter(
    (folder) => folder.group_name === WORKFLOW_GROUP,
  );
  if (!shown || folders.length === 0) return null;
  return (
    <nav className="flex max-h-28 flex-wrap gap-1 overflow-y-auto text-sm" aria-label="워크플로우 폴더">
      <div>
        <Place selection="">전체</Place>
      </div>
      {folders.map((folder) => (
        <FolderRow key={folder.id} folder={folder} />
      ))}
    </nav>
  );
}
