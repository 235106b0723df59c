/** The library tab: what it has loaded, and what can be done with its tiles and folders. */
import { create } from 'zustand';
import {
  doubtOf,
  type Generation,
  isUnanswered,
  type LibraryFolder,
  reasonOf,
  studioApi,
} from '../../../lib/api/index.ts';
import { openTool } from '../../../lib/host/messages.ts';
import { whileSending } from '../../../lib/host/sending.ts';
import { distinctItems, listWhole } from '../../../lib/library/whole.ts';
import { askDialog, confirmDialog } from '../../../lib/ui/dialogs.ts';
import { withoutDeleted } from '../rules/results.ts';
import { isGenerated } from '../rules/tabs.ts';
import {
  type Bundle,
  belongsTo,
  deleteQuestion,
  isToolFile,
  type LibraryTile,
  runIdOf,
  sessionsOf,
} from '../rules/tiles.ts';
import { hearDeletions, removeItem, removeWhole, tellItems } from './deletions.ts';
import { reuseGeneration } from './start.ts';

const PAGE = 24;

interface View {
  filter: string;
  query: string;
  /** Empty for all items, "inbox", or a folder's id. */
  folder: string;
}

export interface TileMenuState {
  tile: LibraryTile;
  /** In the window's pixels. */
  x: number;
  y: number;
  opener: HTMLElement;
  submenu?: 'folders';
}

interface Library extends View {
  /** Absent while the first page loads. */
  items: Generation[] | undefined;
  /** How many items further pages have repeated; they count for the next page's offset. */
  repeated: number;
  hasMore: boolean;
  loadingMore: boolean;
  folders: LibraryFolder[];
  error: string;
  menu: TileMenuState | undefined;
  sharing: LibraryTile | undefined;
}

export const useLibrary = create<Library>(() => ({
  filter: '',
  query: '',
  folder: '',
  items: undefined,
  repeated: 0,
  hasMore: false,
  loadingMore: false,
  folders: [],
  error: '',
  menu: undefined,
  sharing: undefined,
}));

const { getState: library, setState: change } = useLibrary;

/** Only the newest request for items, and for folders, may answer. */
const newest = { items: 0, folders: 0 };

/** What was under way for the list before is dropped. */
function setItems(items: Generation[] | undefined, more?: Partial<Library>): void {
  newest.items++;
  change({ items, loadingMore: false, menu: undefined, ...more });
}

async function loadPage(failure: string): Promise<void> {
  const { filter, query, folder, items = [], repeated } = library();
  const request = newest.items;
  const offset = items.length + repeated;
  try {
    const page = await studioApi.listGenerations({ modality: filter, limit: PAGE, offset, q: query, folder });
    if (request !== newest.items) return;
    const all = distinctItems([...items, ...page]);
    setItems(all, { hasMore: page.length === PAGE, repeated: offset + page.length - all.length });
  } catch (error) {
    if (request === newest.items) setItems(items, { error: `${failure}: ${reasonOf(error)}` });
  }
}

function reload(view?: Partial<View>): Promise<void> {
  setItems(undefined, { ...view, repeated: 0, hasMore: false, error: '' });
  return loadPage('불러오기 실패');
}

export async function loadMore(): Promise<void> {
  const { hasMore, loadingMore } = library();
  if (!hasMore || loadingMore) return;
  change({ loadingMore: true });
  await loadPage('더 불러오기 실패');
}

async function loadFolders(): Promise<void> {
  const request = ++newest.folders;
  try {
    const folders = await studioApi.listFolders();
    if (request === newest.folders) change({ folders });
  } catch (error) {
    if (request === newest.folders) change({ error: `폴더를 불러오지 못했어요: ${reasonOf(error)}` });
  }
}

export const loadLists = () => Promise.all([loadFolders(), reload()]);

/** Gives what closes it. */
export function openLibrary(): () => void {
  change(useLibrary.getInitialState());
  void loadLists();
  return hearDeletions(({ ids }) => {
    changeView((items) => withoutDeleted(items, ids));
    void loadFolders();
  });
}

