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

/** The same buffer when nothing in it is too loud. */
export async function applyAudioMasteringToBuffer(input: { audioBuffer: AudioBuffer }): Promise<AudioBuffer> {
  const { audioBuffer } = input;
  if (peakOf(audioBuffer) <= PEAK_LIMIT) return audioBuffer;
  const { numberOfChannels, length, sampleRate } = audioBuffer;
  const context = new OfflineAudioContext(numberOfChannels, Math.max(1, length), sampleRate);
  const source = new AudioBufferSourceNode(context, { buffer: audioBuffer });
  source.connect(
    createAudioMasteringChain({ audioContext: context, destination: context.destination }).input,
  );
  source.start();
  const mastered = await context.startRendering();
  for (const samples of channelsOf(mastered)) {
    for (let index = 0; index < samples.length; index++) {
      samples[index] = Math.max(-PEAK_LIMIT, Math.min(PEAK_LIMIT, samples[index] as number));
    }
  }
  return mastered;
}
