import { toast } from 'sonner';
import type { Editor } from '../../editor/editor.ts';
import type { FilmScene } from '../../editor/managers/renderer-manager.ts';
import type { ExportFormat } from '../../export/types.ts';
import { downloadBlob } from '../../lib/download.ts';
import { holdPage } from '../../lib/hold-page.ts';
import { messageOf } from '../../lib/message-of.ts';
import { processMediaAssets } from '../../media/process-media-assets.ts';
import { saveToTavoLibrary } from '../../media/tavo-bridge.ts';
import type { Project } from '../../model/project/types.ts';
import { type ExportOutput, type ExportSettings, sanitizeExportName } from './settings.ts';

const getExportMimeType = ({ format }: { format: ExportFormat }) => `video/${format}`;

/** A finished film on its way out. It belongs to the project it was made of, whatever is open by then. */
interface Film {
  readonly editor: Pick<Editor, 'media'>;
  readonly projectId: string;
  readonly buffer: ArrayBuffer;
  readonly mimeType: string;
  /** Without its extension. */
  readonly stem: string;
  readonly filename: string;
  /** The address of a picture. */
  readonly cover: string | null;
}

interface Destination {
  readonly setting: 'toFile' | 'toMedia' | 'toLibrary';
  readonly name: string;
  /** Says whether the film arrived; has told the user if not. */
  send(film: Film): Promise<boolean>;
}

const DESTINATIONS: readonly Destination[] = [
  { setting: 'toFile', name: '파일', send: download },
  { setting: 'toMedia', name: '편집기 미디어', send: addToMedia },
  { setting: 'toLibrary', name: 'TAVO 라이브러리', send: saveToLibrary },
];

async function download({ buffer, mimeType, filename }: Film): Promise<boolean> {
  downloadBlob({ blob: new Blob([buffer], { type: mimeType }), filename });
  return true;
}

async function addToMedia({ editor, projectId, buffer, mimeType, filename, cover }: Film): Promise<boolean> {
  try {
    const assets = await processMediaAssets({ files: [new File([buffer], filename, { type: mimeType })] });
    const stored = await Promise.all(
      assets.map((asset) =>
        editor.media.addMediaAsset({ projectId, asset: { ...asset, ...(cover && { thumbnailUrl: cover }) } }),
      ),
    );
    if (stored.length > 0 && stored.every(Boolean)) return true;
  } catch (error) {
    console.error('The exported film could not be added to the media', error);
  }
  toast.error('내보낸 영상을 편집기 미디어에 담지 못했어요.');
  return false;
}

/** Time to find the network again: making the film anew can take much longer. */
const RETRY_MS = 60_000;

async function saveToLibrary(film: Film): Promise<boolean> {
  const { buffer, mimeType, stem, cover } = film;
  const id = toast.loading('TAVO 라이브러리에 저장 중…');
  try {
    await saveToTavoLibrary({ buffer, mimeType, name: stem, ...(cover && { thumbnailDataUrl: cover }) });
    toast.success('라이브러리에 저장했어요 — Studio 에서 확인하세요.', { id });
    return true;
  } catch (error) {
    toast.error(messageOf(error, '저장에 실패했어요.'), {
      id,
      duration: RETRY_MS,
      closeButton: true,
      action: { label: '다시 시도', onClick: () => void saveToLibrary(film) },
    });
    return false;
  }
}

interface ExportInput {
  readonly editor: Pick<Editor, 'project' | 'media' | 'playback'>;
  readonly project: Project;
  readonly scene: FilmScene;
  readonly settings: ExportSettings;
  readonly output: ExportOutput;
  readonly cover: string | null;
}

type Outcome = 'delivered' | 'incomplete' | 'failed' | 'cancelled' | 'refused';

/** Exports the open project and delivers the film; says whether all of it succeeded. */
export const runExport = (input: ExportInput): Promise<Outcome> => holdPage(() => exportAndDeliver(input));

async function exportAndDeliver(input: ExportInput): Promise<Outcome> {
  const { editor, project, scene, settings, output, cover } = input;
  const chosen = DESTINATIONS.filter(({ setting }) => settings[setting]);
  if (chosen.length === 0) {
    toast.info('어디로 보낼지 하나는 골라 주세요');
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
    buffer: result.buffer,
    mimeType: getExportMimeType({ format }),
    stem,
    filename: `${stem}.${format}`,
    cover,
  };
  let isComplete = true;
  for (const destination of chosen) {
    if (!(await destination.send(film))) isComplete = false;
  }
  if (!isComplete) return 'incomplete';
  toast.success(`내보냈어요 — ${chosen.map(({ name }) => name).join(' · ')}`);
  return 'delivered';
}
