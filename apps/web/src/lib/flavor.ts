/**
 * A number or text with a unit: plain values fit in, but two units never fit each other.
 *
 *     const seek = (time: MediaTime) => …;
 *     seek(4000);          // fine
 *     seek(pointer.x);     // an error when pointer.x is Pixels
 */
export type Flavor<Value, Name extends string> = Value & { readonly unit?: Name };
