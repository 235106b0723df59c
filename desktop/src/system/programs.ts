import { execFile } from 'node:child_process';

const MOST_OUTPUT_BYTES = 8 * 1024 * 1024;
const LONGEST_COMPLAINT = 400;

/** Runs a program without a window and gives its output; fails with what it complains of. A limit of 0 is none. */
export type Run = (command: string, args: string[], limitMs: number, input?: string) => Promise<string>;

export const run: Run = (command, args, limitMs, input) =>
  new Promise((resolve, reject) => {
    const options = { windowsHide: true, timeout: limitMs, maxBuffer: MOST_OUTPUT_BYTES };
    const { stdin } = execFile(command, args, options, (error, output, complaint) => {
      if (error) reject(new Error((complaint.trim() || error.message).slice(0, LONGEST_COMPLAINT)));
      else resolve(output);
    });
    stdin?.on('error', (error) => input && reject(error));
    stdin?.end(input);
  });
