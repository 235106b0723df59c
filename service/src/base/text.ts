/** The text's beginning, never ending on half a character. */
export const cut = (text: string, length: number): string =>
  text.length > length ? text.slice(0, length).replace(/[\ud800-\udbff]$/, '') : text;

export const abridged = (text: string, length: number): string =>
  text.length > length ? `${cut(text, length)}…` : text;
