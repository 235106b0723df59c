import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Workplace } from '../base/programs.ts';
import { ffmpeg, inspect, transcode, words } from './ffmpeg.ts';
import { IN_STEP, RAW_SOUND } from './sound.ts';
import type { Outcome } from './types.ts';

const NO_PICTURE = '이 파일에는 영상이 없어요.';
const H264 = '-c:v libx264 -preset veryfast -pix_fmt yuv420p -c:a aac -movflags +faststart';
/**
 * `V` leaves out the cover picture of a piece of music. Every frame keeps its moment, also in a screen recording; the
 * last is repeated at the end, or a still that it holds would be lost. ffmpeg chooses yuva420p for a film with an alpha
 * channel.
 */
const FRAMES = 'scale=ceil(iw/2)*2:ceil(ih/2)*2,tpad=stop=1:stop_mode=clone,format=yuv420p|yuva420p';
const FILM = `-map 0:V:0 -map 0:a:0? -vf ${FRAMES} -fps_mode vfr -enc_time_base:v 1/90000 ${IN_STEP}`;
/** A GIF's pixels are square, whatever the film's are. */
const GIF_FRAMES =
  "fps=12,scale=iw*sar:ih,setsar=1,scale='min(480,iw)':'min(480,ih)':force_original_aspect_ratio=decrease:flags=lanczos";

export const VIDEO_ARGUMENTS = {
  mp4: `${FILM} ${H264} -crf 21 -b:a 160k`,
  webm: `${FILM} -c:v libvpx-vp9 -crf 33 -b:v 0 -deadline realtime -cpu-used 6 -row-mt 1 -c:a libopus -ac 2`,
  gif: `-i palette.png -filter_complex [0:V:0]${GIF_FRAMES}[frames];[frames][1:v]paletteuse`,
};

export type VideoFormat = keyof typeof VIDEO_ARGUMENTS;

/** WebM keeps an alpha channel beside the picture, where ffmpeg's own decoders don't look. */
const ALPHA_DECODERS: Readonly<Record<string, string>> = { vp8: 'libvpx', vp9: 'libvpx-vp9' };

export async function convertVideo(input: string, format: VideoFormat, place: Workplace): Promise<Outcome> {
  const { streams, note } = await inspect(input, place);
  const transparent = streams.find(({ tags }) => tags?.alpha_mode === '1');
  const decoder = transparent && ALPHA_DECODERS[transparent.codec_name];
  const source = decoder ? `-c:v ${decoder} -i ${input}` : `-i ${input}`;
  // A pass of its own: within one, every frame would wait in memory for the palette.
  if (format === 'gif')
    await transcode(`${source} -map 0:V:0 -vf ${GIF_FRAMES},palettegen`, 'palette.png', NO_PICTURE, place);
  const bytes = await transcode(`${source} ${VIDEO_ARGUMENTS[format]}`, `out.${format}`, NO_PICTURE, place);
  const lost = decoder && format === 'mp4' ? 'MP4에는 투명함을 담을 수 없어요' : '';
  return { files: [{ bytes, extension: format }], note: [note, lost].filter(Boolean).join(' · ') };
}

interface Glide {
  /** Two PNG files of one size, with even sides. */
  readonly start: Buffer;
  readonly end: Buffer;
  readonly sound: Buffer;
  readonly seconds: number;
  readonly title: string;
}

/** An MP4 film that passes from one picture to the other. */
export async function glide({ start, end, sound, seconds, title }: Glide, place: Workplace): Promise<Buffer> {
  for (const [name, bytes] of Object.entries({ 'start.png': start, 'end.png': end, 'sound.pcm': sound }))
    await writeFile(join(place.folder, name), bytes);
  const still = `scale=out_color_matrix=bt709,format=yuv420p,loop=${seconds * 24}:1,fps=24`;
  const args = words(`
    -framerate 24 -i start.png -framerate 24 -i end.png ${RAW_SOUND} -i sound.pcm
    -filter_complex [0]${still}[a];[1]${still}[b];[a][b]xfade=smoothleft:duration=${seconds - 0.25}:offset=0.125
    -t ${seconds} ${H264} -colorspace bt709 -color_primaries bt709 -color_trc bt709`);
  return ffmpeg([...args, '-metadata', `title=${title}`], 'out.mp4', place);
}
