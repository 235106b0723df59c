/*
 * Shows the saved sounds from the store: a note while they are missing, a hint when there are
 * none, or else a count, a button to clear them and the rows. It starts no read itself, so the
 * loading note stays until the store has been filled. Removing or clearing changes the store, and
 * the list follows from there.
 */
import { Heart } from 'lucide-react';
import { Button } from '../../../ui/button.tsx';
import { ConfirmDialog } from '../../../ui/confirm-dialog.tsx';
import { clearSavedSounds, useSavedSoundsStore } from './saved-sounds-store.ts';
import { ListNote, SoundRows } from './sound-row.tsx';
import { useSoundPreview } from './use-sound-preview.ts';

export function SavedSoundsList() {
  const { savedSounds: sounds, savedSoundsError: error } = useSavedSoundsStore();
  const preview = useSoundPreview();
  // Null means not read yet, which is different from an empty list; that case comes next.
  if (error || !sounds) {
    return (
      <div className="px-1.5">
        <ListNote>{error ? `Error: ${error}` : 'Loading saved sounds...'}</ListNote>
      </div>
    );
  }
  // Handled before the header, so clearing is offered only when there is something to clear.
  if (sounds.length === 0) {
    return (
      <div className="m-auto flex flex-col items-center gap-2 p-4 text-center">
        <Heart className="size-8 text-muted-foreground" strokeWidth={1.5} />
        <p className="font-medium text-sm">저장한 사운드가 없어요</p>
        <p className="text-muted-foreground text-xs">Click the heart icon on any sound to save it here</p>
      </div>
    );
  }
  // Clearing runs after the dialog is confirmed. The store then reads its list again, and an empty
  // result leads to the hint above.
  return (
    <>
      <div className="flex items-center justify-between gap-2 p-3 text-muted-foreground text-sm">
        <span className="truncate">{`${sounds.length} saved ${sounds.length === 1 ? 'sound' : 'sounds'}`}</span>
        <ConfirmDialog
          trigger={
            <Button variant="ghost" size="sm">
              모두 지우기
            </Button>
          }
          title="저장한 효과음을 모두 지울까요?"
          text={`저장한 효과음 ${sounds.length}개가 모두 삭제됩니다. 되돌릴 수 없어요.`}
          cancelText="취소"
          confirmText="Clear all sounds"
          onConfirm={clearSavedSounds}
        />
      </div>
      <div className="min-h-0 grow overflow-y-auto px-1.5 pb-2">
        <SoundRows sounds={sounds} preview={preview} />
      </div>
    </>
  );
}
