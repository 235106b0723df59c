type EffectFolder = 'color' | 'style' | 'distort' | 'time' | 'other';

/** The mosaic is a switch of the clip itself, listed among the effects. */
export const MOSAIC_EFFECT_TYPE = 'mosaic';

const FOLDERS: Readonly<Record<string, EffectFolder>> = {
  'tavo-invert': 'color',
  'tavo-grayscale': 'color',
  'tavo-sepia': 'color',
  'tavo-tint': 'color',
  'tavo-posterize': 'color',
  'tavo-color-pass': 'color',
  blur: 'style',
  'tavo-glow': 'style',
  'tavo-rgb-split': 'style',
  'tavo-mirror': 'style',
  'tavo-rounded': 'style',
  [MOSAIC_EFFECT_TYPE]: 'style',
  'tavo-strobe': 'time',
  'tavo-magnify': 'distort',
};

/** Where the effects library lists an effect. */
export const effectFolderOf = ({ effectType }: { effectType: string }): EffectFolder =>
  FOLDERS[effectType] ?? 'other';
