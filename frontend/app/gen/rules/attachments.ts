import { draggedLine } from '../../../lib/base/files.ts';
import { isHttpUrl } from '../../../lib/base/text.ts';

export interface TextAttachment {
  name: string;
  text: string;
  /** The source was longer than `text`. */
  truncated: boolean;
}

const LONGEST_TEXT = 5000;

export const MOST_CHAT_IMAGES = 4;

export const textAttachment = (text: string, name: string): TextAttachment => ({
  name,
  text: text.slice(0, LONGEST_TEXT),
  truncated: text.length > LONGEST_TEXT,
});

export const isTextFileUrl = (url: string) => /\.txt(\?.*)?$/i.test(url);

export const isReadableDocumentUrl = (url: string) => /\.(txt|pdf)(\?.*)?$/i.test(url);

export const isAttachableUrl = (text: string): boolean =>
  /^data:(image|video|audio)\//.test(text.trim()) || isHttpUrl(text.trim());

export const isToolFilePath = (text: string) => /^(\/api)?\/tools\/file\//.test(text.trim());

/** Empty when what was dragged is no picture's address. */
export function urlFromDrop(drag: Pick<DataTransfer, 'getData'>): string {
  const line = draggedLine(drag);
  return line.startsWith('data:image/') || isToolFilePath(line) || isHttpUrl(line) ? line : '';
}
