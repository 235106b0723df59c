/** Ready-made texts that move. */
import { clamp } from '../../lib/numbers.ts';
import { FONT_SIZE_SCALE_REFERENCE } from '../elements/defaults.ts';
import type { ElementParams } from '../params/types.ts';
import type { CanvasSize } from '../project/types.ts';
import { buildTextLayoutParamsFromElement } from './layout.ts';

export interface TextTemplate {
  readonly id: string;
  readonly name: string;
  readonly content: string;
  /** Of its widest line, in letter heights. */
  readonly contentWidth: number;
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
    contentWidth: 10.9,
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
    contentWidth: 20.8,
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
    contentWidth: 2.6,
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

/** A higher text would have rolled far into the canvas before it is seen. */
const LARGEST_SHARE_OF_CANVAS = { width: 0.9, height: 0.6 };

/** The template's own size, or the largest at which all of its text can be read. */
function getTemplateFontSize(template: TextTemplate, canvas: CanvasSize): number {
  const { content, contentWidth, params, position } = template;
  const { width, height } = LARGEST_SHARE_OF_CANVAS;
  const heightAtPlace = Math.min(height, 1 - 2 * position.ofCanvasHeight);
  const { fontSize, lineHeight = 1 } = buildTextLayoutParamsFromElement({ element: { params } });
  const letterHeight = Math.min(
    (width * canvas.width) / contentWidth,
    (heightAtPlace * canvas.height) / (content.split('\n').length * lineHeight),
  );
  const largest = Math.floor((letterHeight * FONT_SIZE_SCALE_REFERENCE) / canvas.height);
  return clamp({ value: largest, min: 1, max: fontSize });
}

export function resolveTemplateParams(input: {
  template: TextTemplate;
  canvasSize: CanvasSize;
}): ElementParams {
  const { params, content, position } = input.template;
  return {
    ...params,
    content,
    fontSize: getTemplateFontSize(input.template, input.canvasSize),
    'transform.positionX': Math.round(position.ofCanvasWidth * input.canvasSize.width),
    'transform.positionY': Math.round(position.ofCanvasHeight * input.canvasSize.height),
  };
}
