/** Writes the notices that the licences of a workspace's packages ask for into its build. */
import { existsSync, readdirSync, readFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import type { Plugin } from 'vite';

interface Description {
  name: string;
  version: string;
  license?: string;
  author?: string | { name: string };
  homepage?: string;
  repository?: string | { url: string };
  dependencies?: Record<string, string>;
}

const HEADING = `TAVO LABS is made with the packages below, each under its own licence. Their source is to be had at the
addresses named. A package that brings no text of its licence is under the same terms as the others of that licence.`;
/** The speech package needs them only in Node: they never reach a page. */
const NOT_SHIPPED = ['sharp', 'onnxruntime-node'];
/** Their code enters every build of pages, though they are its tools. */
const PAGE_TOOLS = ['tailwindcss'];

const describe = (folder: string): Description =>
  JSON.parse(readFileSync(join(folder, 'package.json'), 'utf8'));

function findPackage(name: string, from: string): string {
  const folder = join(from, 'node_modules', name);
  if (existsSync(folder)) return folder;
  if (dirname(from) === from) throw new Error(`The package ${name} is not installed.`);
  return findPackage(name, dirname(from));
}

function noticeOf(folder: string): string {
  const { name, version, license, author, homepage, repository } = describe(folder);
  const texts = [folder, join(folder, 'dist')].filter(existsSync).flatMap((place) =>
    readdirSync(place, { withFileTypes: true })
      .filter((entry) => entry.isFile() && /^(licen[cs]e|notice|copyright)/i.test(entry.name))
      .map((entry) => readFileSync(join(place, entry.name), 'utf8').trim()),
  );
  const maker = typeof author === 'object' ? author.name : author;
  const source = (typeof repository === 'object' ? repository.url : repository) ?? homepage;
  return [`${name} ${version} (${license})`, maker, source, ...texts].filter(Boolean).join('\n');
}

export function notices(workspace: string): Plugin {
  return {
    name: 'notices',
    generateBundle() {
      // Grows while it is walked, until nothing needs more.
      const folders = new Set([workspace, ...PAGE_TOOLS.map((name) => findPackage(name, workspace))]);
      for (const folder of folders)
        for (const name of Object.keys(describe(folder).dependencies ?? {}))
          if (!NOT_SHIPPED.includes(name) && !name.startsWith('@types/'))
            folders.add(findPackage(name, folder));
      const all = [...folders].slice(1).map(noticeOf).sort();
      const source = [HEADING, ...all].join(`\n\n${'-'.repeat(80)}\n\n`);
      this.emitFile({ type: 'asset', fileName: 'THIRD-PARTY-NOTICES.txt', source: `${source}\n` });
    },
  };
}
