/** Speech recognition hears one channel: all channels of a recording, averaged, at the wanted rate. */
export async function decodeAudioToFloat32(input: {
  audioBlob: Blob;
  sampleRate: number;
}): Promise<{ samples: Float32Array; sampleRate: number }> {
  const { audioBlob, sampleRate } = input;
  const context = new OfflineAudioContext(1, 1, sampleRate);
  const buffer = await context.decodeAudioData(await audioBlob.arrayBuffer());
  const samples = new Float32Array(buffer.length);
  for (let channel = 0; channel < buffer.numberOfChannels; channel++) {
    const data = buffer.getChannelData(channel);
    for (let index = 0; index < samples.length; index++) {
      samples[index] = (samples[index] as number) + (data[index] as number) / buffer.numberOfChannels;
    }
  }
  return { samples, sampleRate: buffer.sampleRate };
}
