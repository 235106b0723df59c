import { randomUUID } from 'node:crypto';
import { renameSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { writeWhole } from '../system/files.ts';
import type { ModelJob } from './job.ts';
import { bad, extOf, MODEL_EXT, SIDE_EXT, safeName } from './job-spec.ts';

const MAX_FILES = 64;
const MAX_FILE_BYTES = 4 * 1024 ** 3;

/** Only a whole file enters `in/`: an upload that fails leaves an earlier one of its name as it was. */
export async function receiveFile(
  job: ModelJob,
  postedName: string,
  body: AsyncIterable<Buffer>,
  mostBytes = MAX_FILE_BYTES,
): Promise<ModelJob['files'][number]> {
  const name = safeName(postedName);
  const others = () => job.files.filter((file) => file.name !== name);
  const demandPlace = () => {
    if (job.state !== 'new') throw bad('이미 시작한 작업에는 파일을 더 올릴 수 없습니다');
    if (![...MODEL_EXT, ...SIDE_EXT].includes(extOf(name)))
      throw bad(`올릴 수 없는 파일입니다: ${postedName.slice(0, 80)}`);
    if (others().length >= MAX_FILES) throw bad(`파일은 ${MAX_FILES}개까지입니다`);
  };

  demandPlace();
  const arriving = join(job.dir, `upload-${randomUUID()}`);
  const size = await writeWhole(body, arriving, (total) => {
    if (total > mostBytes) throw bad('파일이 너무 큽니다 (4GB 초과)');
  });
  try {
    demandPlace();
    renameSync(arriving, join(job.dir, 'in', name));
  } finally {
    rmSync(arriving, { force: true });
  }
  job.files = [...others(), { name, size }];
  return { name, size };
}
