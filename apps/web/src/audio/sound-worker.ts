/** Decodes sound beside the page, which may be busy drawing just when the next samples are due. */
import { openDecoder, type SoundDecoder, type SoundPiece } from './sound-decoder.ts';

/** What the page asks for; each request is answered once. */
export interface SoundRequests {
  /** The sample rate, or null when the file holds no sound. */
  open: { input: { source: number; file: Blob; firstTimestamp?: number }; answer: number | null };
  read: { input: { source: number; reader: number; from: number; to: number }; answer: undefined };
  /** Null at the end. */
  next: { input: { reader: number }; answer: SoundPiece | null };
  stop: { input: { reader: number }; answer: undefined };
  close: { input: { source: number }; answer: undefined };
}

type SoundRequest = {
  [Name in keyof SoundRequests]: { id: number; name: Name; input: SoundRequests[Name]['input'] };
}[keyof SoundRequests];

export type SoundAnswer = { id: number; answer: unknown } | { id: number; error: string };

/** Always one piece ahead of what was asked for. */
interface Reader {
  readonly pieces: AsyncGenerator<SoundPiece, void>;
  next: Promise<IteratorResult<SoundPiece, void>>;
}

const sources = new Map<number, SoundDecoder>();
const readers = new Map<number, Reader>();

function advance(pieces: Reader['pieces']): Reader['next'] {
  const next = pieces.next();
  // How it failed is told when the piece is asked for.
  next.catch(() => {});
  return next;
}

const handlers: {
  [Name in keyof SoundRequests]: (
    input: SoundRequests[Name]['input'],
  ) => Promise<SoundRequests[Name]['answer']>;
} = {
  async open({ source, file, firstTimestamp }) {
    const decoder = await openDecoder(file, firstTimestamp);
    if (decoder) sources.set(source, decoder);
    return decoder?.sampleRate ?? null;
  },
  async read({ source, reader, ...span }) {
    const pieces = sources.get(source)?.read(span);
    if (!pieces) throw new Error('The sound is closed');
    readers.set(reader, { pieces, next: advance(pieces) });
    return undefined;
  },
  async next({ reader: id }) {
    const reader = readers.get(id);
    if (!reader) throw new Error('The sound is closed');
    const result = await reader.next;
    if (!result.value) return null;
    reader.next = advance(reader.pieces);
    return result.value;
  },
  async stop({ reader }) {
    void readers.get(reader)?.pieces.return();
    readers.delete(reader);
    return undefined;
  },
  async close({ source }) {
    sources.get(source)?.close();
    sources.delete(source);
    return undefined;
  },
};

const buffersOf = (answer: unknown) =>
  answer && typeof answer === 'object' ? (answer as SoundPiece).channels.map(({ buffer }) => buffer) : [];

self.onmessage = async ({ data: { id, name, input } }: MessageEvent<SoundRequest>) => {
  try {
    const answer = await handlers[name](input as never);
    self.postMessage({ id, answer } satisfies SoundAnswer, { transfer: buffersOf(answer) });
  } catch (error) {
    self.postMessage({
      id,
      error: error instanceof Error ? error.message : String(error),
    } satisfies SoundAnswer);
  }
};
