import { create } from 'zustand';
import { messageOf, reasonOf, studioApi } from '../../lib/api/index.ts';
import { fetchWhole } from '../../lib/api/request.ts';
import { chooseFiles, draggedLine } from '../../lib/base/files.ts';
import { tellHost } from '../../lib/host/messages.ts';
import { whileSending } from '../../lib/host/sending.ts';
import { downloadToFile } from '../../lib/ui/download.ts';
import { acceptsFile, isAddress, kindOfName, lastSegment } from './rules.ts';
import type { ConvertTool } from './tools.ts';

export interface ToolResultEntry {
  readonly name: string;
  readonly note: string;
  readonly url: string;
  readonly kind: string;
}

interface ToolsState {
  readonly tool?: ConvertTool;
  readonly files: readonly File[];
  /** An address that the library has handed over; it is imported for every tool that is chosen. */
  readonly pending: string;
  readonly busy: boolean;
  readonly error: string;
  /** Newest first. */
  readonly results: readonly ToolResultEntry[];
}

export const useTools = create<ToolsState>(() => ({
  files: [],
  pending: '',
  busy: false,
  error: '',
  results: [],
}));
const { getState: state, setState: change } = useTools;

useTools.subscribe(({ files }) => {
  const words = files.map(({ name }) => name).join(', ');
  tellHost({ type: 'qd:dirty', dirty: files.length > 0, words });
});

const newChoice = () => ({ imports: Promise.resolve() });

/** An import that was begun under an earlier one is dropped. */
let choice = newChoice();

const refusal = (tool: ConvertTool, name: string) => `${tool.name}가 받지 않는 파일입니다 (${name})`;

export function takePendingSource(search: string): void {
  const source = (new URLSearchParams(search).get('src') ?? '').slice(0, 1500);
  if (isAddress(source)) change({ pending: source });
}

function setFiles(files: readonly File[]): void {
  choice = newChoice();
  change({ files });
}

export const clearFiles = () => setFiles([]);
export const clearResults = () => change({ results: [] });

export function selectTool(tool: ConvertTool): void {
  if (tool === state().tool) return;
  clearFiles();
  change({ tool, error: '' });
  void importAddress(state().pending);
}

export function takeFiles(given: readonly File[]): void {
  const { tool } = state();
  const [first] = given;
  if (!tool || !first) return;
  const accepted = given.filter(({ name, type }) => acceptsFile(tool.accept, name, type));
  if (accepted.length === 0) return void change({ pending: '', error: refusal(tool, first.name) });
  const refused = given.length - accepted.length;
  setFiles(tool.multiple ? accepted : accepted.slice(0, 1));
  change({ pending: '', error: refused > 0 ? `${refused}개는 이 도구가 받지 않아 제외했습니다` : '' });
}

export const chooseFromComputer = async ({ accept, multiple }: ConvertTool) =>
  takeFiles(await chooseFiles(accept, { multiple }));

async function fetchFile(address: string): Promise<File> {
  const response = await fetchWhole(address);
  if (!response.ok) throw new Error(String(response.status));
  const name = (decodeURIComponent(lastSegment(address)) || 'file').slice(0, 80);
  return new File([await response.blob()], name, {
    type: response.headers.get('Content-Type') ?? 'application/octet-stream',
  });
}

/** After the imports that were asked for before it, so that the files stand in the order in which they were chosen. */
async function takeFrom(address: string, tool: ConvertTool, mine: typeof choice): Promise<void> {
  const [fetched] = await Promise.allSettled([fetchFile(address), mine.imports]);
  if (mine !== choice) return;
  if (fetched.status === 'rejected')
    return change({ error: `라이브러리에서 가져오지 못했습니다: ${reasonOf(fetched.reason)}` });
  const file = fetched.value;
  if (!acceptsFile(tool.accept, file.name, file.type)) return change({ error: refusal(tool, file.name) });
  change({ files: tool.multiple ? [...state().files, file] : [file] });
}

export async function importAddress(address: string): Promise<void> {
  const { tool } = state();
  if (!tool || !address) return;
  change({ error: '' });
  // Where there is room for one file only, the one asked for last holds.
  if (!tool.multiple) choice = newChoice();
  choice.imports = takeFrom(address, tool, choice);
  await choice.imports;
}

/** Takes dropped files or a dropped address; `card` is the tool that they were dropped on. */
export function takeDrop(drop: DataTransfer, card?: ConvertTool): void {
  const files = [...drop.files];
  const line = draggedLine(drop);
  const address = files.length === 0 && isAddress(line) ? line : '';
  if (address || (card && files.length > 0)) change({ pending: '' });
  if (card) selectTool(card);
  takeFiles(files);
  void importAddress(address);
}

async function convert({ tool, files }: ToolsState): Promise<void> {
  if (!tool || files.length === 0) return;
  if (files.length < (tool.min ?? 1)) return change({ error: `${tool.min}개 이상 골라 주세요.` });
  const form = new FormData();
  for (const file of files) form.append('file', file);
  for (const [field, value] of Object.entries(tool.form ?? {})) form.append(field, value);
  try {
    const { download_name, download_url, note } = await studioApi.runConvertTool(tool.path, form);
    const name = download_name || '결과';
    change((now) => ({
      results: [
        { name, note: note ?? '', url: `/api${download_url}`, kind: kindOfName(name) },
        ...now.results,
      ],
      files: now.files.filter((file) => !files.includes(file)),
    }));
  } catch (error) {
    change({ error: messageOf(error, '변환에 실패했습니다.') });
  }
}

export async function runTool(): Promise<void> {
  const { tool, files, busy } = state();
  if (busy || !tool || files.length === 0) return;
  change({ busy: true, error: '' });
  await whileSending(async (end) => {
    await choice.imports;
    // Without a file that could not be had, the result would not be the one asked for.
    if (!state().error) await convert(state());
    change({ busy: false });
    end(state().error);
  });
}

export async function download({ url, name }: ToolResultEntry): Promise<void> {
  const error = await downloadToFile(url, name);
  if (error) change({ error });
}
