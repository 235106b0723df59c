/** Runs the shot model, which would hold the page up for every window. */
import { env, InferenceSession, Tensor } from 'onnxruntime-web/webgpu';
import { withBasePath } from '../../lib/base-path.ts';
import { FRAME, type ShotAnswer, type ShotRequest, WINDOW_FRAMES } from './shot-model.ts';

env.wasm.wasmPaths = withBasePath('/models/onnxruntime/');
env.wasm.numThreads = 1;

let model: Uint8Array = new Uint8Array();
let session: InferenceSession | undefined;
let triesGpu = 'gpu' in navigator;

/** After its first failure the GPU is left alone. */
async function judge(frames: Uint8Array): Promise<Float32Array> {
  try {
    const executionProviders = triesGpu ? ['webgpu', 'wasm'] : ['wasm'];
    session ??= await InferenceSession.create(model, { executionProviders, logSeverityLevel: 4 });
    return await run(session, frames);
  } catch (error) {
    if (!triesGpu) throw error;
    triesGpu = false;
    await session?.release().catch(() => {});
    session = undefined;
    return judge(frames);
  }
}

async function run(session: InferenceSession, frames: Uint8Array): Promise<Float32Array> {
  const input = new Tensor('uint8', frames, [1, WINDOW_FRAMES, FRAME.height, FRAME.width, 3]);
  const outputs = await session.run({ [session.inputNames[0] as string]: input });
  try {
    const { data, dims } = outputs[session.outputNames[0] as string] as Tensor;
    if (!(data instanceof Float32Array) || dims.join() !== `1,${WINDOW_FRAMES}`) {
      throw new Error('Unexpected TransNetV2 output shape');
    }
    if (!data.every((value) => value >= 0 && value <= 1)) throw new Error('Invalid TransNetV2 probabilities');
    return data;
  } finally {
    for (const tensor of [input, ...Object.values(outputs)]) tensor.dispose();
  }
}

const answer = (message: ShotAnswer) => postMessage(message);

addEventListener('message', ({ data }: MessageEvent<ShotRequest>) => {
  if ('model' in data) {
    model = data.model;
    return answer({ probabilities: new Float32Array() });
  }
  judge(data.frames).then(
    (probabilities) => answer({ probabilities }),
    (error) => answer({ error: String(error) }),
  );
});
