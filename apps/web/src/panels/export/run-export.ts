import { toast } from 'sonner';
import type { Editor } from '../../editor/editor.ts';
import type { FilmScene } from '../../editor/managers/renderer-manager.ts';
import { downloadBlob, hasArrived } from '../../lib/download.ts';
import { holdPage } from '../../lib/hold-page.ts';
import { messageOf } from '../../lib/message-of.ts';
import { processMediaAssets } from '../../media/process-media-assets.ts';
import { saveToTavoLibrary } from '../../media/tavo-bridge.ts';
import type { Project } from '../../model/project/types.ts';
import { readFreeDiskBytes, STORAGE_RESERVE_BYTES } from '../../storage/quota.ts';
import { formatBytes } from './format.ts';
import { type ExportOutput, type ExportSettings, sanitizeExportName } from './settings.ts';

/** By then the browser has opened a file that it downloads; it may go on reading one that is removed. */
const DOWNLOAD_BEGINS_MS = 60_000;

/** A finished film on its way out. It belongs to the project it was made of, whatever is open by then. */
interface Film {
  readonly editor: Pick<Editor, 'media'>;
  readonly projectId: string;
  readonly file: File;
  /** Without its extension. */
  readonly stem: string;
  /** The address of a picture. */
  readonly cover: string | null;
}

interface Destination {
  readonly setting: 'toFile' | 'toMedia' | 'toLibrary';
  readonly name: string;
  /** Fails with a text for the user. */
  send(film: Film): Promise<void>;
}

const TO_FILE: Destination = { setting: 'toFile', name: '파일', send: download };
const DESTINATIONS: readonly Destination[] = [
  TO_FILE,
  { setting: 'toMedia', name: '편집기 미디어', send: addToMedia },
  { setting: 'toLibrary', name: 'TAVO 라이브러리', send: saveToLibrary },
];

async function download({ file }: Film): Promise<void> {
  const id = toast.loading('파일로 저장 중…');
  const isThere = await hasArrived(downloadBlob({ blob: file, filename: file.name }));
  toast.dismiss(id);
  if (isThere) return;
  throw new Error('영상이 파일로 저장되지 않았어요. 저장을 취소했거나 디스크 공간이 부족할 수 있어요.');
}

async function addToMedia({ editor, projectId, file, cover }: Film): Promise<void> {
  const id = toast.loading('편집기 미디어에 담는 중…');
  try {
    const assets = await processMediaAssets({ files: [file] });
    const stored = await Promise.all(
      assets.map((asset) =>
        editor.media.addMediaAsset({ projectId, asset: { ...asset, ...(cover && { thumbnailUrl: cover }) } }),
      ),
    );
    if (stored.length > 0 && stored.every(Boolean)) return;
  } catch (error) {
    console.error('The exported film could not be added to the media', error);
  } finally {
    toast.dismiss(id);
  }
  throw new Error('내보낸 영상을 편집기 미디어에 담지 못했어요.');
}

async function saveToLibrary({ file, stem, cover }: Film): Promise<void> {
  const id = toast.loading('TAVO 라이브러리에 저장 중…');
  try {
    await saveToTavoLibrary({ file, name: stem, ...(cover && { thumbnailDataUrl: cover }) });
    toast.success('라이브러리에 저장했어요 — Studio 에서 확인하세요.', { id });
  } catch (error) {
    toast.dismiss(id);
    throw error;
  }
}

/** Of a film that did not arrive, `offer` settles when it was sent again after all, or the user has let it be. */
async function deliver(film: Film, destination: Destination): Promise<{ offer?: Promise<unknown> }> {
  try {
    await destination.send(film);
    return {};
  } catch (error) {
    return { offer: offerAgain(film, destination, messageOf(error, '저장에 실패했어요.')) };
  }
}

/** It stands until the user answers: making the film anew can take hours. */
const offerAgain = (film: Film, destination: Destination, reason: string) =>
  new Promise<unknown>((resolve) => {
    const sendTo = (chosen: Destination) => () =>
      void holdPage(() => deliver(film, chosen)).then(({ offer }) => resolve(offer));
    toast.error(reason, {
      duration: Number.POSITIVE_INFINITY,
      closeButton: true,
      onDismiss: resolve,
      action: { label: '다시 시도', onClick: sendTo(destination) },
      ...(destination !== TO_FILE && { cancel: { label: '파일로 저장', onClick: sendTo(TO_FILE) } }),
    });
  });

interface ExportInput {
  readonly editor: Pick<Editor, 'project' | 'media' | 'playback'>;
  readonly project: Project;
  readonly scene: FilmScene;
  readonly settings: ExportSettings;
  readonly output: ExportOutput;
  readonly cover: string | null;
  /** What the film will take, as far as that is known before. */
  readonly bytes: number;
}

type Outcome = 'delivered' | 'incomplete' | 'failed' | 'cancelled' | 'refused';

/** Exports the open project and delivers the film; says whether all of it succeeded. */
export const runExport = (input: ExportInput): Promise<Outcome> => holdPage(() => exportAndDeliver(input));

async function exportAndDeliver(input: ExportInput): Promise<Outcome> {
  const { editor, project, scene, settings, output, cover, bytes } = input;
  const chosen = DESTINATIONS.filter(({ setting }) => settings[setting]);
  if (chosen.length === 0) {
    toast.info('어디로 보낼지 하나는 골라 주세요');
    return 'refused';
  }
  const needed = bytes * (1 + chosen.filter(({ setting }) => setting !== 'toLibrary').length);
  const free = (await readFreeDiskBytes()) - STORAGE_RESERVE_BYTES;
  if (needed > free) {
    toast.error('디스크 공간이 부족해요', {
      description: `영상을 저장하는 데 약 ${formatBytes({ bytes: needed })}가 필요한데 ${formatBytes({ bytes: free })}가 남았어요. 공간을 비우거나 화질을 낮춰 주세요.`,
    });
    return 'refused';
  }
  editor.playback.pause(); // both would draw on the same GPU
  const { format, quality, frameRate, includeAudio, audioBitrate } = settings;
  const result = await editor.project.export({
    scene,
    options: {
      ...output,
      format,
      quality: quality === 'custom' ? 'high' : quality,
      fps: frameRate === 'project' ? project.settings.fps : { numerator: Number(frameRate), denominator: 1 },
      includeAudio,
      ...(includeAudio && { audioBitrate }),
    },
  });
  if (!result.success) return result.cancelled ? 'cancelled' : 'failed';
  if (result.missingSounds) {
    toast.warning(`소리를 읽지 못해 빠진 클립이 있어요: ${result.missingSounds.join(', ')}`);
  }

  const stem = sanitizeExportName(settings);
  const film: Film = {
    editor,
    projectId: project.metadata.id,
    file: new File([result.file], `${stem}.${format}`, { type: `video/${format}` }),
    stem,
    cover,
  };
  // Side by side: a download may wait for its user to name a folder.
  const deliveries = await Promise.all(chosen.map((destination) => deliver(film, destination)));
  const offers = deliveries.flatMap(({ offer }) => offer ?? []);
  const isSettled = Promise.all(offers);
  if (offers.length === chosen.length) void holdPage(() => isSettled); // the film is nowhere else yet
  void isSettled.then(() => setTimeout(result.removeFile, DOWNLOAD_BEGINS_MS));
  if (offers.length > 0) return 'incomplete';
  toast.success(`내보냈어요 — ${chosen.map(({ name }) => name).join(' · ')}`);
  return 'delivered';
}
