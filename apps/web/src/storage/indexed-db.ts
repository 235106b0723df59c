import { reportDataLoss } from './data-loss.ts';

interface StoreAddress {
  dbName: string;
  storeName: string;
  version?: number;
}

export interface LastWriter<Value> {
  /** Stores a value of up to 1 MB although the page that calls it is going away. */
  set(input: { key: string; value: Value }): void;
  close(): void;
}

/** One object store of one database. Each operation has a connection of its own, closed when it ends. */
export class IndexedDBAdapter<Value extends object = Record<string, unknown>> {
  readonly #address: Required<StoreAddress>;

  constructor({ dbName, storeName, version = 1 }: StoreAddress) {
    this.#address = { dbName, storeName, version };
  }

  async get(key: string): Promise<Value | null> {
    return (await this.#run<Value | undefined>('readonly', (store) => store.get(key))) ?? null;
  }

  async set({ key, value }: { key: string; value: Value }): Promise<void> {
    await this.#run('readwrite', (store) => store.put({ id: key, ...value }));
  }

  async remove(key: string): Promise<void> {
    await this.#run('readwrite', (store) => store.delete(key));
  }

  list(): Promise<string[]> {
    return this.#run('readonly', (store) => store.getAllKeys() as IDBRequest<string[]>);
  }

  getAll(): Promise<Value[]> {
    return this.#run('readonly', (store) => store.getAll() as IDBRequest<Value[]>);
  }

  /** Large records lie in files of their own, and one of them that is damaged fails `getAll`. */
  async getAllReadable(): Promise<{ values: Value[]; unreadableKeys: string[] }> {
    try {
      return { values: await this.getAll(), unreadableKeys: [] };
    } catch {
      const values: Value[] = [];
      const unreadableKeys: string[] = [];
      for (const key of await this.list()) {
        await this.get(key).then(
          (value) => value && values.push(value),
          () => unreadableKeys.push(key),
        );
      }
      return { values, unreadableKeys };
    }
  }

  async clear(): Promise<void> {
    await this.#run('readwrite', (store) => store.clear());
  }

  /** A connection that stands ready, for pages that can be taken away. */
  async openLastWriter(): Promise<LastWriter<Value>> {
    const { storeName } = this.#address;
    const database = await openDatabase(this.#address);
    database.onversionchange = () => database.close();
    return {
      set({ key, value }) {
        const transaction = database.transaction(storeName, 'readwrite');
        transaction.objectStore(storeName).put({ id: key, ...value });
        transaction.commit(); // left to itself, it would be given up together with the page
      },
      close: () => database.close(),
    };
  }

  async #run<Result>(
    mode: IDBTransactionMode,
    ask: (store: IDBObjectStore) => IDBRequest<Result>,
  ): Promise<Result> {
    const database = await openDatabase(this.#address);
    try {
      return await new Promise<Result>((resolve, reject) => {
        // "strict": the bytes are on the disk, not only handed to the system, before a write counts as done.
        const transaction = database.transaction(this.#address.storeName, mode, { durability: 'strict' });
        const request = ask(transaction.objectStore(this.#address.storeName));
        // Not the request's success: a full disk shows only when the transaction commits.
        transaction.oncomplete = () => resolve(request.result);
        transaction.onabort = () => reject(transaction.error);
      });
    } finally {
      database.close(); // else a later deletion of this database waits for ever
    }
  }
}

function openDatabase({ dbName, storeName, version }: Required<StoreAddress>): Promise<IDBDatabase> {
  return new Promise((resolve, reject) => {
    const request = indexedDB.open(dbName, version);
    request.onupgradeneeded = (event) => {
      if ('dataLoss' in event && event.dataLoss === 'total') reportDataLoss(dbName);
      const { objectStoreNames } = request.result;
      if (!objectStoreNames.contains(storeName))
        request.result.createObjectStore(storeName, { keyPath: 'id' });
    };
    request.onsuccess = () => resolve(request.result);
    request.onerror = () => reject(request.error);
  });
}

/**
 * Deletes a whole database. While another window still reads it, the deletion waits; with `canFinishLater`
 * the call ends all the same, and the browser deletes the database when that window is done.
 */
export function deleteDatabase(input: { dbName: string; canFinishLater?: boolean }): Promise<void> {
  return new Promise((resolve, reject) => {
    const request = indexedDB.deleteDatabase(input.dbName);
    request.onsuccess = () => resolve();
    request.onerror = () => reject(request.error);
    if (input.canFinishLater) request.onblocked = () => resolve();
  });
}
