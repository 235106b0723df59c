export function downloadBlob({ blob, filename }: { blob: Blob; filename: string }): void {
  const url = URL.createObjectURL(blob);
  const link = document.createElement('a');
  link.href = url;
  link.download = shortened(filename);
  document.body.append(link);
  link.click();
  link.remove();
  URL.revokeObjectURL(url);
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
