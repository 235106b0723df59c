export const isAppleDevice = (): boolean =>
  /mac|iphone|ipod|ipad/i.test(globalThis.navigator?.platform ?? '');

export const getPlatformSpecialKey = (): string => (isAppleDevice() ? '⌘' : 'Ctrl');

export const getPlatformAlternateKey = (): string => (isAppleDevice() ? '⌥' : 'Alt');
