import { mediaTimeFromSeconds, ZERO_MEDIA_TIME } from '../time/media-time.ts';

/** Of a text, sticker, graphic or effect, and of media whose length is unknown. */
export const DEFAULT_NEW_ELEMENT_DURATION = mediaTimeFromSeconds({ seconds: 5 });

export const MIN_TRANSFORM_SCALE = 0.01;

/** Decibels; 0 leaves the sound as it is. */
export const VOLUME_DB_MIN = -60;
export const VOLUME_DB_MAX = 20;

/** A font size of f is drawn at f × canvas height ÷ 90 pixels. */
export const FONT_SIZE_SCALE_REFERENCE = 90;
/** Of a text mask; a text element's own size only has a minimum. */
export const MIN_FONT_SIZE = 5;
export const MAX_FONT_SIZE = 300;

const transform = { scaleX: 1, scaleY: 1, position: { x: 0, y: 0 }, rotate: 0 } as const;
const element = { transform, opacity: 1, blendMode: 'normal', volume: 0 } as const;
const letterSpacing = 0;
const lineHeight = 1.2;
const background = {
  enabled: false,
  color: '#000000',
  cornerRadius: 0,
  paddingX: 30,
  paddingY: 42,
  offsetX: 0,
  offsetY: 0,
} as const;

export const DEFAULTS = {
  element,
  text: {
    letterSpacing,
    lineHeight,
    background,
    /** What "add text" places. */
    element: {
      type: 'text',
      name: 'Text',
      duration: DEFAULT_NEW_ELEMENT_DURATION,
      startTime: ZERO_MEDIA_TIME,
      trimStart: ZERO_MEDIA_TIME,
      trimEnd: ZERO_MEDIA_TIME,
      params: {
        content: '기본 텍스트',
        fontSize: 15,
        fontFamily: 'Pretendard',
        color: '#ffffff',
        textAlign: 'center',
        fontWeight: 'normal',
        fontStyle: 'normal',
        textDecoration: 'none',
        letterSpacing,
        lineHeight,
        'background.enabled': background.enabled,
        'background.color': background.color,
        'background.cornerRadius': background.cornerRadius,
        'background.paddingX': background.paddingX,
        'background.paddingY': background.paddingY,
        'background.offsetX': background.offsetX,
        'background.offsetY': background.offsetY,
        'transform.positionX': transform.position.x,
        'transform.positionY': transform.position.y,
        'transform.scaleX': transform.scaleX,
        'transform.scaleY': transform.scaleY,
        'transform.rotate': transform.rotate,
        opacity: element.opacity,
        blendMode: element.blendMode,
      },
    },
  },
  timeline: { viewState: { zoomLevel: 1, scrollLeft: 0, playheadTime: ZERO_MEDIA_TIME } },
} as const;

/** Stroke width, shadow distance and blur count for a canvas 1080 pixels high. */
export const TEXT_DECOR_DEFAULTS = {
  stroke: { enabled: false, color: '#000000', width: 4 },
  /** Opacity in percent, angle in degrees. */
  shadow: { enabled: false, color: '#000000', opacity: 75, angle: 135, distance: 10, blur: 40 },
} as const;
