/** `import module from './assembly/index.ts?asc'` gives the compiled WebAssembly.Module, embedded and ready at once. */
import { readFile } from 'node:fs/promises';
import { basename, dirname, resolve } from 'node:path';
import type { Plugin } from 'vite';

const FLAGS = ['-O3', '--noAssert', '--runtime', 'stub', '--enable', 'simd', '--noColors'];

interface Compiler {
  main(
    args: string[],
    files: {
      readFile(name: string): Promise<string | null>;
      writeFile(name: string, contents: Uint8Array): void;
      listFiles(): string[];
    },
  ): Promise<{ error: Error | null; stderr: { toString(): string } }>;
}

export function assembly(): Plugin {
  return {
    name: 'assembly',
    enforce: 'pre',
    load: {
      filter: { id: /\?asc$/ },
      async handler(id) {
        // Loaded only when needed (0.8 s), and without its types: they declare i32, bool and more for every file.
        const { default: asc }: { default: Compiler } = await import('assemblyscript/asc' as string);
        const entry = id.slice(0, id.lastIndexOf('?'));
        const baseDir = dirname(entry);
        let binary: Uint8Array | undefined;
        const { error, stderr } = await asc.main(
          [basename(entry), '--baseDir', baseDir, '--outFile', 'out.wasm', ...FLAGS],
          {
            readFile: async (name) => {
              const path = resolve(baseDir, name);
              const text = await readFile(path, 'utf8').catch(() => null);
              if (text !== null) this.addWatchFile(path);
              return text;
            },
            writeFile: (_name, contents) => {
              binary = contents;
            },
            listFiles: () => [],
          },
        );
        if (error || !binary) return this.error(`AssemblyScript: ${stderr}${error ?? ''}`);
        const text = Buffer.from(binary).toString('base64');
        const code = `export default new WebAssembly.Module(Uint8Array.from(atob("${text}"), (c) => c.charCodeAt(0)));`;
        return { code, map: { mappings: '' }, moduleType: 'js' };
      },
    },
  };
}
