const SAMPLE_RATE = 48000;
/** The file and all its samples lie in memory at once. */
const LARGEST_FILE_BYTES = 200 * 1024 ** 2;

/** The platform's own decoder knows some files that the media library doesn't, such as MP3 in WAV. Null for others. */
export async function decodeWhole(file: Blob): Promise<AudioBuffer | null> {
  if (file.size > LARGEST_FILE_BYTES) return null;
  try {
    return await new OfflineAudioContext(1, 1, SAMPLE_RATE).decodeAudioData(await file.arrayBuffer());
  } catch {
    return null;
  }
}
