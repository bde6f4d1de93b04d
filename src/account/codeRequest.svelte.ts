/*
 * Lets one request for a code run at a time: a call is ignored while another is under way or the
 * countdown runs, and only a success starts the countdown, so a failed request can be repeated at
 * once.
 */
import { Countdown } from '#account/countdown.svelte.ts';
import { toErrorMessage } from '#api/errorText.ts';
import type { SentCode } from '#api/identity.ts';
import { textKey } from '#base/textKey.ts';
import { toast } from '#components/common/toast.ts';

export const OPERATION_FAILED = textKey('Operation failed. Please try again later.');

/** Asks for a code to be sent, tells how that went, and lets the next one wait. */
export class CodeRequest {
  sending = $state(false);
  readonly pause = new Countdown();

  async send(call: () => Promise<SentCode | null>, done = textKey('Verification code sent.')) {
    if (this.sending || this.pause.seconds) return;
    this.sending = true;
    try {
      const sent = await call();
      toast.success(done);
      // Without a number from the service, undefined makes the countdown take its default of 60
      // seconds.
      this.pause.start(sent?.cooldown_seconds);
    } catch (failure) {
      toast.error(toErrorMessage(failure, OPERATION_FAILED));
    } finally {
      this.sending = false;
    }
  }
}
