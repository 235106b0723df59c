import { toast } from 'sonner';
import { waveformCache } from '../audio/waveform-cache.ts';
import { holdPage } from '../lib/hold-page.ts';
import { messageOf } from '../lib/message-of.ts';
import { loadFonts } from '../model/text/fonts.ts';
import { storageService } from '../storage/storage-service.ts';
import { videoCache } from '../storage/video-cache.ts';
import { type DisplayClock, displayClock } from './managers/playback-manager.ts';
import { renderTimelineThumbnail } from './timeline-thumbnail.ts';

/** What the managers use of the browser and of the folders beside this one. Tests hand in their own. */
export interface EditorServices {
  readonly storage: Pick<
    typeof storageService,
    | 'saveProject'
    | 'loadProject'
    | 'loadAllProjectsMetadata'
    | 'deleteProject'
    | 'changeUnclaimed'
    | 'saveMediaAsset'
    | 'loadMediaAsset'
    | 'loadAllMediaAssets'
    | 'deleteMediaAsset'
    | 'deleteProjectMedia'
    | 'forgetMediaAsset'
    | 'recallMediaAsset'
    | 'deleteForgottenMedia'
    | 'isQuotaExceededError'
    | 'ensureMigrations'
  >;
  readonly videoCache: Pick<typeof videoCache, 'clearAll' | 'clearVideo'>;
  readonly waveformCache: Pick<typeof waveformCache, 'clearAll' | 'clearSource'>;
  readonly clock: DisplayClock;
  readonly loadFonts: typeof loadFonts;
  readonly renderThumbnail: typeof renderTimelineThumbnail;
  /** Tells the user that something failed, and why; a trouble that lasts is shown until it is over. */
  readonly showError: (notice: { title: string; error?: unknown; until?: AbortSignal }) => void;
}

/** The failing operation's own words, except where the browser's would mean nothing to the user. */
function describe(error: unknown): string {
  if (error instanceof DOMException && error.name === 'QuotaExceededError') return '저장 공간이 부족해요';
  return messageOf(error, 'Please try again');
}

/** A clip is stored sooner than its medium, which is lost if the page goes before it is stored too. */
const storage: EditorServices['storage'] = {
  ...storageService,
  saveMediaAsset: (input) => holdPage(() => storageService.saveMediaAsset(input)),
  recallMediaAsset: (input) => holdPage(() => storageService.recallMediaAsset(input)),
};

export const browserServices: EditorServices = {
  storage,
  videoCache,
  waveformCache,
  clock: displayClock,
  loadFonts,
  renderThumbnail: renderTimelineThumbnail,
  showError: ({ title, error, until }) => {
    const description = describe(error);
    const lasting = { duration: Number.POSITIVE_INFINITY, closeButton: true };
    const id = toast.error(title, { description, ...(until && lasting) });
    if (!until) return;
    const over = new Promise((resolve) => until.addEventListener('abort', resolve));
    void holdPage(() => over).then(() => toast.dismiss(id));
  },
};
