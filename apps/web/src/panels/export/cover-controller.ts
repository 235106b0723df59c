import { toast } from 'sonner';
import type { Editor } from '../../editor/editor.ts';
import type { FilmScene } from '../../editor/managers/renderer-manager.ts';
import { Observable } from '../../editor/observable.ts';
import { readDataUrl } from '../../lib/data-url.ts';
import { twoDisplayFrames } from '../../lib/display-frames.ts';
import { mediaTimeFromSeconds, mediaTimeToSeconds } from '../../model/time/media-time.ts';

const WIDEST = 960;

export interface Cover {
  /** Where the slider stands. */
  readonly seconds: number;
  /** The address of the picture's data. */
  readonly picture: string | null;
  readonly isUploaded: boolean;
  readonly isDrawing: boolean;
}

/** Makes the picture that stands for a film. Only the latest wish counts: an older frame that comes late is dropped. */
export class CoverController extends Observable {
  #cover: Cover = { seconds: 0, picture: null, isUploaded: false, isDrawing: false };
  readonly #editor: Pick<Editor, 'renderer' | 'playback'>;
  readonly #scene: FilmScene;
  #wish = 0;

  constructor(editor: Pick<Editor, 'renderer' | 'playback'>, scene: FilmScene) {
    super();
    this.#editor = editor;
    this.#scene = scene;
  }

  readonly getCover = (): Cover => this.#cover;

  /** Moves the slider; a frame is drawn only where it is released. */
  readonly aim = (seconds: number): void => this.#show({ ...this.#cover, seconds });

  readonly drawPlayhead = (): Promise<void> =>
    this.drawFrame(mediaTimeToSeconds({ time: this.#editor.playback.getCurrentTime() }));

  readonly drawFrame = async (seconds: number): Promise<void> => {
    const wish = ++this.#wish;
    this.#show({ ...this.#cover, seconds, isDrawing: true });
    await twoDisplayFrames(); // the dialog opens at once
    if (wish !== this.#wish) return;
    const time = mediaTimeFromSeconds({ seconds });
    const frame = await this.#editor.renderer.renderFrameDataUrl({
      time,
      maxWidth: WIDEST,
      scene: this.#scene,
    });
    if (wish !== this.#wish) return;
    const picture = frame.success ? frame.dataUrl : null;
    this.#show({ ...this.#cover, picture, isUploaded: false, isDrawing: false });
  };

  async upload({ file }: { file: File }): Promise<void> {
    if (!file.type.startsWith('image/')) {
      toast.info('이미지 파일만 커버로 쓸 수 있어요');
      return;
    }
    const picture = await readDataUrl({ blob: file }).catch(() => null);
    if (!picture) {
      toast.error('이미지를 읽지 못했어요');
      return;
    }
    this.#wish++;
    this.#show({ ...this.#cover, picture, isUploaded: true, isDrawing: false });
  }

  #show(cover: Cover): void {
    this.#cover = cover;
    this.notify();
  }
}
