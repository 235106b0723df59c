import { TICKS_PER_SECOND } from '../../../model/time/media-time.ts';
import type { MediaTime } from '../../../model/time/types.ts';

export const EDGE_FADE_LABEL = { head: '페이드 인', tail: '페이드 아웃' } as const;
export const EDGE_NAME = { head: '클립 머리', tail: '클립 꼬리' } as const;

/** "1.50초" */
export const formatSeconds = (time: MediaTime): string => `${(time / TICKS_PER_SECOND).toFixed(2)}초`;
