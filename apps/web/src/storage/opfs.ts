import { generateUUID } from '../lib/uuid.ts';

/** Renames a file; it replaces one that has the new name. The DOM's types do not know it yet. */
type MovableFileHandle = FileSystemFileHandle & { move(name: string): Promise<void> };

/** One directory of the origin private file system: a file for each key. */
export class OPFSAdapter {
  readonly #directoryName: string;

  constructor(directoryName = 'media') {
    this.#directoryName = directoryName;
  }

  static isSupported(): boolean {
    return typeof globalThis.navigator?.storage?.getDirectory === 'function';
  }

  async get(key: string): Promise<File | null> {
    const directory = await this.#open();
    const handle = await orNothing(directory.getFileHandle(key));
    return handle ? handle.getFile() : null;
  }

  /** Writes beside the old file, then replaces it: whatever fails meanwhile, no half file has the key's name. */
  async set({ key, value }: { key: string; value: Blob }): Promise<void> {
    const directory = await this.#open();
    const draftName = `${key}.${generateUUID()}.part`;
    const draft = (await directory.getFileHandle(draftName, { create: true })) as MovableFileHandle;
    try {
      await write(draft, value);
      await draft.move(key);
    } catch (error) {
      await directory.removeEntry(draftName).catch(() => {});
      throw error;
    }
  }

  /** An empty file, for what is written piece by piece. */
  async create(key: string): Promise<FileSystemFileHandle> {
    return (await this.#open()).getFileHandle(key, { create: true });
  }

  async remove(key: string): Promise<void> {
    const directory = await this.#open();
    await orNothing(directory.removeEntry(key));
  }

  async list(): Promise<string[]> {
    return Array.fromAsync((await this.#open()).keys());
  }

  async clear(): Promise<void> {
    const directory = await this.#open();
    for (const name of await this.list()) await orNothing(directory.removeEntry(name, { recursive: true }));
  }

  async #open(): Promise<FileSystemDirectoryHandle> {
    const root = await navigator.storage.getDirectory();
    return root.getDirectoryHandle(this.#directoryName, { create: true });
  }
}

/** The outcome, or null when the file does not exist. */
const orNothing = <Result>(work: Promise<Result>): Promise<Result | null> =>
  work.catch((error: unknown) => {
    if (error instanceof DOMException && error.name === 'NotFoundError') return null;
    throw error;
  });

async function write(file: FileSystemFileHandle, content: Blob): Promise<void> {
  const stream = await file.createWritable();
  try {
    await stream.write(content);
    await stream.close();
  } catch (error) {
    await stream.abort().catch(() => {}); // an open stream keeps its file from being removed
    throw (await isFullDisk(error, content))
      ? new DOMException('The disk is full', 'QuotaExceededError')
      : error;
  }
}

/** When the disk fills up midway, Chromium often tells only that the reading of the content was broken off. */
async function isFullDisk(error: unknown, content: Blob): Promise<boolean> {
  if (!(error instanceof DOMException && ['NotReadableError', 'AbortError'].includes(error.name)))
    return false;
  return content
    .slice(-1)
    .arrayBuffer()
    .then(
      () => true,
      () => false,
    );
}
