import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto';
import { existsSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Context } from 'hono';
import { refuse } from './http.ts';
import { fingerprint } from './passwords.ts';

const VEIL = '••••••••';

/** Keeps what the service itself must read again, such as keys of model providers, but nobody else. */
export class Vault {
  #key: Buffer;

  /** The key lies beside the database, not in it: a copy of the database gives nothing away. */
  constructor(folder?: string) {
    const file = folder && join(folder, 'vault.key');
    const stored = file && existsSync(file) ? readFileSync(file) : null;
    // A first start that was cut off may have left half of it.
    this.#key = stored?.length === 32 ? stored : randomBytes(32);
    if (file && this.#key !== stored) writeFileSync(file, this.#key, { mode: 0o600 });
  }

  seal(secret: string) {
    if (!secret) return '';
    const nonce = randomBytes(12);
    const cipher = createCipheriv('aes-256-gcm', this.#key, nonce);
    const sealed = Buffer.concat([cipher.update(secret, 'utf8'), cipher.final()]);
    return Buffer.concat([nonce, cipher.getAuthTag(), sealed]).toString('base64');
  }

  /** What was sealed with another key, or by somebody else, counts as empty and can be entered again. */
  open(sealed: string) {
    const bytes = Buffer.from(sealed, 'base64');
    try {
      const decipher = createDecipheriv('aes-256-gcm', this.#key, bytes.subarray(0, 12));
      decipher.setAuthTag(bytes.subarray(12, 28));
      return decipher.update(bytes.subarray(28), undefined, 'utf8') + decipher.final('utf8');
    } catch {
      return '';
    }
  }

  /** What a form shows in place of the secret, and sends back when it stays as it was. */
  veil(sealed: string) {
    const secret = this.open(sealed);
    return secret && VEIL + fingerprint(secret).slice(0, 6);
  }

  /** Seals what a form sent, unless that is the veil of a secret known already. */
  take(given: string, known: string[]) {
    if (!given.startsWith(VEIL)) return this.seal(given);
    return known.find((sealed) => this.veil(sealed) === given) ?? '';
  }
}

/** A secret from a form, sealed. Its veil leaves the stored one as it is; a part of a veil is a slip. */
export function takeSecret(c: Context, vault: Vault, given: string, stored: string) {
  if (given.includes(VEIL.slice(0, 2)) && given !== vault.veil(stored)) {
    refuse(
      c,
      400,
      '请输入完整的密码或密钥，或者保留原来的。',
      'Enter the whole password or key, or leave the old one as it was.',
    );
  }
  return vault.take(given, [stored]);
}
