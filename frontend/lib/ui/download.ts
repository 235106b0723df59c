import { reasonOf } from '../api/index.ts';
import { fetchWhole } from '../api/request.ts';
import { askDialog } from './dialogs.ts';

/** Not every browser has it. */
type SavePicker = (options: { suggestedName: string }) => Promise<FileSystemFileHandle>;

async function fetchBytes(url: string): Promise<Blob> {
  const response = await fetchWhole(url);
  if (!response.ok) throw new Error(`파일을 가져오지 못했습니다 (${response.status})`);
  return response.blob();
}

async function saveThroughPicker(url: string, suggestedName: string, pick: SavePicker): Promise<void> {
  const place = await pick({ suggestedName });
  const bytes = await fetchBytes(url);
  const file = await place.createWritable();
  await file.write(bytes);
  await file.close();
}

async function saveThroughLink(url: string, suggestedName: string): Promise<void> {
  const download = await askDialog('저장할 파일 이름', suggestedName);
  if (!download) return;
  const href = URL.createObjectURL(await fetchBytes(url));
  Object.assign(document.createElement('a'), { href, download }).click();
  URL.revokeObjectURL(href);
}

/** Saves a file where the user chooses. Gives the text of a failure; empty when saved or cancelled. */
export async function downloadToFile(url: string, name = 'zumble'): Promise<string> {
  const pick = (window as { showSaveFilePicker?: SavePicker }).showSaveFilePicker?.bind(window);
  try {
    await (pick ? saveThroughPicker(url, name, pick) : saveThroughLink(url, name));
    return '';
  } catch (error) {
    if (error instanceof DOMException && error.name === 'AbortError') return '';
    return `다운로드 실패: ${reasonOf(error)}`;
  }
}
