import { onDestroy } from 'svelte';
import { get } from 'svelte/store';
import { CodeRequest } from '#account/codeRequest.svelte.ts';
import { getPhoneBinding, sendCurrentPhoneCode } from '#api/identity.ts';
import { readSessionToken } from '#api/sessionToken.ts';
import { user } from '#app/stores.ts';
import { textKey } from '#base/textKey.ts';

/**
 * Before it changes how they sign in, somebody shows that the account is theirs: by its password, or by a code that
 * goes to what they have, where there is no password or they forgot it. Made by the component that asks.
 */
export class OwnerProof {
  hasPassword: () => boolean;
  password = $state('');
  code = $state('');
  forgot = $state(false);
  readonly byCode = $derived.by(() => this.forgot || !this.hasPassword());
  readonly request = new CodeRequest();

  constructor(hasPassword: () => boolean) {
    this.hasPassword = hasPassword;
    onDestroy(() => this.request.pause.stop());
  }

  /** What the person gives; the other of the two is empty. */
  get given() {
    return this.byCode ? { password: '', code: this.code } : { password: this.password, code: '' };
  }
  /** What is still to be typed, as a text to translate; empty when nothing is. */
  get missing() {
    if (this.byCode)
      return this.code ? '' : textKey("Please enter the code that confirms it's you.");
    return this.password ? '' : textKey('Please enter your current password.');
  }

  send = () => this.request.send(() => sendCurrentPhoneCode(readSessionToken()));

  empty() {
    this.password = this.code = '';
    this.forgot = false;
    this.request.pause.stop();
  }
}

/** Where the code goes; empty when nobody can say. */
export const ownContact = () =>
  getPhoneBinding(readSessionToken()).then(
    ({ phone }) => phone || get(user)?.email || '',
    () => '',
  );
