/** Where pictures, texts and PDFs go that are chosen, dropped or pasted. Every failure ends in the error line. */
import { messageOf, reasonOf } from '../../../lib/api/index.ts';
import { isPdf, isPicture } from '../../../lib/base/files.ts';
import { isTextFileUrl, MOST_CHAT_IMAGES, textAttachment, urlFromDrop } from '../rules/attachments.ts';
import { accepts, placePictures } from '../rules/models.ts';
import {
  extractPdfText,
  fetchPdf,
  fetchText,
  readDocumentText,
  readImageAsDataUrl,
  readTextFile,
  renderPdfPages,
  resizeImageToJpeg,
  UNNAMED_PDF,
  UNREADABLE,
  urlToDataUrl,
} from './reading.ts';
import { change, setParams, showError, whileBusy, workspace } from './workspace.ts';

/** A PDF with less text than this is a scan. */
const LEAST_PDF_TEXT = 40;

const failWith = (otherwise: string) => (error: unknown) => showError(messageOf(error, otherwise));

export const documentFailure = (error: unknown) => `문서를 읽지 못했습니다: ${reasonOf(error)}`;

export const modelName = () => workspace().model?.name ?? '이 모델';

export const chatTakesPictures = () => accepts(workspace().model, 'images');

/** All of them, or none. */
async function attachable(sources: readonly string[]): Promise<string[]> {
  try {
    return await Promise.all(sources.map((source) => urlToDataUrl(source)));
  } catch (error) {
    failWith('파일을 첨부하지 못했습니다.')(error);
    return [];
  }
}

/** Whether they were added. */
export async function addChatImages(sources: readonly string[]): Promise<boolean> {
  if (sources.length === 0) return false;
  if (!chatTakesPictures()) {
    showError(
      `${modelName()}은 이미지를 입력으로 받지 못해요 — 모델을 바꾸거나 글·PDF(텍스트 추출)만 첨부해주세요.`,
    );
    return false;
  }
  const added = await attachable(sources);
  if (added.length === 0) return false;
  change(({ chatImages }) => ({
    error: '',
    chatImages: [...chatImages, ...added].slice(0, MOST_CHAT_IMAGES),
  }));
  return true;
}

export const attachChatText = (text: string, name: string) =>
  change({ chatDocument: textAttachment(text, name), error: '' });

async function attachScan(file: File): Promise<void> {
  if (!chatTakesPictures())
    return showError(
      `스캔 PDF 라 글자를 추출할 수 없어요 — ${modelName()}은 이미지 입력을 받지 못하니, 이미지가 되는 모델로 바꾸고 다시 첨부해주세요.`,
    );
  const { pages, total } = await renderPdfPages(file);
  const room = MOST_CHAT_IMAGES - workspace().chatImages.length;
  if (room === 0)
    return showError(
      `이미지는 ${MOST_CHAT_IMAGES}장까지라 스캔 PDF 를 넣을 자리가 없어요 — 첨부한 이미지를 지우고 다시 넣어주세요.`,
    );
  if (!(await addChatImages(pages.map((path) => `/api${path}`)))) return;
  const count = Math.min(pages.length, room);
  showError(
    total > count
      ? `스캔 PDF 라 앞 ${count}쪽을 이미지로 첨부했어요 (전체 ${total}쪽 — 나머지는 나눠서 물어보세요).`
      : `스캔 PDF 라 ${count}쪽을 이미지로 첨부했어요.`,
  );
}

const attachPdf = (file: File) =>
  whileBusy(async () => {
    showError('');
    const [text, name] = await extractPdfText(file).catch(() => ['', ''] as const);
    if (text.trim().length >= LEAST_PDF_TEXT) attachChatText(text, name || file.name || UNNAMED_PDF);
    else await attachScan(file).catch((error) => showError(`PDF 텍스트 추출 실패: ${reasonOf(error)}`));
  });

export async function attachDocumentUrl(url: string, name: string): Promise<void> {
  try {
    if (!isTextFileUrl(url)) return await attachPdf(await fetchPdf(url, name));
    const fileName = () => decodeURIComponent(new URL(url, location.href).pathname.split('/').at(-1) ?? '');
    attachChatText(await fetchText(url), name || fileName() || '문서.txt');
  } catch (error) {
    showError(documentFailure(error));
  }
}

async function attachToChat(document: File | undefined, pictures: readonly File[], link = ''): Promise<void> {
  if (document && isPdf(document)) await attachPdf(document);
  else if (document)
    attachChatText(...(await readTextFile(document, '파일은 1MB 이하만 첨부할 수 있습니다.')));
  const resized = await Promise.all(pictures.map((file) => resizeImageToJpeg(file)));
  await addChatImages(resized.length === 0 && link ? [link] : resized);
}

const firstDocument = (files: readonly File[]) => files.find((file) => !isPicture(file));

export const attachChatFiles = (files: readonly File[]) =>
  attachToChat(files.find(isPdf) ?? firstDocument(files), files.filter(isPicture)).catch(
    failWith(UNREADABLE),
  );

async function addReferenceImages(sources: readonly string[]): Promise<void> {
  const added = await attachable(sources);
  if (added.length === 0) return;
  const placed = placePictures(workspace(), added);
  if (!placed) return showError('이 모델은 이미지 입력을 지원하지 않습니다.');
  setParams(placed);
  change({ optionsOpen: true, error: '' });
}

const addReferenceFiles = async (files: readonly File[]) =>
  addReferenceImages(await Promise.all(files.map(readImageAsDataUrl)));

export function attachMediaText(text: string, name: string): void {
  if (text.trim()) change({ mediaText: textAttachment(text, name.slice(0, 40) || '글'), error: '' });
}

export const attachMediaTextFile = (file: File) =>
  (isPdf(file) ? whileBusy(() => extractPdfText(file)) : readTextFile(file)).then(
    (read) => attachMediaText(...read),
    failWith(UNREADABLE),
  );

export const attachMediaDocument = async (url: string, name: string) =>
  attachMediaText(...(await readDocumentText(url, name)));

/** A drop anywhere on the page that no option has taken. */
async function handleDrop(event: DragEvent): Promise<void> {
  const { tab } = workspace();
  if (tab === 'library' || event.defaultPrevented || !event.dataTransfer) return;
  event.preventDefault();
  const files = [...event.dataTransfer.files];
  const link = urlFromDrop(event.dataTransfer);
  try {
    if (tab === 'text') await attachToChat(firstDocument(files), files.filter(isPicture), link);
    else if (files.length > 0) await addReferenceFiles(files);
    else if (link) await addReferenceImages([link]);
  } catch (error) {
    failWith(UNREADABLE)(error);
  }
}

async function handlePaste(event: ClipboardEvent): Promise<void> {
  const pictures = [...(event.clipboardData?.files ?? [])].filter(isPicture);
  if (pictures.length === 0) return;
  event.preventDefault();
  const { tab } = workspace();
  if (tab === 'library') return;
  await (tab === 'text' ? attachToChat(undefined, pictures) : addReferenceFiles(pictures)).catch(
    failWith('이미지를 붙여넣지 못했습니다.'),
  );
}

/** Takes what is dropped or pasted anywhere in the window; gives what ends that. */
export function takeFiles(): () => void {
  const listening = new AbortController();
  const { signal } = listening;
  addEventListener('dragover', (event) => workspace().tab !== 'library' && event.preventDefault(), {
    signal,
  });
  addEventListener('drop', handleDrop, { signal });
  addEventListener('paste', handlePaste, { signal });
  return () => listening.abort();
}
