export interface StudioTool {
  readonly id: string;
  readonly label: string;
  readonly emoji: string;
  /** The page that the host frames. */
  readonly src: string;
}

export interface StudioToolGroup {
  readonly label: string;
  readonly items: readonly StudioTool[];
}

export const STUDIO_TOOLS: readonly StudioToolGroup[] = [
  {
    label: '만들기',
    items: [
      { id: 'text', label: '채팅', emoji: '💬', src: '/gen?embed=text' },
      { id: 'image', label: '이미지', emoji: '🖼️', src: '/gen?embed=image' },
      { id: 'video', label: '비디오', emoji: '🎬', src: '/gen?embed=video' },
      { id: 'audio', label: '오디오', emoji: '🎵', src: '/gen?embed=audio' },
    ],
  },
  {
    label: '워크플로우',
    items: [
      { id: 'canvas', label: 'Canvas', emoji: '🧩', src: '/work?embed=1' },
      { id: 'market', label: '마켓', emoji: '🛒', src: '/market?embed=1' },
    ],
  },
  { label: '편집', items: [{ id: 'edit', label: '편집기', emoji: '✂️', src: '/edit?embed=1' }] },
  {
    label: '보관함',
    items: [
      { id: 'library', label: '라이브러리', emoji: '🗂️', src: '/gen?embed=library' },
      { id: 'tools', label: '파일 도구', emoji: '🛠️', src: '/tools?embed=1' },
      { id: 'mail', label: '메시지', emoji: '✉️', src: '/mail?embed=1' },
    ],
  },
];

export const findTool = (id: string | undefined): StudioTool | undefined =>
  STUDIO_TOOLS.flatMap((group) => group.items).find((tool) => tool.id === id);
