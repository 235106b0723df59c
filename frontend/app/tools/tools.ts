export interface ConvertTool {
  readonly id: string;
  readonly name: string;
  readonly desc: string;
  /** Below "/api". */
  readonly path: string;
  /** As a file chooser takes it. */
  readonly accept: string;
  /** Fields that are sent with the files. */
  readonly form?: Readonly<Record<string, string>>;
  readonly multiple?: boolean;
  readonly min?: number;
}

interface ConvertToolGroup {
  readonly title: string;
  readonly icon: string;
  readonly items: readonly ConvertTool[];
}

const converter =
  (prefix: string, kind: string, accept: string) =>
  (format: string, name: string, desc: string): ConvertTool => ({
    id: `${prefix}-${format}`,
    name,
    desc,
    path: `/tools/${kind}/convert`,
    accept,
    form: { format },
  });

const image = converter('img', 'image', 'image/*');
const video = converter('vid', 'video', 'video/*');
const audio = converter('aud', 'audio', 'audio/*,video/*');
const pdf = (id: string, path: string, name: string, desc: string): ConvertTool => ({
  id: `pdf-${id}`,
  name,
  desc,
  path: `/tools/pdf/${path}`,
  accept: '.pdf',
});

export const CONVERT_TOOLS: readonly ConvertToolGroup[] = [
  {
    title: '이미지 변환',
    icon: '🖼️',
    items: [
      image('jpg', 'JPG로 변환', 'PNG·WEBP → JPG (투명 영역은 흰색 처리)'),
      image('png', 'PNG로 변환', '투명도를 유지한 무손실 이미지로'),
      image('webp', 'WEBP로 변환', '용량이 작은 웹용 이미지로'),
    ],
  },
  {
    title: '영상 변환',
    icon: '🎬',
    items: [
      video('mp4', 'MP4로 변환', 'MOV·AVI·MKV·WEBM → MP4 (H.264)'),
      video('gif', 'GIF로 변환', '영상을 움직이는 GIF로 (화질 최적화)'),
      video('webm', 'WEBM으로 변환', '용량이 작은 웹용 영상으로'),
    ],
  },
  {
    title: '오디오 변환',
    icon: '🎵',
    items: [
      audio('mp3', 'MP3로 변환', 'WAV·M4A → MP3 (영상의 소리도 추출)'),
      audio('wav', 'WAV로 변환', '무손실 PCM 오디오로'),
      audio('m4a', 'M4A로 변환', '용량 작은 AAC 오디오로'),
    ],
  },
  {
    title: 'PDF 도구',
    icon: '📄',
    items: [
      pdf('jpg', 'to-jpg', 'PDF → JPG', '페이지마다 이미지로 (여러 장은 ZIP)'),
      pdf('compress', 'compress', 'PDF 압축', '용량을 줄여 가볍게'),
      { ...pdf('merge', 'merge', 'PDF 병합', '여러 PDF를 하나로 (고른 순서대로)'), multiple: true, min: 2 },
      pdf('split', 'split', 'PDF 분할', '페이지별 개별 PDF로 (ZIP)'),
      pdf('text', 'extract-text', 'PDF 텍스트 추출', '문서의 글자를 TXT 파일로'),
      pdf('images', 'extract-images', 'PDF 이미지 추출', '문서에 박힌 이미지를 원본째로 (ZIP)'),
    ],
  },
];
