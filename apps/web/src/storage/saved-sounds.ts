/** The sounds of the sound library that the user has marked; the library itself is on the network. */
import { IndexedDBAdapter } from './indexed-db.ts';
import { inTurn } from './turns.ts';

export interface SavedSound {
  /** Its number in the sound library. */
  readonly id: number;
  readonly name: string;
  /** The sound's author. */
  readonly username: string;
  readonly previewUrl?: string;
  readonly downloadUrl?: string;
  /** Seconds. */
  readonly duration: number;
  readonly tags: readonly string[];
  readonly license: string;
  readonly savedAt: string;
}

export interface SavedSoundsRecord {
  readonly sounds: readonly SavedSound[];
  readonly lastModified: string;
}

const KEY = 'user-sounds';
const adapter = new IndexedDBAdapter<SavedSoundsRecord>({
  dbName: 'video-editor-saved-sounds',
  storeName: 'saved-sounds',
});

const now = () => new Date().toISOString();
const emptyRecord = (): SavedSoundsRecord => ({ sounds: [], lastModified: now() });

/**
 * Changes the list, one change at a time. A failed read ends the change: taken for an empty list, it would wipe
 * the stored one.
 */
const changeSounds = (change: (sounds: readonly SavedSound[]) => readonly SavedSound[]): Promise<void> =>
  inTurn('saved-sounds', async () => {
    const { sounds } = (await adapter.get(KEY)) ?? emptyRecord();
    const changed = change(sounds);
    if (changed !== sounds) await adapter.set({ key: KEY, value: { sounds: changed, lastModified: now() } });
  });

export async function loadSavedSounds(): Promise<SavedSoundsRecord> {
  const record = await adapter.get(KEY).catch(() => null);
  return record ?? emptyRecord();
}

export async function isSoundSaved({ soundId }: { soundId: number }): Promise<boolean> {
  const { sounds } = await loadSavedSounds();
  return sounds.some(({ id }) => id === soundId);
}

export const saveSoundEffect = ({
  soundEffect,
}: {
  soundEffect: Omit<SavedSound, 'savedAt'>;
}): Promise<void> => {
  const { id, name, username, previewUrl, downloadUrl, duration, tags, license } = soundEffect;
  const sound = { id, name, username, previewUrl, downloadUrl, duration, tags, license, savedAt: now() };
  return changeSounds((sounds) => (sounds.some((one) => one.id === id) ? sounds : [...sounds, sound]));
};

export const removeSavedSound = ({ soundId }: { soundId: number }): Promise<void> =>
  changeSounds((sounds) => sounds.filter(({ id }) => id !== soundId));

export const clearSavedSounds = (): Promise<void> => inTurn('saved-sounds', () => adapter.remove(KEY));
