/*
 * Makes and remembers one example output per image or video model for the gallery. The returned
 * function matches a file name to an offered model, starts `make` on the first request and gives
 * later requests the same promise. The results live in memory, for as long as the returned
 * function does.
 */
import { convertPicture } from '../media/pictures.ts';
import type { Files } from '../store/files.ts';
import { offeredModels } from './catalog.ts';
import type { SampleModel } from './model.ts';
import { carryOut } from './orders.ts';
import { paint } from './samples/painting.ts';

const EXTENSIONS: Readonly<Record<string, string>> = { image: 'jpg', video: 'mp4' };

/** What the cards of the gallery show: each model's own output, made when it is first asked for. */
export function modelExamples(files: Files, signal: AbortSignal) {
  // Holds promises, not bytes, so requests that arrive while an example is being made share one
  // run.
  const made = new Map<SampleModel, Promise<Uint8Array | undefined>>();

  async function make(model: SampleModel): Promise<Uint8Array | undefined> {
    const ground = await paint({ width: 512, height: 384 }, model.id).png().toBuffer();
    const params = {
      prompt: '봄날의 운동장',
      aspect_ratio: '4:3',
      init_image: `data:image/png;base64,${ground.toString('base64')}`,
    };
    const [first] = await carryOut(files, model, params, signal);
    // A text answer destructures to its first character, which isn't an object, so there is no
    // example for it.
    if (typeof first !== 'object') return undefined;
    const shown = model.modality === 'image' ? (await convertPicture(first.bytes, 'jpg')).files[0] : first;
    return shown?.bytes;
  }

  return async (name: string): Promise<Uint8Array | undefined> => {
    const model = offeredModels().find(
      ({ id, modality }) => EXTENSIONS[modality] && name === `${id}.${EXTENSIONS[modality]}`,
    );
    if (!model) return undefined;
    if (!made.has(model)) made.set(model, make(model));
    // A failed run is forgotten so that the next request tries again; otherwise the rejected
    // promise would be handed out for good.
    return made.get(model)?.catch((error) => {
      made.delete(model);
      throw error;
    });
  };
}
