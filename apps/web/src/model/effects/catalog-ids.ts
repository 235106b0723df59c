/** The effects catalogue lists animation presets beside effects; their ids begin with this. */
const PRESET_PREFIX = 'anim:';

export const CATALOG_GROUP_TITLES = { in: '등장', out: '퇴장', loop: '반복', effect: '효과' } as const;

export const presetEffectType = ({ presetId }: { presetId: string }): string => PRESET_PREFIX + presetId;

export const isPresetEffectType = ({ effectType }: { effectType: string }): boolean =>
  effectType.startsWith(PRESET_PREFIX);

export const presetIdFromEffectType = ({ effectType }: { effectType: string }): string | null =>
  isPresetEffectType({ effectType }) ? effectType.slice(PRESET_PREFIX.length) : null;
