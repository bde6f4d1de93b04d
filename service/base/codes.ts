import { randomInt, randomUUID } from 'node:crypto';

interface Code {
  /** Empty where none went out, because nobody is there to read it. */
  code: string;
  sent: number;
}

const LIFETIME = 10 * 60_000;
const PAUSE = 60_000;

/** Message codes and picture codes. Both live for ten minutes and serve once. */
export class Codes {
  #messages = new Map<string, Code>();
  #pictures = new Map<string, Code>();

  /**
   * A six-digit code for an e-mail address or phone number, for one purpose only, and the seconds until there
   * can be another. Who asks again before goes on with the one that is there.
   */
  issue(target: string, purpose: string, isReader = true) {
    const last = this.#messages.get(key(target, purpose));
    const rest = last ? last.sent + PAUSE - Date.now() : 0;
    if (rest > 0) return { code: '', isNew: false, pause: Math.ceil(rest / 1000) };

    const code = isReader ? String(randomInt(1_000_000)).padStart(6, '0') : '';
    keep(this.#messages, key(target, purpose), code);
    return { code, isNew: true, pause: PAUSE / 1000 };
  }

  /** Whether a code for this purpose is still open: asking again then needs no new picture. */
  isOpen(target: string, purpose: string) {
    return isFresh(this.#messages.get(key(target, purpose)));
  }

  isRight(target: string, purpose: string, given: unknown) {
    const sent = this.#messages.get(key(target, purpose));
    return isFresh(sent) && !!sent.code && String(given).trim() === sent.code;
  }

  /** A code that has served its purpose serves no other, and one that never went out serves none. */
  spend(target: string, purpose: string) {
    this.#messages.delete(key(target, purpose));
  }

  challenge(answer: string) {
    const token = randomUUID();
    keep(this.#pictures, token, answer);
    return token;
  }

  /** One try for each picture. */
  solves(token: unknown, answer: unknown) {
    const shown = this.#pictures.get(String(token));
    this.#pictures.delete(String(token));
    return isFresh(shown) && String(answer).trim().toUpperCase() === shown.code;
  }

  /** What was sent last, newest first, for tests that play the person with the phone. */
  recent() {
    return [...this.#messages, ...this.#pictures]
      .map(([key, { code, sent }]) => {
        const [target, purpose = 'captcha'] = key.split(' ');
        return { target, purpose, code, sent };
      })
      .filter(({ code }) => code)
      .toSorted((one, other) => other.sent - one.sent);
  }

  clear() {
    this.#messages.clear();
    this.#pictures.clear();
  }
}

const key = (target: string, purpose: string) => `${target.toLowerCase()} ${purpose}`;

const isFresh = (code: Code | undefined): code is Code =>
  !!code && code.sent + LIFETIME > Date.now();

/** The oldest come first, and leave when their time is over. */
function keep(codes: Map<string, Code>, key: string, code: string) {
  for (const [old, entry] of codes) {
    if (isFresh(entry)) break;
    codes.delete(old);
  }
  codes.delete(key);
  codes.set(key, { code, sent: Date.now() });
}
