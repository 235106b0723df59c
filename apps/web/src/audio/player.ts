import { ClipVoice, frameAt, framesOf, readForVoices } from './clip-voice.ts';
import type { AudioClip } from './clips.ts';
import { createAudioMasteringChain } from './mastering.ts';
import { mixSource } from './mixdown.ts';
import type { StereoBlock } from './resampler.ts';
import type { SoundSource } from './sound-source.ts';

/** Clips that begin within this time are made ready now; every pass covers more than the next one waits. */
const LOOKAHEAD_SECONDS = 2;
const SCHEDULE_EVERY_MS = 500;
/** A playing clip is decoded this far ahead of what is heard. */
const DECODE_AHEAD_SECONDS = 1;
/** After so many pieces that came too late in a row, the rest would too: the clip starts anew a little further on. */
const LATE_LIMIT = 5;
const MAX_SKIP_SECONDS = 0.25;
/** Sound that joins in midway starts this far ahead of the clock: the audio thread is already past its "now". */
const JOIN_SECONDS = 0.05;

/** One stretch of playback. Whatever was begun for it stops at its next step once the run has ended. */
interface Run {
  readonly clips: readonly AudioClip[];
  readonly started: Set<AudioClip>;
  readonly nodes: Set<AudioBufferSourceNode>;
  timer: number;
  /** The context's clock, in frames, at timeline time 0. */
  origin: number;
  hasEnded: boolean;
}

const wait = (seconds: number) => new Promise((resolve) => setTimeout(resolve, seconds * 1000));

/**
 * Plays clips on the platform's audio clock:
 *
 *     clips → their voices → master gain (the player's volume) → mastering → loudspeakers
 */
export class TimelinePlayer {
  readonly #sources = new Map<unknown, Promise<SoundSource | null>>();
  /** Of sources that could not be opened or read: the next run tries them anew. */
  readonly #failedKeys = new Set<unknown>();
  readonly #reversed = new WeakMap<AudioClip, Promise<AudioBuffer | null>>();
  #output: { context: AudioContext; master: GainNode } | null = null;
  #volume: number;
  #run: Run | null = null;

  constructor({ volume }: { volume: number }) {
    this.#volume = volume;
  }

  setVolume(volume: number): void {
    this.#volume = volume;
    if (this.#output) this.#output.master.gain.value = volume;
  }

  /** `position` tells the playhead in seconds; it is asked again after every wait, so that sound starts in step. */
  async start({ clips, position }: { clips: readonly AudioClip[]; position: () => number }): Promise<void> {
    this.stop();
    this.#closeSources(
      (key) => this.#failedKeys.has(key) || !clips.some(({ sourceKey }) => sourceKey === key),
    );
    this.#failedKeys.clear();
    const run: Run = { clips, started: new Set(), nodes: new Set(), timer: 0, origin: 0, hasEnded: false };
    this.#run = run;
    const { context } = this.#open();
    if (context.state !== 'running') await context.resume();
    if (run.hasEnded) return;
    // What is played now is heard a little later: it must be what the picture shows then.
    const heardAt = position() + (context.outputLatency || 0);
    run.origin = frameAt(context.currentTime, context.sampleRate) - frameAt(heardAt, context.sampleRate);
    this.#schedule(run);
    run.timer = window.setInterval(() => this.#schedule(run), SCHEDULE_EVERY_MS);
  }

  stop(): void {
    const run = this.#run;
    if (!run) return;
    this.#run = null;
    run.hasEnded = true;
    window.clearInterval(run.timer);
    for (const node of run.nodes) {
      node.stop();
      node.disconnect();
    }
  }

  dispose(): void {
    this.stop();
    this.#closeSources(() => true);
    void this.#output?.context.close();
    this.#output = null;
  }

  #closeSources(isUnused: (key: unknown) => boolean): void {
    for (const [key, source] of this.#sources) {
      if (!isUnused(key)) continue;
      this.#sources.delete(key);
      source.then((one) => one?.close()).catch(() => {});
    }
  }

  #open(): { context: AudioContext; master: GainNode } {
    if (this.#output) return this.#output;
    const context = new AudioContext();
    const master = createAudioMasteringChain({
      audioContext: context,
      destination: context.destination,
    }).input;
    master.gain.value = this.#volume;
    this.#output = { context, master };
    return this.#output;
  }

