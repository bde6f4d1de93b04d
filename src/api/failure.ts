import { ownWordsOf, toErrorMessage } from '#api/errorText.ts';
import { isRecord } from '#base/records.ts';
import { textKey } from '#base/textKey.ts';

/** Turns what went wrong into the text to show. */
export type Explain = (failure: unknown, status: number) => string;
export const usualWords: Explain = (failure) => toErrorMessage(failure);

/**
 * A call that the service refused or did not answer. Wherever a text is wanted it reads as its
 * display text alone: `${failure}`, a toast, a field of a record that is stored.
 */
export class Failure extends Error {
  /** The HTTP status of the refusal; 0 when no answer came, or none that can be read. */
  readonly status: number;
  /** What the service has worded for the person. */
  readonly display_text?: string;

  constructor(text: string, status = 0, options: ErrorOptions & { ownWords?: string } = {}) {
    super(text, options);
    this.status = status;
    if (options.ownWords) this.display_text = options.ownWords;
  }

  override toString(): string {
    return this.message;
  }
  toJSON(): string {
    return this.message;
  }
}

/** A call that was refused with this body. */
export function refusal(body: unknown, status: number, explain = usualWords): Failure {
  // A web server in front of the service says it with a page of its own.
  const text = status === 413 && !isRecord(body) ? TOO_LARGE : explain(body, status);
  return new Failure(text, status, { ownWords: ownWordsOf(body) });
}

const TOO_LARGE = textKey('The file is too large for the server. Choose a smaller one.');

/** What broke on the way to the service or back. A refusal stays what it is. */
export function asFailure(cause: unknown, explain = usualWords): Failure {
  return cause instanceof Failure ? cause : new Failure(explain(cause, 0), 0, { cause });
}

/** Whether the service knows nothing of what was asked for, so that trying again is of no use. */
export const isGone = (failure: unknown): boolean =>
  failure instanceof Failure && [404, 410].includes(failure.status);

/** The frame tells about it, whatever has met it. */
export const isSignedOut = (failure: unknown): boolean =>
  failure instanceof Failure && failure.status === 401;
