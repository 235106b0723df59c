import { setImmediate as breathe } from 'node:timers/promises';
import { Zip, ZipPassThrough } from 'fflate';

/** Packs without compressing: pictures and PDFs are compressed already. */
export async function zip(entries: readonly { name: string; bytes: Uint8Array }[]): Promise<Buffer> {
  const chunks: Uint8Array[] = [];
  const archive = new Zip((error, chunk) => {
    if (error) throw error;
    chunks.push(chunk);
  });
  for (const { name, bytes } of entries) {
    const entry = new ZipPassThrough(name);
    archive.add(entry);
    entry.push(bytes, true);
    // Checksums take their time, and other callers are waiting.
    await breathe();
  }
  archive.end();
  return Buffer.concat(chunks);
}
