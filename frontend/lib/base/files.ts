export const MEGABYTE = 1024 * 1024;

export const isPicture = (file: Blob): boolean => file.type.startsWith('image/');

export const isPdf = (file: File): boolean => file.type === 'application/pdf' || /\.pdf$/i.test(file.name);

export const readAsDataUrl = (file: Blob, failure = '파일을 읽지 못했습니다') =>
  new Promise<string>((resolve, reject) => {
    const reader = new FileReader();
    reader.onload = () => resolve(String(reader.result));
    reader.onerror = () => reject(new Error(failure));
    reader.readAsDataURL(file);
  });

/** Opens the system's file chooser, anew each time, so that the same file can be chosen twice. None when cancelled. */
export const chooseFiles = (accept: string, { multiple = false } = {}) =>
  new Promise<File[]>((resolve) => {
    const input = Object.assign(document.createElement('input'), { type: 'file', accept, multiple });
    input.hidden = true;
    input.onchange = input.oncancel = () => {
      input.remove();
      resolve([...(input.files ?? [])]);
    };
    document.body.append(input);
    input.click();
  });

/** The first line of a dragged link or text that is no comment. */
export function draggedLine(drag: Pick<DataTransfer, 'getData'>): string {
  const lines = (drag.getData('text/uri-list') || drag.getData('text/plain')).split('\n');
  return lines.map((line) => line.trim()).find((line) => line && !line.startsWith('#')) ?? '';
}
