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
/** After so many answers in a row the application would know a download of its own: another browser has begun this one. */
const UNKNOWN_ANSWERS = 3;

/** Whether a download has arrived, once it has ended. Only the application's own window can tell: elsewhere it counts as arrived. */
export async function hasArrived(url: string): Promise<boolean> {
  for (let unknown = 0; unknown < UNKNOWN_ANSWERS; ) {
    await new Promise((resolve) => setTimeout(resolve, ASK_EVERY_MS));
    const answer = await fetch(`/desktop/download?${new URLSearchParams({ url })}`)
      .then((response) => response.json())
      .catch(() => null); // asked to go, a page loses its requests, even if it stays
    if (answer?.state === 'arrived') return true;
    if (answer?.state === 'failed') return false;
    unknown = answer?.state === 'running' ? 0 : unknown + 1;
  }
  return true;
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
