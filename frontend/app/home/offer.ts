export const PRODUCTS = [
  {
    emoji: '🧪',
    name: 'Studio',
    description: '채팅·이미지·비디오·오디오 생성과 Canvas 워크플로우 — 20+ AI 모델',
  },
  {
    emoji: '✂️',
    name: 'Edit',
    description: '타임라인 영상 편집(Framora 기반) — 생성한 영상을 바로 이어서 편집',
  },
  { emoji: '🕸️', name: 'Comfy', description: '노드 기반 고급 파이프라인 (베타 준비 중)' },
];

export const PLANS = [
  {
    name: '파일럿',
    description: '도입 검토용 체험',
    points: ['소규모 인원 계정', '기본 크레딧 제공', '이메일 지원'],
  },
  {
    name: '팀',
    description: '부서·학급 단위 운영',
    points: ['구성원 계정 관리', '월 크레딧 풀 + 사용 리포트', '우선 지원'],
    favourite: true,
  },
  {
    name: '엔터프라이즈',
    description: '전사·학교 전체 도입',
    points: ['맞춤 크레딧·정산(인보이스)', '전용 온보딩·교육', '보안 검토 대응'],
  },
];

export const CONTACT_LINK = `mailto:${import.meta.env.TAVO_PUBLIC_CONTACT ?? ''}?subject=${encodeURIComponent('TAVO LABS 도입 문의')}`;
