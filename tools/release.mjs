/** Starts one of the makers' tools of `desktop/src/release`, on a fresh clone too. */
import { existsSync } from 'node:fs';
import { installPackages, run } from './setup.mjs';

const [name, ...options] = process.argv.slice(2);
const tool = `desktop/out/${name}.js`;
installPackages();
// The others leave the shell as it was assembled, with the service's address that it was given then.
if (name === 'assemble' || !existsSync(tool)) run(process.execPath, 'tools/build.mjs', 'desktop');
run(process.execPath, tool, ...options);
