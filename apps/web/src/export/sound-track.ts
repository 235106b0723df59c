import { AudioSample, type AudioSampleSource } from 'mediabunny';

/** Feeds a mix to its encoder second by second: all at once it would be copied whole. */
export class SoundTrack {
  readonly #source: AudioSampleSource;
  readonly #buffer: AudioBuffer;
  #next = 0;

  constructor(source: AudioSampleSource, buffer: AudioBuffer) {
    this.#source = source;
    this.#buffer = buffer;
  }

  async encodeUntil(seconds: number): Promise<void> {
    const { sampleRate, length, numberOfChannels } = this.#buffer;
    while (this.#next < length && this.#next < seconds * sampleRate) {
      const count = Math.min(sampleRate, length - this.#next);
      const data = new Float32Array(count * numberOfChannels);
      for (let channel = 0; channel < numberOfChannels; channel++) {
        this.#buffer.copyFromChannel(
          data.subarray(channel * count, (channel + 1) * count),
          channel,
          this.#next,
        );
      }
      const timestamp = this.#next / sampleRate;
      const sample = new AudioSample({ data, format: 'f32-planar', numberOfChannels, sampleRate, timestamp });
      this.#next += count;
      await this.#source.add(sample);
      sample.close();
      if (this.#next === length) this.#source.close();
    }
  }
}