  /** Seconds on the timeline that are sounding now. */
  #now(run: Run): number {
    const { context } = this.#open();
    return context.currentTime - run.origin / context.sampleRate;
  }

  #schedule(run: Run): void {
    const now = this.#now(run);
    for (const clip of run.clips) {
      const isDue = clip.startTime + clip.duration > now && clip.startTime <= now + LOOKAHEAD_SECONDS;
      if (clip.muted || !isDue || run.started.has(clip)) continue;
      run.started.add(clip);
      const playing = clip.reversed ? this.#playReversed(run, clip) : this.#play(run, clip, 0);
      playing.catch((error) => {
        this.#failedKeys.add(clip.sourceKey);
        this.#reversed.delete(clip);
        console.warn(`No sound from "${clip.timelineElement.name}":`, error);
      });
    }
  }

  /** Streams a clip from the playhead on. */
  async #play(run: Run, clip: AudioClip, skip: number): Promise<void> {
    const source = await this.#sourceOf(clip);
    if (!source || run.hasEnded) return;
    const { sampleRate } = this.#open().context;
    const from = Math.max(0, frameAt(this.#now(run) + skip - clip.startTime, sampleRate));
    if (from >= framesOf(clip, sampleRate)) return;
    const voice = new ClipVoice({ clip, sampleRate, sourceRate: source.sampleRate, from });
    let late = 0;
    let next = Number.NaN;
    for await (const chunk of readForVoices(source, voice.span)) {
      if (run.hasEnded) return;
      const block = voice.push(chunk);
      if (!block) continue;
      const lateness = this.#startBlock(run, clip, block, block.frame === next ? 0 : JOIN_SECONDS);
      next = block.frame + block.left.length;
      late = lateness > 0 ? late + 1 : 0;
      if (late === LATE_LIMIT) return this.#play(run, clip, Math.min(MAX_SKIP_SECONDS, lateness + 0.01));
      const ahead = clip.startTime + block.frame / sampleRate - this.#now(run);
      if (ahead > DECODE_AHEAD_SECONDS) await wait(ahead - DECODE_AHEAD_SECONDS);
      if (run.hasEnded) return;
    }
  }

  /** A source is only read forwards, so a reversed clip is made whole first. */
  async #playReversed(run: Run, clip: AudioClip): Promise<void> {
    const { sampleRate } = this.#open().context;
    const rendering = this.#reversed.get(clip) ?? renderClip(clip, sampleRate);
    this.#reversed.set(clip, rendering);
    const buffer = await rendering;
    if (!buffer || run.hasEnded) return;
    const block = { frame: 0, left: buffer.getChannelData(0), right: buffer.getChannelData(1) };
    this.#startBlock(run, clip, block, JOIN_SECONDS);
  }

  /** Puts a block at its place on the clock, cut short when that has passed; tells by how much it is over. */
  #startBlock(run: Run, clip: AudioClip, block: StereoBlock, join: number): number {
    const { frame, left, right } = block;
    const { context, master } = this.#open();
    const { sampleRate } = context;
    const start = run.origin + frameAt(clip.startTime, sampleRate) + frame;
    const missed = Math.max(0, Math.ceil((context.currentTime + join) * sampleRate) - start);
    if (missed >= left.length) return (missed - left.length) / sampleRate + Number.EPSILON;
    const buffer = new AudioBuffer({ numberOfChannels: 2, length: left.length, sampleRate });
    buffer.copyToChannel(left as Float32Array<ArrayBuffer>, 0);
    buffer.copyToChannel(right as Float32Array<ArrayBuffer>, 1);
    const node = new AudioBufferSourceNode(context, { buffer });
    node.connect(master);
    node.onended = () => {
      node.disconnect();
      run.nodes.delete(node);
    };
    run.nodes.add(node);
    node.start((start + missed) / sampleRate, missed / sampleRate);
    return 0;
  }

  #sourceOf(clip: AudioClip): Promise<SoundSource | null> {
    const opened = this.#sources.get(clip.sourceKey) ?? clip.open();
    this.#sources.set(clip.sourceKey, opened);
    return opened;
  }
}

async function renderClip(clip: AudioClip, sampleRate: number): Promise<AudioBuffer | null> {
  const alone = { ...clip, startTime: 0 };
  const length = Math.max(1, framesOf(alone, sampleRate));
  const mix = new AudioBuffer({ numberOfChannels: 2, length, sampleRate });
  return (await mixSource({ clips: [alone], mix })) ? mix : null;
}
