import type { Plugin } from 'vite';
import { toySpeechModel } from './toy-models.ts';

/**
 * Model hubs for tests in the browser, at `/toy-hub/NAME/`, where every repository holds the toy speech model.
 * It times words if the name says "words", and repeats itself without end if it says "stuck", or writes times
 * without words if it says "wordless". If it says "open", its sentence never ends; if "damaged", the first download of
 * the encoder is.
 * `/toy-hub/NAME/` itself lists what was asked for.
 */
export function toyHub(): Plugin {
  const asked = new Map<string, string[]>();
  return {
    name: 'toy-hub',
    configureServer(server) {
      server.middlewares.use('/toy-hub', ({ url = '', headers }, response) => {
        const name = url.split('/')[1] ?? '';
        const file = url.split('/resolve/main/')[1];
        const earlier = asked.get(name) ?? [];
        if (!file) return response.end(JSON.stringify(earlier));
        if (!headers.range) asked.set(name, [...earlier, file]);
        const content = toySpeechModel({
          timesWords: name.includes('words'),
          isStuck: name.includes('stuck'),
          isWordless: name.includes('wordless'),
          isOpen: name.includes('open'),
        })[file];
        const isDamaged = name.includes('damaged') && file.includes('encoder') && !earlier.includes(file);
        response.statusCode = content ? 200 : 404;
        response.end(isDamaged ? content?.toReversed() : content);
      });
    },
  };
}
