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

const UTF_16_MARKS: Readonly<Record<string, string>> = { '255,254': 'utf-16le', '254,255': 'utf-16be' };

/**
 * Spreadsheets and notepads of Korean Windows save UTF-16 with a mark, or EUC-KR. A zero byte, or what is a letter in
 * none of them, tells a document that only its own program reads.
 */
export async function readText(file: Blob): Promise<string> {
  const bytes = await file.arrayBuffer().then(
    (buffer) => new Uint8Array(buffer),
    () => Promise.reject(new Error('파일을 읽지 못했습니다.')),
  );
  if (bytes.length === 0) throw new Error('빈 파일이에요 — 넣을 글이 없습니다.');
  const marked = UTF_16_MARKS[String(bytes.subarray(0, 2))];
  for (const encoding of marked ? [marked] : ['utf-8', 'euc-kr']) {
    try {
      const text = new TextDecoder(encoding, { fatal: true }).decode(bytes);
      if (!text.includes('\0')) return text;
    } catch {
      // Not this one.
    }
  }
  throw new Error('글로 읽을 수 없는 파일이에요 — txt·csv·PDF 로 저장해서 넣어주세요.');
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
