import { useCallback, useRef, useState } from 'react';
import { LEAVE_EVENT } from '../../../lib/host-contract.ts';
import type { SoundEffect } from './sound-library.ts';

export interface SoundPreview {
  readonly playingId: number | null;
  /** Plays a sound in place of any other, or pauses it. */
  readonly toggle: (sound: SoundEffect) => void;
  readonly stop: () => void;
}

export function useSoundPreview(): SoundPreview {
  const [playingId, setPlayingId] = useState<number | null>(null);
  const player = useRef<HTMLAudioElement | null>(null);
  const stop = useCallback(() => {
    player.current?.pause();
    player.current = null;
    setPlayingId(null);
  }, []);
  const toggle = ({ id, previewUrl }: SoundEffect) => {
    stop();
    if (id === playingId || !previewUrl) return;
    const audio = new Audio(previewUrl);
    // A sound that was stopped while it loaded fails after the next one has begun.
    const end = () => {
      window.removeEventListener(LEAVE_EVENT, end);
      if (player.current === audio) stop();
    };
    audio.onpause = end; // also when it has played to its end
    audio.onerror = end;
    window.addEventListener(LEAVE_EVENT, end);
    audio.play().catch(end);
    player.current = audio;
    setPlayingId(id);
  };
  return { playingId, toggle, stop };
}
