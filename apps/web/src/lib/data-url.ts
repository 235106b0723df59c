/** A file as the text of an address: "data:image/png;base64,…". Only for what the browser can hold as one text. */
export function readDataUrl({ blob }: { blob: Blob }): Promise<string> {
  const reader = new FileReader();
  return new Promise((resolve, reject) => {
    // Of a blob that is too large, browsers give an empty text and no error.
    reader.onload = () => (reader.result ? resolve(reader.result as string) : reject(new Error('Too large')));
    reader.onerror = () => reject(reader.error);
    reader.readAsDataURL(blob);
  });
}
