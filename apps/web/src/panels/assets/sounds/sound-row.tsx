import { Heart, Pause, Play, Plus } from 'lucide-react';
import { useEditor } from '../../../editor/use-editor.ts';
import { cn } from '../../../lib/cn.ts';
import { Button } from '../../../ui/button.tsx';
import { addSoundToTimeline } from './add-sound.ts';
import { isSoundSaved, toggleSavedSound, useSavedSoundsStore } from './saved-sounds-store.ts';
import type { SoundEffect } from './sound-library.ts';
import type { SoundPreview } from './use-sound-preview.ts';

function SoundRow({ sound, preview }: { sound: SoundEffect; preview: SoundPreview }) {
  const editor = useEditor();
  const isSaved = useSavedSoundsStore((state) => isSoundSaved(state, sound.id));
  const isPlaying = preview.playingId === sound.id;
  const Icon = isPlaying ? Pause : Play;
  return (
    <li className="flex items-center rounded-md pr-1 hover:bg-accent/60">
      <button
        type="button"
        aria-pressed={isPlaying}
        className="flex min-w-0 grow cursor-pointer items-center gap-2.5 rounded-md p-1.5 text-left outline-none focus-visible:ring-2 focus-visible:ring-ring"
        onClick={() => preview.toggle(sound)}
      >
        <span
          className={cn(
            'flex size-10 shrink-0 items-center justify-center rounded-md bg-muted',
            isPlaying && 'text-primary',
          )}
        >
          <Icon className="size-4" />
        </span>
        <span className="min-w-0">
          <span className="block truncate text-sm">{sound.name}</span>
          <span className="block truncate text-muted-foreground text-xs">{sound.username}</span>
        </span>
      </button>
      <Button
        variant="text"
        size="icon"
        className="size-7 text-muted-foreground"
        title="타임라인에 추가"
        onClick={() => void addSoundToTimeline({ editor, sound })}
      >
        <Plus className="size-4" />
      </Button>
      <Button
        variant="text"
        size="icon"
        className="size-7 text-muted-foreground"
        title={isSaved ? '저장 취소' : '효과음 저장'}
        onClick={() => void toggleSavedSound(sound)}
      >
        <Heart className={cn('size-4', isSaved && 'fill-current text-red-500')} />
      </Button>
    </li>
  );
}

export const SoundRows = ({ sounds, preview }: { sounds: readonly SoundEffect[]; preview: SoundPreview }) => (
  <ul>
    {sounds.map((sound) => (
      <SoundRow key={sound.id} sound={sound} preview={preview} />
    ))}
  </ul>
);

export const ListNote = ({ children }: { children: string }) => (
  <p className="px-1.5 py-3 text-muted-foreground text-sm">{children}</p>
);
