/** Ready-made texts that move. */
import type { ElementParams } from '../params/types.ts';
import type { CanvasSize } from '../project/types.ts';

export interface TextTemplate {
  readonly id: string;
  readonly name: string;
  readonly content: string;
  /** As long as any new clip when absent. */
  readonly durationSeconds?: number;
  readonly animationPresetId: string;
  /** From the canvas's centre. */
  readonly position: { readonly ofCanvasWidth: number; readonly ofCanvasHeight: number };
  readonly params: ElementParams;
  /** How its card moves. */
  readonly preview: 'rise' | 'ticker' | 'roll';
}

/** How long a template's entrance lasts. */
export const TEMPLATE_PRESET_SECONDS = 0.8;

const COMMON: ElementParams = {
  fontFamily: 'Pretendard',
  fontSize: 15,
  textAlign: 'center',
  fontWeight: 'normal',
  color: '#ffffff',
  'background.enabled': false,
  'stroke.enabled': false,
  'shadow.enabled': false,
};

export const TEXT_TEMPLATES: readonly TextTemplate[] = [
  {
    id: 'rise-in',
    name: '글자 올라가기',
    content: '글자가 아래에서 올라옵니다',
    animationPresetId: 'slide-in-bottom',
    position: { ofCanvasWidth: 0, ofCanvasHeight: 0.3 },
    params: {
      ...COMMON,
      fontSize: 18,
      fontWeight: 'bold',
      'background.enabled': true,
      'background.color': '#111111cc',
      'background.cornerRadius': 8,
      'background.paddingX': 28,
      'background.paddingY': 12,
    },
    preview: 'rise',
  },
  {
    id: 'ticker',
    name: '흘러가기',
    content: '여기에 흘러갈 문구를 적으세요 — 길게 적어도 됩니다',
    durationSeconds: 10,
    animationPresetId: 'ticker-crawl',
    position: { ofCanvasWidth: 0, ofCanvasHeight: 0.44 },
    params: {
      ...COMMON,
      fontSize: 14,
      fontWeight: 'bold',
      'background.enabled': true,
      'background.color': '#c81e1e',
      'background.cornerRadius': 0,
      'background.paddingX': 24,
      'background.paddingY': 8,
    },
    preview: 'ticker',
  },
  {
    id: 'credits-roll',
    name: '엔딩 크레딧',
    content: '제작\n홍길동\n\n촬영\n김철수\n\n편집\n이영희\n\n음악\n박민수',
    durationSeconds: 12,
    animationPresetId: 'credits-roll',
    position: { ofCanvasWidth: 0, ofCanvasHeight: 0 },
    params: {
      ...COMMON,
      fontSize: 14,
      lineHeight: 1.6,
      'shadow.enabled': true,
      'shadow.color': '#000000',
      'shadow.opacity': 60,
      'shadow.angle': 90,
      'shadow.distance': 2,
      'shadow.blur': 4,
    },
    preview: 'roll',
  },
];

export const getTextTemplate = ({ id }: { id: string | undefined }): TextTemplate | undefined =>
  TEXT_TEMPLATES.find((template) => template.id === id);

export function resolveTemplateParams(input: {
  template: TextTemplate;
  canvasSize: CanvasSize;
}): ElementParams {
  const { params, content, position } = input.template;
  return {
    ...params,
    content,
    'transform.positionX': Math.round(position.ofCanvasWidth * input.canvasSize.width),
    'transform.positionY': Math.round(position.ofCanvasHeight * input.canvasSize.height),
  };
}
