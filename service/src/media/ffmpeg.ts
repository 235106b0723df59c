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

/** What opens a file that a caller sent. */
const OPENING = `-protocol_whitelist file -format_whitelist ${CONTAINERS}`;

/** Says of a file that a caller sent why ffmpeg gave up on it. `lacking` is for a stream that isn't there. */
function refuseFile(error: unknown, lacking = ''): never {
  if (!(error instanceof ProgramFailure)) throw error;
  return refuse(
    400,
    /matches no streams/.test(error.message)
      ? lacking
      : '파일을 읽을 수 없어요 — 손상됐거나 지원하지 않는 형식이에요.',
  );
}

/** Converts a file that a caller sent: `args` begin with its "-i". */
export const transcode = (args: string, output: string, lacking: string, place: Workplace): Promise<Buffer> =>
  ffmpeg(words(`${OPENING} ${args}`), output, place).catch((error) => refuseFile(error, lacking));

interface Stream {
  readonly codec_name: string;
  readonly tags?: { readonly alpha_mode?: string };
}

/** Of a file that was cut off, ffmpeg converts what is there and reports a success. */
const CUT_OFF = /Packet corrupt|ended prematurely|filesize and duration do not match/;

/** Reads a file that a caller sent to its end, without decoding it. */
export async function inspect(
  input: string,
  place: Workplace,
): Promise<{ streams: readonly Stream[]; note: string }> {
  const args = `-v warning ${OPENING} -count_packets -show_entries stream=codec_name:stream_tags=alpha_mode -of json ${input}`;
  const { printed, complaints } = await runProgram('ffprobe', words(args), place).catch(refuseFile);
  return {
    streams: JSON.parse(printed).streams,
    note: CUT_OFF.test(complaints) ? '파일이 손상됐거나 도중에 끊겨서, 읽을 수 있는 부분만 담았어요' : '',
  };
}
