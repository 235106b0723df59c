/** The library's items as tiles, one for a session or a workflow's run, and its folders as groups. */
import type { Generation, LibraryFolder, Room } from '../../../lib/api/index.ts';
import type { GenDragData } from '../../../lib/library/drag.ts';
import { parseNodeSessionId } from '../../../lib/runs/ids.ts';

export const LIBRARY_FILTERS = [
  { id: '', label: '전체' },
  { id: 'chat', label: '채팅' },
  { id: 'note', label: '텍스트' },
  { id: 'image', label: '이미지' },
  { id: 'video', label: '비디오' },
  { id: 'audio', label: '오디오' },
  { id: 'document', label: '문서' },
  { id: 'workflow', label: '워크플로우' },
] as const;

export const WORKFLOW_GROUP = '워크플로우';

/** The item that stands for a group of items. */
export interface LibraryTile extends Generation {
  key: string;
  /** Of the loaded items; the service may hold more. */
  count: number;
  /** The run's tag. */
  run: string | undefined;
  sessions: string[];
  /** The run's workflow; empty when it isn't known. */
  wfId: string;
  /** Of a text, the text itself. */
  url: string;
}

export const runIdOf = (tag: string) => tag.slice(1);

function groupBy<Item>(items: readonly Item[], keyOf: (item: Item) => string) {
  const groups = new Map<string, [Item, ...Item[]]>();
  for (const item of items) {
    const group = groups.get(keyOf(item));
    if (group) group.push(item);
    else groups.set(keyOf(item), [item]);
  }
  return [...groups];
}

/** Inside a folder, a run falls apart into its sessions. */
export function libraryTiles(
  items: readonly Generation[],
  folder: string,
  workflowOfRun: (runId: string) => string | undefined,
): LibraryTile[] {
  const runOf = (item: Generation) => (folder ? undefined : parseNodeSessionId(item.session_id ?? '')?.run);
  return groupBy(items, (item) => runOf(item) ?? (item.session_id || `row-${item.id}`))
    .map(([key, members]): LibraryTile => {
      const run = runOf(members[0]);
      const shown =
        (run && members.find((item) => item.modality !== 'text' && item.outputs?.length)) || members[0];
      const wfId =
        run && (members.find((item) => item.workflow_id)?.workflow_id ?? workflowOfRun(runIdOf(run)));
      const sessions = [...new Set(members.map((item) => item.session_id).filter(Boolean))];
      return {
        ...shown,
        key,
        count: members.length,
        run,
        sessions,
        wfId: wfId ?? '',
        url: shown.outputs?.[0] ?? '',
      };
    })
    .filter(({ url }) => url);
}

export const tileDragData = (tile: LibraryTile): GenDragData => ({
  modality: tile.modality,
  session_id: tile.session_id ?? '',
  id: tile.id,
  prompt: tile.prompt ?? '',
  model_id: tile.model_id ?? '',
  ...(tile.run && { run: tile.run }),
  ...(tile.sessions.length > 0 && { sessions: tile.sessions }),
  ...(tile.wfId && { wf: tile.wfId }),
});

/** A tile, or what a drag says of one. */
export type Bundle = Pick<GenDragData, 'id' | 'run' | 'sessions' | 'session_id'>;

export const sessionsOf = ({ sessions, session_id }: Bundle): string[] =>
  sessions?.length ? sessions : session_id ? [session_id] : [];

export function belongsTo(bundle: Bundle, item: Generation): boolean {
  if (bundle.run) return (item.session_id ?? '').startsWith(`${bundle.run}_`);
  const sessions = sessionsOf(bundle);
  return sessions.length > 0 ? sessions.includes(item.session_id) : item.id === bundle.id;
}

export function deleteQuestion({ run }: Bundle, count: number): string {
  if (run) return `이 워크플로우 실행(생성 ${count}건)을 모두 삭제할까요?`;
  return count > 1 ? `이 묶음(생성 ${count}건)을 모두 삭제할까요?` : '이 생성물을 삭제할까요?';
}

export const isToolFile = (item: Pick<Generation, 'session_id'>) =>
  (item.session_id ?? '').startsWith('s_tool_');

export const isPlayable = ({ modality }: Generation) => ['image', 'video', 'audio'].includes(modality);

export const editorLink = ({ url, prompt }: Pick<LibraryTile, 'url' | 'prompt'>): string => {
  // The cut may fall inside an emoji, and half of one cannot be put into an address.
  const name = (prompt || 'TAVO 생성물').slice(0, 60).replace(/\p{Surrogate}/gu, '');
  return `/editor/import?url=${encodeURIComponent(url)}&name=${encodeURIComponent(name)}`;
};

interface FolderGroup {
  name: string;
  folders: LibraryFolder[];
}

/** The unnamed group comes first. */
export const folderGroups = (folders: readonly LibraryFolder[]): FolderGroup[] =>
  groupBy(folders, (folder) => folder.group_name ?? '')
    .map(([name, members]) => ({ name, folders: members }))
    .sort((a, b) => a.name.localeCompare(b.name));

export const isWorkflowFolder = (folder: LibraryFolder) =>
  folder.group_name === WORKFLOW_GROUP || Boolean(folder.workflow_id);

export const workflowOfFolder = (folder: LibraryFolder, items: readonly Generation[]): string | undefined =>
  folder.workflow_id || items.find((item) => item.folder_id === folder.id && item.workflow_id)?.workflow_id;

export function roomName({ name, kind, members }: Room, ownId: string): string {
  if (name) return name;
  const other = members.find(({ user_id }) => user_id !== ownId);
  return kind === 'dm' ? other?.nickname || other?.user_id || 'DM' : '단톡방';
}
