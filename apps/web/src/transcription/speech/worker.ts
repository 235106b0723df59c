/** Speech is recognised here, so that the page stays usable. */
import { messageOf } from '../../lib/message-of.ts';
import type { WorkerAnswer, WorkerMessage, WorkerResponse } from './messages.ts';
import { Recognizer } from './recognizer.ts';

/**
 * Stays undefined until a load succeeds. It is assigned only after the await, so a later load that
 * fails leaves the earlier recognizer in use.
 */
let recognizer: Recognizer | undefined;
/**
 * By request id, from the start of a transcription to its finally block. A cancel that comes too
 * late, or for an unknown id, finds no entry and does nothing.
 */
const running = new Map<number, AbortController>();

addEventListener('message', async ({ data }: MessageEvent<WorkerMessage>) => {
  const { id } = data;
  const answer = (message: WorkerAnswer) => postMessage({ ...message, id } satisfies WorkerResponse);
  if (data.type === 'cancel') return running.get(id)?.abort();
  if (data.type === 'init') {
    try {
      recognizer = await Recognizer.load(data, (progress) => answer({ type: 'init-progress', progress }));
      return answer({ type: 'init-complete' });
    } catch (error) {
      return answer({ type: 'init-error', error: messageOf(error, 'Failed to load model') });
    }
  }
  const stop = new AbortController();
  running.set(id, stop);
  try {
    if (!recognizer) throw new Error('Model not initialized');
    const onProgress = (progress: number) => answer({ type: 'transcribe-progress', progress });
    const result = await recognizer.transcribe({ ...data, signal: stop.signal, onProgress });
    answer({ type: 'transcribe-complete', ...result });
  } catch (error) {
    // abort() without an argument makes a new AbortError the signal's reason, so identity tells a
    // cancel from other failures. Without an abort the reason is undefined.
    if (error === stop.signal.reason) answer({ type: 'cancelled' });
    else answer({ type: 'transcribe-error', error: messageOf(error, 'Transcription failed') });
  } finally {
    running.delete(id);
  }
});
