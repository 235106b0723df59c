import { toast } from 'sonner';
import { holdPage } from '../../lib/hold-page.ts';
import { messageOf } from '../../lib/message-of.ts';
import { type Destination, type Film, TO_FILE } from './destinations.ts';

/** Another browser than the application's own doesn't tell when it has opened a file that it downloads. */
const DOWNLOAD_BEGINS_MS = 60_000;

/**
 * Brings a finished film to its destinations. To each it is
 *
 *     sending --there--> done
 *        ^ |
 *        | '--failed--> offered --let be--> done
 *        '--another try--'
 *
 * The page is held while the film is being sent, and while it is offered and nowhere yet: making it anew can take
 * hours. Once nothing is sent or offered any more, its file is removed.
 */
export class FilmDelivery {
  readonly #film: Film;
  readonly #removeFile: () => void;
  #sending = 0;
  #offered = 0;
  #isSomewhere = false;
  #letPageGo: (() => void) | null = null;

  constructor(film: Film, removeFile: () => void) {
    this.#film = film;
    this.#removeFile = removeFile;
  }

  /** Says whether the film is there; if not, it is offered to the user again. */
  async send(destination: Destination): Promise<boolean> {
    this.#sending++;
    this.#update();
    try {
      await destination.send(this.#film);
      this.#isSomewhere = true;
      return true;
    } catch (error) {
      void this.#offer(destination, messageOf(error, '저장에 실패했어요.'));
      return false;
    } finally {
      this.#sending--;
      this.#update();
    }
  }

  async #offer(refused: Destination, reason: string): Promise<void> {
    this.#offered++;
    const destination = await askWhereTo(refused, reason);
    this.#offered--;
    if (!destination) this.#update();
    else if (await this.send(destination)) toast.success(`내보냈어요 — ${destination.name}`);
  }

  #update(): void {
    if (this.#sending > 0 || (this.#offered > 0 && !this.#isSomewhere)) this.#letPageGo ??= hold();
    else {
      this.#letPageGo?.();
      this.#letPageGo = null;
    }
    if (this.#sending + this.#offered === 0) setTimeout(this.#removeFile, DOWNLOAD_BEGINS_MS);
  }
}

function hold(): () => void {
  const { promise, resolve } = Promise.withResolvers<void>();
  void holdPage(() => promise);
  return resolve;
}

/** Stands until the user answers; there is no destination when the film is let be. */
const askWhereTo = (refused: Destination, reason: string) =>
  new Promise<Destination | undefined>((resolve) => {
    toast.error(reason, {
      duration: Number.POSITIVE_INFINITY,
      closeButton: true,
      onDismiss: () => resolve(undefined),
      action: { label: '다시 시도', onClick: () => resolve(refused) },
      ...(refused !== TO_FILE && { cancel: { label: '파일로 저장', onClick: () => resolve(TO_FILE) } }),
    });
  });
