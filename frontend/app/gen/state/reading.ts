/** Files and addresses, read into what can be attached. A failure's message is for the user. */
import type { ConvertResult, PdfPages } from '../../../lib/api/index.ts';
import { fetchWhole } from '../../../lib/api/request.ts';
import { isPdf, isPicture, MEGABYTE, readAsDataUrl, readText } from '../../../lib/base/files.ts';
import { isAttachableUrl, isTextFileUrl, isToolFilePath } from '../rules/attachments.ts';

export const UNREADABLE = '파일을 읽지 못했습니다.';
export const UNNAMED_PDF = '문서.pdf';

export type TextRoute = (text: string, name: string) => void;
type NamedText = [text: string, name: string];

export async function urlToDataUrl(text: string, { fetch: get = fetchWhole, maxBytes = 8 * MEGABYTE } = {}) {
  const url = text.trim();
  if (!url) throw new Error('빈 주소입니다.');
  if (isAttachableUrl(url)) return url;
  if (!isToolFilePath(url)) throw new Error('첨부할 수 없는 주소입니다.');
  const response = await get(url);
  if (!response.ok) throw new Error(`파일을 읽지 못했습니다 (HTTP ${response.status}).`);
  const body = await response.blob();
  const inMegabytes = (bytes: number) => `${Math.round(bytes / MEGABYTE)}MB`;
  if (body.size > maxBytes)
    throw new Error(
      `파일이 너무 큽니다 (${inMegabytes(body.size)}) — ${inMegabytes(maxBytes)} 이하만 첨부할 수 있어요.`,
    );
  const dataUrl = await readAsDataUrl(body, UNREADABLE);
  if (!isAttachableUrl(dataUrl))
    throw new Error('이 파일 형식은 첨부할 수 없어요 — 서버가 종류를 알 수 없는 파일로 보냅니다.');
  return dataUrl;
}

async function decodePicture(file: Blob): Promise<HTMLImageElement> {
  const picture = new Image();
  picture.src = URL.createObjectURL(file);
  try {
    await picture.decode();
    return picture;
  } catch {
    throw new Error('이미지를 읽지 못했습니다.');
  } finally {
    URL.revokeObjectURL(picture.src);
  }
}

export async function resizeImageToJpeg(file: Blob, longestSide = 1280): Promise<string> {
  const picture = await decodePicture(file);
  const scale = Math.min(1, longestSide / Math.max(picture.width, picture.height));
  const canvas = document.createElement('canvas');
  canvas.width = Math.max(1, Math.round(picture.width * scale));
  canvas.height = Math.max(1, Math.round(picture.height * scale));
  const context = canvas.getContext('2d') as CanvasRenderingContext2D;
  // JPEG knows no transparency and would turn it black, and black writing with it.
  context.fillStyle = 'white';
  context.fillRect(0, 0, canvas.width, canvas.height);
  context.imageSmoothingQuality = 'high';
  context.drawImage(picture, 0, 0, canvas.width, canvas.height);
  return canvas.toDataURL('image/jpeg', 0.85);
}

export async function readImageAsDataUrl(file: Blob): Promise<string> {
  if (!isPicture(file)) throw new Error('이미지 파일만 첨부할 수 있습니다');
  if (file.size > 8 * MEGABYTE) throw new Error('이미지는 8MB 이하만 가능합니다');
  return readAsDataUrl(file);
}

async function fetchOk(url: string): Promise<Response> {
  const response = await fetchWhole(url);
  if (!response.ok) throw new Error(`HTTP ${response.status}`);
  return response;
}

export const fetchText = async (url: string) => (await fetchOk(url)).text();

export const fetchPdf = async (url: string, name: string) =>
  new File([await (await fetchOk(url)).blob()], name || UNNAMED_PDF, { type: 'application/pdf' });

async function runPdfTool<Reply>(tool: string, file: File): Promise<Reply> {
  const body = new FormData();
  body.append('file', file, file.name || UNNAMED_PDF);
  const response = await fetchWhole(`/api/tools/pdf/${tool}`, { method: 'POST', body });
  const reply = await response.json().catch(() => undefined);
  if (!response.ok || reply?.ok !== true) throw new Error(reply?.error || `HTTP ${response.status}`);
  return reply;
}

export async function extractPdfText(file: File): Promise<NamedText> {
  const { stored, download_name } = await runPdfTool<ConvertResult>('extract-text', file);
  return [await fetchText(`/api/tools/file/${encodeURIComponent(stored)}`), download_name];
}

export const renderPdfPages = (file: File) => runPdfTool<PdfPages>('to-pages', file);

export const readDocumentText = async (url: string, name: string): Promise<NamedText> =>
  isTextFileUrl(url) ? [await fetchText(url), name] : extractPdfText(await fetchPdf(url, name));

export async function readTextFile(
  file: File,
  tooLarge = '글 파일은 1MB 이하만 첨부할 수 있습니다.',
): Promise<NamedText> {
  if (file.size > MEGABYTE) throw new Error(tooLarge);
  return [await readText(file), file.name];
}

/** A file that was chosen for an option, or dropped on it. */
export async function readPickedFile(file: File, onPicture: (url: string) => void, onText?: TextRoute) {
  if (isPicture(file)) return onPicture(await readImageAsDataUrl(file));
  if (!onText) throw new Error('이미지 파일만 넣을 수 있습니다.');
  onText(...(await (isPdf(file) ? extractPdfText(file) : readTextFile(file))));
}
