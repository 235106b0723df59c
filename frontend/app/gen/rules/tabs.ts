/** A tab's id is also the modality that it generates. */
export const GEN_TABS = {
  text: {
    label: '채팅',
    headline: '무엇이든 편하게 물어보세요.',
    placeholder: '메시지를 입력하여 대화를 시작해보세요.',
  },
  image: {
    label: '이미지',
    headline: '무엇이든 이미지로 만들어 보세요.',
    placeholder: '생성할 이미지에 대한 자세한 프롬프트를 입력하세요.',
  },
  video: {
    label: '비디오',
    headline: '무엇이든 영상으로 만들어 보세요.',
    placeholder: '생성할 영상에 대한 자세한 프롬프트를 입력하세요.',
  },
  audio: {
    label: '오디오',
    headline: '원하는 오디오를 만들어 보세요.',
    placeholder: '오디오 프롬프트를 입력하세요.',
  },
  library: { label: '라이브러리', headline: '내가 만든 모든 생성물.', placeholder: '' },
} as const;

export type Tab = keyof typeof GEN_TABS;

export const isTab = (id: string): id is Tab => Object.hasOwn(GEN_TABS, id);

/** Whether a tab generates this modality. */
export const isGenerated = (modality: string): modality is Exclude<Tab, 'library'> =>
  isTab(modality) && modality !== 'library';

/** These tabs begin with a choice among pictured models. */
export const hasGallery = (tab: Tab) => tab === 'image' || tab === 'video';

export const TYPICAL_WAIT: Partial<Record<Tab, string>> = {
  text: '보통 몇 초',
  image: '보통 10~40초',
  audio: '보통 20초~2분',
  video: '보통 1~10분',
};
