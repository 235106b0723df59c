/*
 * Turns a password into `salt:hash`, both in base64, and checks a later one by deriving it again
 * with the stored salt. NFC makes composed and decomposed typing of the same letters equal.
 */
import { randomBytes, scrypt, timingSafeEqual } from 'node:crypto';
import { promisify } from 'node:util';

const derive = promisify(scrypt) as (password: string, salt: Buffer, length: number) => Promise<Buffer>;

export async function hashPassword(password: string): Promise<string> {
  const salt = randomBytes(16);
  return `${salt.toString('base64')}:${(await derive(password.normalize('NFC'), salt, 32)).toString('base64')}`;
}

export async function passwordFits(password: string, stored: string): Promise<boolean> {
  const [salt = '', hash = ''] = stored.split(':');
  const expected = Buffer.from(hash, 'base64');
  const actual = await derive(password.normalize('NFC'), Buffer.from(salt, 'base64'), 32);
  // `timingSafeEqual` throws on unequal lengths, so these are compared first.
  return expected.length === actual.length && timingSafeEqual(expected, actual);
}
