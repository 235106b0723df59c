import { AudioSample, EncodedPacketSink, type InputAudioTrack } from 'mediabunny';

/** Packets that wait in the decoder: enough to keep it busy. */
const QUEUED_PACKETS = 16;
/** Where the head of an Opus stream says how many samples to drop from the start: two bytes. */
const OPUS_PRE_SKIP_AT = 10;

/**
 * The compressed sound that touches a span, each sample at the time of its packet. A decoder's own times know no gaps
 * and no overlaps, which files have wherever recordings were joined or a recorder stumbled.
 */
export async function* decodePackets(
  track: InputAudioTrack,
  { from, to }: { from: number; to: number },
): AsyncGenerator<AudioSample, void> {
  const packets = new EncodedPacketSink(track);
  const wantedFrom = (await packets.getPacket(from, { metadataOnly: true }))?.timestamp ?? from;
  // A decoder needs some packets before its sound is right.
  const preRoll = (await track.getPreRollDuration()) ?? 0;
  const first = (await packets.getKeyPacket(wantedFrom - preRoll)) ?? (await packets.getFirstPacket());
  const config = await track.getDecoderConfig();
  if (!first || !config) return;

  /** Of the packets whose sound is still to come, in their order. */
  const times: number[] = [];
  const decoded: AudioSample[] = [];
  let failure: unknown;
  let wake = () => {};
  const decoder = new AudioDecoder({
    output(data) {
      const sample = new AudioSample(data);
      sample.setTimestamp(times.shift() ?? Number.NaN);
      if (sample.timestamp + sample.duration > wantedFrom) decoded.push(sample);
      else sample.close();
    },
    error(error) {
      failure = error;
      wake();
    },
  });
  decoder.ondequeue = () => wake();
  function* take() {
    for (let sample = decoded.shift(); sample; sample = decoded.shift()) yield sample;
    if (failure) throw failure;
  }

  try {
    decoder.configure(withoutPreSkip(config));
    let isSilent = config.codec === 'vorbis'; // its first packet only readies the decoder
    for await (const packet of packets.packets(first)) {
      while (!failure && decoder.decodeQueueSize >= QUEUED_PACKETS) {
        await new Promise<void>((resolve) => {
          wake = resolve;
        });
      }
      yield* take();
      if (packet.timestamp >= to) break;
      if (packet.byteLength === 0) continue;
      if (!isSilent) times.push(packet.timestamp);
      isSilent = false;
      // From 0: decoders drop what lies below.
      decoder.decode(packet.clone({ timestamp: packet.timestamp - first.timestamp }).toEncodedAudioChunk());
    }
    await decoder.flush();
    yield* take();
  } finally {
    for (const sample of decoded) sample.close();
    if (decoder.state !== 'closed') decoder.close();
  }
}

/** Each packet must come out whole, or it could not be told from the next. What is to be dropped lies below time 0. */
function withoutPreSkip(config: AudioDecoderConfig): AudioDecoderConfig {
  const { codec, description } = config;
  if (codec !== 'opus' || !description) return config;
  const head = ArrayBuffer.isView(description)
    ? new Uint8Array(description.buffer, description.byteOffset, description.byteLength)
    : new Uint8Array(description);
  return { ...config, description: head.slice().fill(0, OPUS_PRE_SKIP_AT, OPUS_PRE_SKIP_AT + 2) };
}
