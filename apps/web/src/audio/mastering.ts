/** No sample of a finished mix is louder. Rounded as samples are, so that one at the limit passes. */
const PEAK_LIMIT = Math.fround(0.98);

/** Loud passages are pressed together instead of cut off; playback and export both end in this chain. */
export function createAudioMasteringChain(input: {
  audioContext: BaseAudioContext;
  destination: AudioNode;
}): { input: GainNode } {
  const { audioContext, destination } = input;
  const inputGain = new GainNode(audioContext, { gain: 1 });
  const compressor = new DynamicsCompressorNode(audioContext, {
    threshold: -1,
    knee: 0,
    ratio: 20,
    attack: 0.001,
    release: 0.12,
  });
  const outputGain = new GainNode(audioContext, { gain: PEAK_LIMIT });
  inputGain.connect(compressor).connect(outputGain).connect(destination);
  return { input: inputGain };
}

const channelsOf = (buffer: AudioBuffer) =>
  Array.from({ length: buffer.numberOfChannels }, (_, channel) => buffer.getChannelData(channel));

/** A plain loop: an hour of sound has 300 million samples, and the page waits. */
function peakOf(buffer: AudioBuffer): number {
  let peak = 0;
  for (const samples of channelsOf(buffer)) {
    for (let index = 0; index < samples.length; index++) {
      const size = Math.abs(samples[index] as number);
      if (size > peak) peak = size;
    }
  }
  return peak;
}

/** Frames limited at a time: an hour of sound takes a gigabyte, and whole it would be there twice. */
const PIECE = 2 ** 22;
/** What the limiter hears before a piece, to be as if there were no cut. It works in blocks, so both are whole ones. */
const LEAD = 2 ** 17;

/** Limits a buffer in place; one in which nothing is too loud stays as it is. */
export async function applyAudioMasteringToBuffer(input: { audioBuffer: AudioBuffer }): Promise<AudioBuffer> {
  const { audioBuffer } = input;
  if (peakOf(audioBuffer) <= PEAK_LIMIT) return audioBuffer;
  const { length } = audioBuffer;
  // From back to front: so the sound before each piece is still untouched.
  for (let start = PIECE * Math.floor((length - 1) / PIECE); start >= 0; start -= PIECE) {
    const from = start - LEAD;
    const limited = await limit(audioBuffer, from, Math.min(length, start + PIECE));
    for (const [channel, samples] of channelsOf(limited).entries()) {
      audioBuffer.copyToChannel(samples.subarray(start - from), channel, start);
    }
  }
  return audioBuffer;
}

async function limit(buffer: AudioBuffer, from: number, to: number): Promise<AudioBuffer> {
  const { numberOfChannels, sampleRate } = buffer;
  const context = new OfflineAudioContext(numberOfChannels, Math.max(1, to - from), sampleRate);
  const source = new AudioBufferSourceNode(context, { buffer });
  source.connect(
    createAudioMasteringChain({ audioContext: context, destination: context.destination }).input,
  );
  // Before the beginning it hears silence: a limiter that has heard nothing yet fades in.
  source.start(Math.max(0, -from) / sampleRate, Math.max(0, from) / sampleRate);
  const limited = await context.startRendering();
  for (const samples of channelsOf(limited)) {
    for (let index = 0; index < samples.length; index++) {
      samples[index] = Math.max(-PEAK_LIMIT, Math.min(PEAK_LIMIT, samples[index] as number));
    }
  }
  return limited;
}
