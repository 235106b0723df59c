import type { TextAlign, TextBackground, TextDecoration } from '../model/text/layout.ts';

/** The look of a caption; what is missing is as usual. */
export interface CaptionStyle {
  readonly fontFamily?: string;
  /** Share of the canvas height; wins over `fontSize`. */
  readonly fontSizeRatioOfPlayHeight?: number;
  readonly fontSize?: number;
  readonly color?: string;
  readonly textAlign?: TextAlign;
  readonly fontWeight?: 'bold' | 'normal';
  readonly fontStyle?: 'italic' | 'normal';
  readonly textDecoration?: TextDecoration;
  /** Pixels. */
  readonly letterSpacing?: number;
  readonly lineHeight?: number;
  readonly background?: Partial<TextBackground>;
  readonly placement?: CaptionPlacement;
}

/** Margins are shares of the canvas. */
export interface CaptionPlacement {
  readonly verticalAlign?: 'top' | 'middle' | 'bottom';
  readonly marginLeftRatio?: number;
  readonly marginRightRatio?: number;
  readonly marginVerticalRatio?: number;
}
