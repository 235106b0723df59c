import { toast } from 'sonner';
import type { Editor } from '../../editor/editor.ts';
import type { FilmScene } from '../../editor/managers/renderer-manager.ts';
import { holdPage } from '../../lib/hold-page.ts';
import type { Project } from '../../model/project/types.ts';
import { readFreeDiskBytes, STORAGE_RESERVE_BYTES } from '../../storage/quota.ts';
import { DESTINATIONS, type Film } from './destinations.ts';
import { FilmDelivery } from './film-delivery.ts';
import { formatBytes } from './format.ts';
import { type ExportOutput, type ExportSettings, sanitizeExportName } from './settings.ts';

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
  const delivery = new FilmDelivery(film, result.removeFile);
  // Side by side: a download may wait for its user to name a folder.
  const arrivals = await Promise.all(chosen.map((destination) => delivery.send(destination)));
  if (arrivals.includes(false)) return 'incomplete';
  toast.success(`내보냈어요 — ${chosen.map(({ name }) => name).join(' · ')}`);
  return 'delivered';
}
