import { createHash, randomBytes, scrypt, timingSafeEqual } from 'node:crypto';
import { promisify } from 'node:util';

const derive = promisify<string, Buffer, number, Buffer>(scrypt);

export async function hashPassword(password: string) {
  const salt = randomBytes(16);
  const hash = await derive(password, salt, 32);
  return `${salt.toString('base64url')}.${hash.toString('base64url')}`;
}

/** Fits no password, but takes as long: the time tells nobody whether an account is there. */
const NOBODYS = `${'A'.repeat(22)}.${'A'.repeat(43)}`;

export async function isPassword(password: string, stored: string | null | undefined) {
  const [salt, hash] = (stored || NOBODYS).split('.').map((part) => Buffer.from(part, 'base64url'));
  return timingSafeEqual(await derive(password, salt, hash.length), hash);
}

export const newToken = () => randomBytes(32).toString('base64url');

/** Tokens are stored only like this: whoever reads the database can't sign in with it. */
export const fingerprint = (token: string) => createHash('sha256').update(token).digest('hex');

/** The rule of the client's forms, which the service must not rely on. */
export const isAcceptablePassword = (password: unknown): password is string =>
  typeof password === 'string' &&
  /^\S{8,20}$/.test(password) &&
  /[A-Za-z]/.test(password) &&
  /\d/.test(password);
