/**
 * Builds the whole file in one buffer: a 44-byte header, then the samples of left and right in
 * turn. The left channel sets the length, so the right one must be as long.
 */
const HEADER_BYTES = 44;
const BYTES_PER_FRAME = 4;

/** A WAV file of 16-bit stereo. */
export function encodeWav(input: { left: Float32Array; right: Float32Array; sampleRate: number }): Blob {
  const { left, right, sampleRate } = input;
  const dataBytes = left.length * BYTES_PER_FRAME;
  const file = new ArrayBuffer(HEADER_BYTES + dataBytes);
  writeHeader(new DataView(file), sampleRate, dataBytes);
  const samples = new Int16Array(file, HEADER_BYTES); // every machine that runs this stores the low byte first
  for (let frame = 0; frame < left.length; frame++) {
    samples[2 * frame] = toInteger(left[frame] as number);
    samples[2 * frame + 1] = toInteger(right[frame] as number);
  }
  return new Blob([file], { type: 'audio/wav' });
}

/**
 * The two sides differ because 16 bits reach from -32768 to 32767: -1 becomes -32768 and 1 becomes
 * 32767. Louder samples are cut to these ends, as they would wrap round to the opposite sign
 * otherwise.
 */
const toInteger = (sample: number) =>
  sample < 0 ? Math.max(sample, -1) * 0x8000 : Math.min(sample, 1) * 0x7fff;

function writeHeader(view: DataView, sampleRate: number, dataBytes: number): void {
  const text = (offset: number, letters: string) => {
    for (const [index, letter] of [...letters].entries()) view.setUint8(offset + index, letter.charCodeAt(0));
  };
  text(0, 'RIFF');
  // The size leaves out the eight bytes up to and including itself: 100 frames are 400 bytes of
  // sound, so 436 is written.
  view.setUint32(4, HEADER_BYTES - 8 + dataBytes, true);
  text(8, 'WAVEfmt ');
  view.setUint32(16, 16, true); // bytes of this block
  view.setUint16(20, 1, true); // whole numbers, uncompressed
  view.setUint16(22, 2, true); // channels
  view.setUint32(24, sampleRate, true);
  // Bytes per second: 192,000 at 48,000 Hz.
  view.setUint32(28, sampleRate * BYTES_PER_FRAME, true);
  view.setUint16(32, BYTES_PER_FRAME, true);
  view.setUint16(34, 16, true); // bits of a sample
  text(36, 'data');
  view.setUint32(40, dataBytes, true);
}
