import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto';
import { existsSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { DesktopRuntime } from './types.ts';

const CIPHER = 'aes-256-gcm';
const KEY_BYTES = 32;
const IV_BYTES = 12;
const TAG_BYTES = 16;

/** Where the platform protects no data: AES-256-GCM with a random key, in a file that only the user can read. */
export function fileProtection(folder: string): DesktopRuntime['protection'] {
  const file = join(folder, 'protection-key');
  const key = () => {
    // A crash right after it was written may leave the file empty.
    const kept = existsSync(file) ? readFileSync(file) : undefined;
    if (kept?.length === KEY_BYTES) return kept;
    const fresh = randomBytes(KEY_BYTES);
    writeFileSync(file, fresh, { mode: 0o600 });
    return fresh;
  };
  return {
    async encrypt(text) {
      const iv = randomBytes(IV_BYTES);
      const cipher = createCipheriv(CIPHER, key(), iv);
      const data = Buffer.concat([cipher.update(text, 'utf8'), cipher.final()]);
      return Buffer.concat([iv, cipher.getAuthTag(), data]);
    },
    async decrypt(data) {
      const decipher = createDecipheriv(CIPHER, key(), data.subarray(0, IV_BYTES), {
        authTagLength: TAG_BYTES,
      });
      decipher.setAuthTag(data.subarray(IV_BYTES, IV_BYTES + TAG_BYTES));
      return decipher.update(data.subarray(IV_BYTES + TAG_BYTES), undefined, 'utf8') + decipher.final('utf8');
    },
  };
}
