/*
 * Keeps a copy of the stored favourites in memory for the components. Changes are written to
 * storage first and the whole list is then read again, so the copy is never edited by hand. Failed
 * changes end up in the state and in a toast.
 */
import { toast } from 'sonner';
import { create } from 'zustand';
import { messageOf } from '../../../lib/message-of.ts';
import type { SavedSound } from '../../../storage/saved-sounds.ts';
import { storageService } from '../../../storage/storage-service.ts';
import type { SoundEffect } from './sound-library.ts';

interface SavedSoundsState {
  /** Null until they have been read. */
  readonly savedSounds: readonly SavedSound[] | null;
  readonly savedSoundsError: string | null;
}

/** The user's favourites, as they are stored. */
export const useSavedSoundsStore = create<SavedSoundsState>(() => ({
  savedSounds: null,
  savedSoundsError: null,
}));

const { getState: get, setState: set } = useSavedSoundsStore;

const read = async () => set({ savedSounds: (await storageService.loadSavedSounds()).sounds });

/**
 * An empty list counts as read, since an empty array is truthy. A failed read rejects to the
 * caller.
 */
export async function loadSavedSounds(): Promise<void> {
  if (!get().savedSounds) await read();
}

/**
 * The work has already begun when it arrives here; awaiting it inside the try is what catches its
 * failure. A failure of the read that follows is reported in the same way.
 */
async function change(work: Promise<void>, failure: { error: string; notice: string }): Promise<void> {
  try {
    await work;
    await read();
  } catch (error) {
    set({ savedSoundsError: messageOf(error, failure.error) });
    toast.error(failure.notice);
  }
}

/**
 * Takes the state as an argument, so it serves as a selector and with get() alike. Until the list
 * has been read, the answer is false.
 */
export const isSoundSaved = ({ savedSounds }: SavedSoundsState, soundId: number): boolean =>
  savedSounds?.some(({ id }) => id === soundId) ?? false;

/**
 * The direction comes from the copy in memory, not from storage, so a list that hasn't been read
 * leads to saving.
 */
export const toggleSavedSound = (soundEffect: SoundEffect): Promise<void> =>
  isSoundSaved(get(), soundEffect.id)
    ? change(storageService.removeSavedSound({ soundId: soundEffect.id }), {
        error: 'Failed to remove sound',
        notice: '사운드를 지우지 못했어요',
      })
    : change(storageService.saveSoundEffect({ soundEffect }), {
        error: 'Failed to save sound',
        notice: '사운드를 저장하지 못했어요',
      });

export const clearSavedSounds = (): Promise<void> =>
  change(storageService.clearSavedSounds(), {
    error: 'Failed to clear saved sounds',
    notice: '저장한 사운드를 비우지 못했어요',
  });
