const BASE_PATH = '/editor';

/** The address of a page or static file of the editor, which lives under `/editor` of its origin. */
export function withBasePath(path: string): string {
  if (!path.startsWith('/')) return `${BASE_PATH}/${path}`;
  return path.startsWith(`${BASE_PATH}/`) ? path : `${BASE_PATH}${path}`;
}
