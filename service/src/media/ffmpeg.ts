import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { ProgramFailure, runProgram, type Workplace } from '../base/programs.ts';
import { refuse } from '../base/refusal.ts';

/** Containers only. A playlist posing as a film would have other files of this machine read. */
const CONTAINERS =
  'mov,matroska,avi,mpegts,mpeg,flv,asf,ogg,gif,mp3,wav,flac,aac,aiff,ac3,eac3,amr,caf,au,w64,mxf';

/** Arguments as they would be typed. None of ours holds a blank. */
export const words = (line: string): string[] => line.trim().split(/\s+/);

/** Runs ffmpeg and gives the file that it wrote. */
export async function ffmpeg(args: readonly string[], output: string, place: Workplace): Promise<Buffer> {
  await runProgram('ffmpeg', [...words('-nostdin -v error -abort_on empty_output'), ...args, output], place);
  return readFile(join(place.folder, output));
}

/** The same for a file that a caller sent. `lacking` is said when it has no stream of the kind that is mapped. */
export async function transcode(
  input: string,
  args: string,
  output: string,
  lacking: string,
  place: Workplace,
): Promise<Buffer> {
  try {
    return await ffmpeg(
      words(`-protocol_whitelist file -format_whitelist ${CONTAINERS} -i ${input} ${args}`),
      output,
      place,
    );
  } catch (error) {
    if (!(error instanceof ProgramFailure)) throw error;
    return refuse(
      400,
      /matches no streams/.test(error.message)
        ? lacking
        : '파일을 읽을 수 없어요 — 손상됐거나 지원하지 않는 형식이에요.',
    );
  }
}
