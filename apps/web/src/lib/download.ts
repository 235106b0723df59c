/** Gives the address by which `hasArrived` knows the download. */
export function downloadBlob({ blob, filename }: { blob: Blob; filename: string }): string {
  const url = URL.createObjectURL(blob);
  const link = document.createElement('a');
  link.href = url;
  link.download = shortened(filename);
  document.body.append(link);
  link.click();
  link.remove();
  URL.revokeObjectURL(url);
  return url;
}

const ASK_EVERY_MS = 300;
/** One that the application does not know by then was begun in another browser. */
const BEGINS_WITHIN_MS = 5000;

/** Whether a download has arrived, once it has ended. Only the desktop application can tell: elsewhere it counts as arrived. */
export async function hasArrived(url: string): Promise<boolean> {
  const limit = Date.now() + BEGINS_WITHIN_MS;
  let state = 'unknown';
  while (state === 'running' || (state === 'unknown' && Date.now() < limit)) {
    await new Promise((resolve) => setTimeout(resolve, ASK_EVERY_MS));
    state = await fetch(`/desktop/download?${new URLSearchParams({ url })}`, { cache: 'no-store' })
      .then((answer) => answer.text())
      .catch(() => state); // asked to go, a page loses its requests, even if it stays
  }
  return state !== 'failed';
}

/** In bytes. Systems end at 255, and some count the folders in; the browser needs a few for an ending of its own. */
const LONGEST_NAME = 200;

/** A download whose name is too long would fail without a word. */
function shortened(filename: string): string {
  const [, stem = '', extension = ''] = /^(.*?)(\.\w{1,5})?$/s.exec(filename) ?? [];
  const letters = [...stem];
  while (new TextEncoder().encode(letters.join('') + extension).length > LONGEST_NAME) letters.pop();
  return letters.join('') + extension;
}
