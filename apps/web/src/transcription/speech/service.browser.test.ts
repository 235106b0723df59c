import { expect, onTestFinished, test } from 'vitest';
import { voice } from '../../../testing/voice.ts';
import { type TranscriptionProgress, TranscriptionService } from './service.ts';

/** The real worker and runtime, with a hub of their own. */
function serviceAt(kind: string, more: ConstructorParameters<typeof TranscriptionService>[0] = {}) {
  const hub = `${location.origin}/toy-hub/${kind}-${crypto.randomUUID()}/`;
  const service = new TranscriptionService({ hub, hasWebGPU: async () => false, ...more });
  onTestFinished(() => service.terminate());
  const downloads = (): Promise<string[]> => fetch(hub).then((response) => response.json());
  return { service, downloads };
}

test('finds the language and times the words, none of them beyond the sound', async () => {
  const { service } = serviceAt('words');
  const reports: TranscriptionProgress[] = [];
  const onProgress = (report: TranscriptionProgress) => reports.push(report);
  const result = await service.transcribe({ audioData: voice('en', 10), onProgress });
  expect(result).toMatchObject({ text: ' Hello bright world!', language: 'en', segments: result.words });
  expect(result.words?.map(({ text }) => text)).toEqual([' Hello', ' bright', ' world!']);
  const progressOf = (wanted: string) =>
    reports.filter(({ status }) => status === wanted).map(({ progress }) => progress);
  expect(progressOf('loading-model')).toEqual(
    [...new Set(progressOf('loading-model'))].sort((a, b) => a - b),
  );
  expect(progressOf('loading-model').at(-1)).toBe(100);
  expect(progressOf('transcribing')).toEqual([0, 100]);
});

test('the language is that of the first sound, however late it comes', async () => {
  const { service } = serviceAt('sentences');
  const audioData = new Float32Array(45 * 16000);
  audioData.set(voice('ko', 10), 35 * 16000);
  expect(await service.transcribe({ audioData })).toMatchObject({
    language: 'ko',
    segments: [
      { text: ' 안녕하세요 오늘은 맑아요.', start: expect.closeTo(40.7, 1), end: expect.closeTo(44.7, 1) },
    ],
  });
});

test('where nobody speaks there is nothing to write', async () => {
  const { service } = serviceAt('sentences');
  const audioData = new Float32Array(3 * 16000).fill(0.01);
  expect(await service.transcribe({ audioData })).toMatchObject({ text: '', segments: [] });
});

test.for(['stuck', 'wordless'])('a model that is %s comes to an end', async (kind) => {
  const { service } = serviceAt(kind);
  expect(await service.transcribe({ audioData: voice('ko', 3) })).toMatchObject({ text: '', segments: [] });
});

test('a model without word times gives sentences, and waiting requests each their own', async () => {
  const { service } = serviceAt('sentences');
  const results = await Promise.all(
    [voice('ko', 8).map((sample) => sample / 10), voice('en', 11)].map((audioData) =>
      service.transcribe({ audioData }),
    ),
  );
  expect(results).toMatchObject([
    {
      language: 'ko',
      words: undefined,
      segments: [{ text: ' 안녕하세요 오늘은 맑아요.', start: 6, end: 8 }],
    },
    { language: 'en', words: undefined, segments: [{ text: ' Hello bright world!', start: 6, end: 10 }] },
  ]);
});

test.for(['loading-model', 'transcribing'])(
  'after a cancel while %s, the next request gets its own text from the same worker',
  async (moment) => {
    const heard: string[] = [];
    const startWorker = () => {
      const worker = new Worker(new URL('./worker.ts', import.meta.url), { type: 'module' });
      worker.addEventListener(
        'message',
        ({ data }) => data.type.endsWith('progress') || heard.push(data.type),
      );
      return worker;
    };
    const { service, downloads } = serviceAt('words', { startWorker });
    const onProgress = ({ status }: TranscriptionProgress) => status === moment && service.cancel();
    await expect(service.transcribe({ audioData: voice('ko', 200), onProgress })).rejects.toThrow(
      'Transcription cancelled',
    );
    expect((await service.transcribe({ audioData: voice('en', 10) })).text).toBe(' Hello bright world!');
    expect(heard).toEqual([
      'init-complete',
      ...(moment === 'transcribing' ? ['cancelled'] : []),
      'transcribe-complete',
    ]);
    expect((await downloads()).filter((file) => file.endsWith('.onnx'))).toHaveLength(2);
  },
);

test('neither a damaged download nor a failed run spoils later requests', async () => {
  const { service } = serviceAt('damaged');
  const audioData = voice('ko', 10);
  await expect(service.transcribe({ audioData })).rejects.toThrow("Can't create a session");
  await expect(service.transcribe({ audioData, language: 'no such' })).rejects.toThrow('not supported');
  expect((await service.transcribe({ audioData })).language).toBe('ko');
});

test('a model that fails on the graphics card gives way to the small one, once', async () => {
  const { service, downloads } = serviceAt('sentences', { hasWebGPU: async () => true });
  const loaded = new Set<string | undefined>();
  const request = {
    audioData: voice('ko', 10),
    modelId: 'whisper-large-v3-turbo',
    onProgress: ({ model }: TranscriptionProgress) => loaded.add(model?.name),
  };
  expect((await service.transcribe(request)).language).toBe('ko');
  expect(loaded).toContain('Small');
  const before = await downloads();
  await service.transcribe(request);
  expect(await downloads()).toEqual(before);
});

test('without a network it says so', async () => {
  const { service } = serviceAt('', { hub: 'http://127.0.0.1:1/' });
  await expect(service.transcribe({ audioData: voice('ko', 1) })).rejects.toThrow('모델을 내려받지 못했어요');
});

test('a worker that cannot start fails its request, and so does an unknown model', async () => {
  const { service } = serviceAt('words', {
    startWorker: () => new Worker('/toy-hub/none/resolve/main/lost.js'),
  });
  const audioData = voice('ko', 1);
  await expect(service.transcribe({ audioData })).rejects.toThrow('Worker not initialized');
  await expect(service.transcribe({ audioData, modelId: 'huge' })).rejects.toThrow('Unknown model: huge');
});

test('a sentence that breaks off with the sound is kept', async () => {
  const { service } = serviceAt('open');
  expect((await service.transcribe({ audioData: voice('ko', 8) })).text).toContain('맑아요');
});
