import { type AudioClip, collectAudioClips, soundAlike } from '../../audio/clips.ts';
import { TimelinePlayer } from '../../audio/player.ts';
import { mediaTimeToSeconds } from '../../model/time/media-time.ts';
import type { Editor } from '../editor.ts';

type HeardEditor = Pick<Editor, 'playback' | 'timeline' | 'media' | 'scenes'>;

/** Makes the timeline audible while it plays. It only listens; nothing calls it. */
export class AudioManager {
  readonly #editor: HeardEditor;
  readonly #player: TimelinePlayer;
  readonly #unsubscribers: readonly (() => void)[];
  #isSounding = false;
  #clips: readonly AudioClip[] = [];

  constructor(editor: HeardEditor) {
    const { playback, timeline, media } = editor;
    this.#editor = editor;
    this.#player = new TimelinePlayer({ volume: playback.getVolume() });
    this.#unsubscribers = [
      playback.subscribe(() => this.#followPlayback()),
      playback.onSeek(() => this.#restart()),
      timeline.subscribe(() => this.#followEdits()),
      media.subscribe(() => this.#followEdits()),
    ];
  }

  dispose(): void {
    for (const unsubscribe of this.#unsubscribers) unsubscribe();
    this.#player.dispose();
  }

  #followPlayback(): void {
    const { playback } = this.#editor;
    this.#player.setVolume(playback.getVolume());
    // While the user drags the playhead, all is silent.
    const isSounding = playback.getIsPlaying() && !playback.getIsScrubbing();
    if (isSounding === this.#isSounding) return;
    this.#isSounding = isSounding;
    this.#restart();
  }

  /** Moving a title must not interrupt the sound. */
  #followEdits(): void {
    if (this.#isSounding && this.#collect()) this.#restart();
  }

  #restart(): void {
    if (!this.#isSounding) {
      this.#player.stop();
      return;
    }
    this.#collect();
    const { playback } = this.#editor;
    const position = () => mediaTimeToSeconds({ time: playback.getCurrentTime() });
    void this.#player.start({ clips: this.#clips, position });
  }

  /** Keeps the clips as they are while they sound the same; tells whether they changed. */
  #collect(): boolean {
    const tracks = this.#editor.scenes.getActiveSceneOrNull()?.tracks;
    const mediaAssets = this.#editor.media.getAssets();
    const clips = tracks ? collectAudioClips({ tracks, mediaAssets }) : [];
    if (soundAlike(clips, this.#clips)) return false;
    this.#clips = clips;
    return true;
  }
}
