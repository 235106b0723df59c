import type { Input, InputVideoTrack } from 'mediabunny';

const HIGH_DEFINITION_LINES = 720;

/**
 * The picture track of a film, with the colours that players show. A film that doesn't name its colours is BT.709 to
 * the media library, but players take a small one for BT.601, and so did whoever made it.
 */
export async function getFilmTrack(input: Input): Promise<InputVideoTrack | null> {
  const track = await input.getPrimaryVideoTrack();
  const config = await track?.getDecoderConfig();
  if (!track || !config || config.colorSpace?.matrix) return track;
  if ((await track.getCodedHeight()) < HIGH_DEFINITION_LINES) {
    // The library's decoders take no colours but the track's own.
    track.getDecoderConfig = async () => ({
      ...config,
      colorSpace: { ...config.colorSpace, matrix: 'smpte170m' },
    });
  }
  return track;
}
