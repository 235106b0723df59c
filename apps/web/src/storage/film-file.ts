/** Where an export writes its film: on the disk, since memory ends long before the longest film does. */
import { generateUUID } from '../lib/uuid.ts';
import { OPFSAdapter } from './opfs.ts';

export interface FilmFile {
  readonly writable: FileSystemWritableFileStream;
  /** To be called once the stream is closed. */
  read(): Promise<File>;
  remove(): Promise<void>;
}

const films = new OPFSAdapter('films');
/** Held as long as the film is needed. The browser lets go of it when the page is gone. */
const lockOf = (name: string) => `film:${name}`;

export async function createFilmFile(extension: string): Promise<FilmFile> {
  await removeAbandonedFilms();
  const name = `${generateUUID()}.${extension}`;
  const isHeld = Promise.withResolvers<void>();
  const isNeeded = Promise.withResolvers<void>();
  const released = navigator.locks.request(lockOf(name), () => {
    isHeld.resolve();
    return isNeeded.promise;
  });
  await isHeld.promise;
  const handle = await films.create(name);
  const writable = await handle.createWritable();
  return {
    writable,
    read: () => handle.getFile(),
    async remove() {
      await writable.abort().catch(() => {}); // its writer has closed it, unless nothing was written
      isNeeded.resolve();
      await released;
      await removeAbandonedFilms();
    },
  };
}

/** Also those of pages that ended in the middle. What a download still reads may refuse, and goes the next time. */
export async function removeAbandonedFilms(): Promise<void> {
  for (const entry of await films.list()) {
    const name = entry.replace(/\.crswap$/, ''); // Chromium's name for what is written until the stream is closed
    await navigator.locks.request(lockOf(name), { ifAvailable: true }, async (lock) => {
      if (lock) await films.remove(entry).catch(() => {});
    });
  }
}