export function showView(view: Partial<View>): void {
  if (Object.entries(view).some(([key, value]) => library()[key as keyof View] !== value)) void reload(view);
}

/** Workflows have folders of their own. */
export function setFilter(filter: string): void {
  const crosses = (filter === 'workflow') !== (library().filter === 'workflow');
  showView({ filter, ...(crosses && { folder: '' }) });
}

async function attempt(failure: string, action: () => Promise<void>): Promise<void> {
  change({ error: '' });
  try {
    await whileSending(action);
  } catch (error) {
    // It may have been done: whoever tries again should see what is there.
    if (isUnanswered(error)) await loadLists();
    change({ error: `${failure}: ${reasonOf(error)}${doubtOf(error)}` });
  }
}

function changeView(changed: (items: Generation[]) => Generation[]): void {
  const { items } = library();
  // A first page that is under way may have been listed before the change.
  if (items) setItems(changed(items));
  else void reload();
}

/** The keys of these tiles: a second press while their items are counted would ask twice. */
const deleting = new Set<string>();

export async function deleteTile(tile: LibraryTile): Promise<void> {
  if (deleting.has(tile.key)) return;
  deleting.add(tile.key);
  await attempt('삭제 실패', async () => {
    const wholes = tile.run ? [{ run: tile.run }] : tile.sessions.map((session_id) => ({ session_id }));
    // A search or a filter shows only some of the items that go.
    const count = (await Promise.all(wholes.map(listWhole))).flat().length;
    if (!(await confirmDialog(deleteQuestion(tile, count), { danger: true }))) return;
    await (wholes.length > 0 ? Promise.all(wholes.map(removeWhole)) : removeItem(tile));
    // What had been deleted before, from another computer, is shown here still.
    tellItems(library().items?.filter((item) => belongsTo(tile, item)) ?? []);
  });
  deleting.delete(tile.key);
}

/** Null is the inbox. */
export async function moveToFolder(bundle: Bundle, target: number | null): Promise<void> {
  const sessions = sessionsOf(bundle);
  if (!bundle.run && sessions.length === 0)
    return change({ error: '세션 정보가 없는 항목은 이동할 수 없습니다.' });
  await attempt('이동 실패', async () => {
    if (bundle.run) await studioApi.moveRunToFolder(bundle.run, target);
    else await Promise.all(sessions.map((session) => studioApi.moveSessionToFolder(session, target)));
    const { folder } = library();
    if (folder && folder !== String(target ?? 'inbox'))
      changeView((items) => items.filter((item) => !belongsTo(bundle, item)));
    await loadFolders();
  });
}

export async function newFolder(group: string): Promise<void> {
  const name = (await askDialog(group ? `"${group}" 그룹에 만들 폴더 이름` : '새 폴더 이름'))?.trim();
  if (!name) return;
  await attempt('폴더 생성 실패', async () => {
    await studioApi.createFolder(name, group);
    await loadFolders();
  });
}

export async function newGroup(): Promise<void> {
  const group = (await askDialog('새 폴더 그룹 이름 (예: 졸업전시)'))?.trim();
  if (group) await newFolder(group);
}

export async function deleteFolder({ id, name }: LibraryFolder): Promise<void> {
  if (
    !(await confirmDialog(`"${name}" 폴더를 삭제할까요? 안의 작업들은 받은함으로 이동합니다.`, {
      danger: true,
    }))
  )
    return;
  await attempt('폴더 삭제 실패', async () => {
    await studioApi.deleteFolder(id);
    await Promise.all([reload(library().folder === String(id) ? { folder: '' } : {}), loadFolders()]);
  });
}

export const openInNewTab = ({ url }: LibraryTile) => window.open(url, '_blank', 'noopener,noreferrer');

export function openTile(tile: LibraryTile): void {
  if (isToolFile(tile)) openInNewTab(tile);
  else if (tile.session_id && isGenerated(tile.modality))
    openTool({ app: tile.modality, rsid: tile.session_id });
  else void reuseGeneration(tile);
}

export const openInCanvas = ({ wfId, run = '' }: LibraryTile) =>
  openTool({ app: 'canvas', wf: wfId, runId: runIdOf(run) });
