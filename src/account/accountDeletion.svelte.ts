import { leaveFor } from '#account/signIn.ts';
import { wipeLocalData } from '#account/wipeLocalData.ts';
import { NETWORK_PROBLEM_MESSAGE } from '#api/errorText.ts';
import type { Failure } from '#api/failure.ts';
import {
  deleteMyAccount,
  getMyAccountDeletionPreflight,
  type DeletionPreflight,
} from '#api/people.ts';
import { readSessionToken } from '#api/sessionToken.ts';
import { flushDeferredCommits } from '#app/deferredCommits.ts';
import { showSettings, user } from '#app/stores.ts';
import { textKey, textKeys } from '#base/textKey.ts';

const REFUSALS: Record<string, string> = textKeys({
  primary_admin: 'Reveru Vu - Primary admin cannot be deleted',
  last_admin: 'Reveru Vu - Last admin cannot be deleted',
  old_session: 'Sign in again with a code first',
});

const FAILED = textKey('Reveru Vu - Delete account failed');

/** The way out for good: first what goes, then the phrase and the password, then the deletion. */
export class AccountDeletion {
  preflight = $state.raw<DeletionPreflight>();
  loading = $state(false);
  step = $state<'review' | 'confirm'>('review');
  phrase = $state('');
  password = $state('');
  deleting = $state(false);
  /** A text to translate. */
  error = $state('');

  readonly expectedPhrase = $derived(this.preflight?.confirmation || 'DELETE');
  readonly phraseMatches = $derived(this.phrase === this.expectedPhrase);
  readonly mayDelete = $derived(
    this.preflight?.allowed === true &&
      this.phraseMatches &&
      (!this.preflight.requires_password || this.password !== '') &&
      !this.deleting,
  );
  /** Why this account has to stay, as a text to translate. */
  readonly refusal = $derived(REFUSALS[this.preflight?.blocked_reason ?? ''] ?? '');

  /** Asks whether the account may go. */
  load = async () => {
    this.loading = true;
    this.error = '';
    try {
      this.preflight = await getMyAccountDeletionPreflight(readSessionToken());
    } catch {
      this.error = textKey('Reveru Vu - Delete account preflight failed');
    } finally {
      this.loading = false;
    }
  };

  /** Back to the first step, with nothing typed. */
  restart() {
    this.step = 'review';
    this.phrase = this.password = this.error = '';
  }

  confirm = async () => {
    if (!this.mayDelete) return;
    this.deleting = true;
    this.error = '';
    this.error = await this.#delete();
    if (this.error) {
      this.deleting = false;
      return;
    }
    // The account is gone, whatever happens from here on.
    await wipeLocalData();
    showSettings.set(false);
    user.set(undefined);
    await leaveFor('/access');
  };

  /**
   * Answers why the account is still there: with nothing only when the service says that everything is gone. It
   * says so again to whoever lost its answer.
   */
  async #delete(isAgain = false): Promise<string> {
    await flushDeferredCommits();
    try {
      const answer = await deleteMyAccount(readSessionToken(), this.phrase, this.password);
      return answer?.success === true && answer.identity_revoked === true ? '' : FAILED;
    } catch (failure) {
      const { status } = failure as Failure;
      if (status && status < 500) return FAILED;
      // Nobody knows yet, and the person can ask once more.
      return isAgain ? NETWORK_PROBLEM_MESSAGE : this.#delete(true);
    }
  }
}
