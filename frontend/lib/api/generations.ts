import type { Generation, LibraryFolder } from './records.ts';
import { call } from './request.ts';

const encode = encodeURIComponent;

export interface ListGenerations {
  modality?: string;
  limit?: number;
  offset?: number;
  q?: string;
  session_id?: string;
  /** A folder's id, or "inbox". */
  folder?: string;
  run?: string;
}

/** Newest first; the items of one session or run oldest first. */
const listGenerations = ({
  modality = '',
  limit = 24,
  offset = 0,
  q = '',
  session_id = '',
  folder = '',
  run = '',
}: ListGenerations = {}) =>
  call<Generation[]>(
    'GET',
    `/generations?modality=${encode(modality)}&limit=${limit}&offset=${offset}&q=${encode(q)}` +
      `&session_id=${encode(session_id)}&folder=${encode(folder)}&run=${encode(run)}`,
  );

const listFolders = () => call<LibraryFolder[]>('GET', '/generations/folders');

const createFolder = (name: string, group_name = '', workflow_id = '') =>
  call<LibraryFolder>('POST', '/generations/folders', { name, group_name, workflow_id });

/** Finds or makes a folder. A folder of another workflow is never shared: the name then gains the workflow's id. */
async function ensureFolder(name: string, group = '', workflowId = ''): Promise<number> {
  const folders = await listFolders();
  const find = (wanted: string) =>
    folders.find((folder) => folder.name === wanted && (folder.group_name ?? '') === group);
  let wanted = name;
  let found = find(wanted);
  if (workflowId && found?.workflow_id && found.workflow_id !== workflowId) {
    wanted = `${name} · ${workflowId}`.slice(0, 60);
    found = find(wanted);
  }
  if (found && (!workflowId || found.workflow_id)) return found.id;
  return (await createFolder(wanted, group, workflowId)).id;
}

export const generationsApi = {
  listGenerations,
  listFolders,
  createFolder,
  ensureFolder,
  saveNote: (text: string) => call('POST', '/generations/note', { text }),
  deleteFolder: (folderId: number) => call('DELETE', `/generations/folders/${folderId}`),
  deleteRunGenerations: (runTag: string) =>
    call('DELETE', `/generations/run/${encode(runTag)}`, undefined, { once: true }),
  moveRunToFolder: (runTag: string, folder_id: number | null) =>
    call('PATCH', `/generations/run/${encode(runTag)}/folder`, { folder_id }),
  moveSessionToFolder: (sessionId: string, folder_id: number | null) =>
    call('PATCH', `/generations/session/${encode(sessionId)}/folder`, { folder_id }),
  /** With an output's address, removes that one output and keeps the item. */
  deleteGeneration: (id: number, output = '') =>
    call('DELETE', `/generations/${id}${output && `?output=${encode(output)}`}`),
  deleteSessionGenerations: (sessionId: string) =>
    call('DELETE', `/generations/session/${encode(sessionId)}`, undefined, { once: true }),
};
