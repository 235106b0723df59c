/** What the shot model takes and gives: a window of small frames, and for each how likely it is a transition. */

export const FRAME = { width: 48, height: 27 };
export const WINDOW_FRAMES = 100;

/** First the model's file, which is answered without probabilities; then windows as red, green and blue bytes. */
export type ShotRequest = { readonly model: Uint8Array } | { readonly frames: Uint8Array };
export type ShotAnswer = { readonly probabilities: Float32Array } | { readonly error: string };
