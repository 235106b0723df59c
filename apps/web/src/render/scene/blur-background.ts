/** Strength of a blurred canvas background that names none. */
export const DEFAULT_BACKGROUND_BLUR_INTENSITY = 10;

/** What the project settings offer. */
export const BACKGROUND_BLUR_INTENSITY_PRESETS = [
  { label: '약하게', value: 100 },
  { label: '중간', value: 200 },
  { label: '강하게', value: 500 },
] as const;
