/*
 * Copies the results of a finished job out of its folder. The number of files decides the way: a
 * single one goes to the path chosen in a save dialog, several go into a new folder within a
 * chosen one, with their subfolders kept. Either way the main file's new path is stored in the
 * job, logged and returned; a closed dialog changes nothing.
 */
import { existsSync } from 'node:fs';
import { copyFile, mkdir } from 'node:fs/promises';
import { homedir } from 'node:os';
import { basename, dirname, join } from 'node:path';
import type { AppWindow, Dialogs } from '../runtime/types.ts';
import { Refusal } from '../server/reply.ts';
import { type ModelJob, pushLog } from './job.ts';
import { EXPORT_FMT, extOf } from './job-spec.ts';

const downloads = () => join(homedir(), 'Downloads');

/** Copies a job's results to where the user says: one file as it is, several into a new folder. */
export async function saveJob(
  job: ModelJob,
  dialog: Dialogs,
  window: AppWindow | undefined,
): Promise<{ saved: string } | { canceled: true }> {
  const files = job.result?.files ?? [];
  // Of "chair.mtl" and "chair.obj" this takes the second, since mtl is no export format. Without
  // such a file the first stands in.
  const main = files.find((file) => EXPORT_FMT.includes(extOf(file))) ?? files[0];
  if (job.state !== 'done' || !job.spec || !main) throw new Refusal(409, '완료된 작업만 저장할 수 있습니다');
  const copy = (file: string, target: string) => copyFile(join(job.dir, 'out', file), target);

  if (files.length === 1) {
    const filters = [{ name: extOf(main).toUpperCase(), extensions: [extOf(main)] }];
    const defaultPath = join(downloads(), basename(main));
    const target = await dialog.showSave({ title: '수정한 3D 모델 저장', defaultPath, filters }, window);
    if (!target) return { canceled: true };
    await copy(main, target);
    job.saved = target;
  } else {
    const title = '저장할 폴더 고르기 (파일 여러 개라 새 폴더로 저장해요)';
    const chosen = await dialog.chooseFolder({ title, defaultPath: downloads() }, window);
    if (!chosen) return { canceled: true };
    // The export name has been trimmed by validateSpec to what a folder may be called.
    const folder = freePath(join(chosen, job.spec.export.name));
    for (const file of files) {
      // A result may lie in a subfolder of `out/`, which copyFile would not create.
      await mkdir(dirname(join(folder, file)), { recursive: true });
      await copy(file, join(folder, file));
    }
    job.saved = join(folder, main);
  }
  pushLog(job, 'info', `저장: ${job.saved}`);
  return { saved: job.saved };
}

/**
 * If "chair" exists, tries "chair (2)", then "chair (3)", so no earlier save is mixed with this
 * one.
 */
function freePath(wanted: string): string {
  let path = wanted;
  for (let number = 2; existsSync(path); number++) path = `${wanted} (${number})`;
  return path;
}
