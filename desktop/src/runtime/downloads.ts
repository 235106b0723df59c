export type DownloadState = 'running' | 'arrived' | 'failed';

const states = new Map<string, DownloadState>();

/** What became of the latest download from an address; undefined where no window of the application has begun one. */
export const downloadState = (url: string): DownloadState | undefined => states.get(url);

export function noteDownload(url: string, state: DownloadState): void {
  if (!url.startsWith('data:')) states.set(url, state); // such an address holds its whole file
}
