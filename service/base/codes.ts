import { randomInt, randomUUID } from 'node:crypto';

interface Code {
  code: string;
  expires: number;
  attempts: number;
  sent: number;
}

const LIFETIME = 10 * 60_000;
const ATTEMPTS = 5;
const COOLDOWN_SECONDS = 60;

/** Message codes and picture codes: they live for ten minutes and bear few guesses. */
export class Codes {
  #codes = new Map<string, Code>();
  #announce: (line: string) => void;

  constructor(announce: (line: string) => void) {
    this.#announce = announce;
  }

  /** Sends a six-digit code to an e-mail address or phone number, for one purpose only. */
  send(target: string, purpose: string) {
    const code = String(randomInt(1_000_000)).padStart(6, '0');
    this.#keep(key(target, purpose), code);
    this.#announce(`Code for ${target} (${purpose}): ${code}`);
    return this.pretend();
  }

  /** The same answer where no code goes out, because nobody is there to read it. */
  pretend() {
    return { sent: true, cooldown_seconds: COOLDOWN_SECONDS };
  }

  /** Whether a code for this purpose is still open: asking again then needs no new image code. */
  isOpen(target: string, purpose: string) {
    return (this.#codes.get(key(target, purpose))?.expires ?? 0) > Date.now();
  }

  isRight(target: string, purpose: string, code: unknown) {
    return this.#matches(key(target, purpose), code);
  }

  /** A code that has served its purpose serves no other. */
  spend(target: string, purpose: string) {
    this.#codes.delete(key(target, purpose));
  }

  challenge(answer: string) {
    const token = randomUUID();
    this.#keep(token, answer);
    return token;
  }

  solves(token: unknown, answer: unknown) {
    const right = typeof token === 'string' && this.#matches(token, answer);
    this.#codes.delete(String(token));
    return right;
  }

  /** What was sent last, newest first, for tests that play the person with the phone. */
  recent() {
    return [...this.#codes]
      .map(([key, { code, sent }]) => {
        const [target, purpose = 'captcha'] = key.split(' ');
        return { target, purpose, code, sent };
      })
      .toSorted((one, other) => other.sent - one.sent);
  }

  clear() {
    this.#codes.clear();
  }

  #keep(key: string, code: string) {
    for (const [old, { expires }] of this.#codes) {
      if (expires < Date.now()) this.#codes.delete(old);
    }
    const sent = Date.now();
    this.#codes.delete(key);
    this.#codes.set(key, { code, sent, expires: sent + LIFETIME, attempts: 0 });
  }

  #matches(key: string, given: unknown) {
    const code = this.#codes.get(key);
    if (!code || code.expires < Date.now()) return false;
    code.attempts += 1;
    if (code.attempts > ATTEMPTS) this.#codes.delete(key);
    return code.attempts <= ATTEMPTS && String(given).trim().toUpperCase() === code.code;
  }
}

const key = (target: string, purpose: string) => `${target.toLowerCase()} ${purpose}`;
