import { openSound } from './sound-source.ts';
import { buildSourceWaveformSummary, PeakCollector, type WaveformSummary } from './waveform.ts';

export interface WaveformSource {
  readonly sourceKey: string;
  /** One of these three; the first that is there is used. */
  readonly audioBuffer?: AudioBuffer;
  readonly sourceFile?: Blob;
  readonly audioUrl?: string;
  /** The asset's. */
  readonly firstTimestamp?: number;
}

/** Sources that are decoded at the same time; the others wait, so that a full project stays responsive. */
const DECODERS = 2;

interface Entry {
  readonly summary: Promise<WaveformSummary>;
  readonly stop: AbortController;
}

class WaveformCache {
  readonly #entries = new Map<string, Entry>();
  readonly #waiting: (() => void)[] = [];
  #running = 0;

  /** Built once for each key, whatever sources later calls pass; a failed build is tried again. */
  getSourceSummary(source: WaveformSource): Promise<WaveformSummary> {
    const { sourceKey } = source;
    const known = this.#entries.get(sourceKey);
    if (known) return known.summary;
    const stop = new AbortController();
    const entry = { stop, summary: this.#build(source, stop.signal) };
    this.#entries.set(sourceKey, entry);
    entry.summary.catch(() => {
      if (this.#entries.get(sourceKey) === entry) this.#entries.delete(sourceKey);
    });
    return entry.summary;
  }

  clearSource({ sourceKey }: { sourceKey: string }): void {
    this.#entries.get(sourceKey)?.stop.abort();
    this.#entries.delete(sourceKey);
  }

  clearAll(): void {
    for (const sourceKey of this.#entries.keys()) this.clearSource({ sourceKey });
  }

  async #build(source: WaveformSource, signal: AbortSignal): Promise<WaveformSummary> {
    const { sourceKey, audioBuffer: buffer } = source;
    if (buffer) return buildSourceWaveformSummary({ sourceKey, buffer });
    if (this.#running === DECODERS) await new Promise<void>((start) => this.#waiting.push(start));
    else this.#running++;
    try {
      signal.throwIfAborted();
      return await summarizeFile(source, await readSource(source, signal), signal);
    } finally {
      const next = this.#waiting.shift();
      if (next) next();
      else this.#running--;
    }
  }
}

/** One cache for the page. */
export const waveformCache = new WaveformCache();

async function readSource(
  { sourceKey, sourceFile, audioUrl }: WaveformSource,
  signal: AbortSignal,
): Promise<Blob> {
  if (sourceFile) return sourceFile;
  if (!audioUrl) throw new Error(`No waveform source available for ${sourceKey}`);
  const response = await fetch(audioUrl, { signal });
  if (!response.ok) throw new Error(`Failed to fetch waveform source: ${response.status}`);
  return response.blob();
}

/** Reads the sound piece by piece: a film of hours decoded whole would take gigabytes. */
async function summarizeFile(
  { sourceKey, firstTimestamp }: WaveformSource,
  file: Blob,
  signal: AbortSignal,
): Promise<WaveformSummary> {
  const sound = await openSound(file, firstTimestamp);
  if (!sound) throw new Error(`No waveform source available for ${sourceKey}`);
  try {
    const collector = new PeakCollector();
    for await (const chunk of sound.read({ from: 0, to: Number.POSITIVE_INFINITY })) {
      signal.throwIfAborted();
      collector.add(chunk);
    }
    return collector.summarize({ sourceKey, sampleRate: sound.sampleRate });
  } finally {
    sound.close();
  }
}
