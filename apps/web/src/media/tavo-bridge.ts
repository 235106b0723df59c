/** The way between the editor and the Studio page that frames it. Both come from the same origin. */

export const tavoParentOrigin = (): string => window.location.origin;

/** Whether the editor runs inside a page of the Studio. */
export const isFramed = (): boolean => window.parent !== window;

/** Asks the Studio to let the user choose something from the library; it answers with an import. */
export const pickFromLibrary = (): void =>
  window.parent.postMessage({ type: 'tavo:pick' }, tavoParentOrigin());
