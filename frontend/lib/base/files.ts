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

/**
 * Spreadsheets and notepads of Korean Windows save UTF-16 with a mark, or EUC-KR. A zero byte, or what is a letter in
 * none of them, tells a document that only its own program reads.
 */
export function decodeText(bytes: Uint8Array): string {
  const mark = bytes[0] === 0xff && bytes[1] === 0xfe ? 'utf-16le' : bytes[0] === 0xfe && 'utf-16be';
  for (const encoding of mark ? [mark] : ['utf-8', 'euc-kr']) {
    try {
      const text = new TextDecoder(encoding, { fatal: true }).decode(bytes);
      if (!text.includes('\0')) return text;
    } catch {
      // Not this one.
    }
  }
  throw new Error('글로 읽을 수 없는 파일이에요 — txt·csv·PDF 로 저장해서 넣어주세요.');
}

export async function readText(file: Blob): Promise<string> {
  const bytes = await file.arrayBuffer().catch(() => {
    throw new Error('파일을 읽지 못했습니다.');
  });
  return decodeText(new Uint8Array(bytes));
}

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
