import { get } from 'svelte/store';
import type { AccessFlags } from '#account/accessFlags.ts';
import { Countdown } from '#account/countdown.svelte.ts';
import { generateInitialsImage } from '#account/initialsImage.ts';
import {
  accessErrorMessage,
  DIAL_CODE,
  isValidEmailAddress,
  isValidPassword,
  maskEmailAddress,
  maskPhoneNumber,
  passwordsMatch,
  PHONE_LENGTH,
} from '#account/rules.ts';
import { Failure } from '#api/failure.ts';
import {
  phoneSignIn,
  phoneSignUp,
  registerWithEmailCode,
  resetPasswordWithEmailCode,
  resetPasswordWithPhoneCode,
  sendEmailVerificationCode,
  sendPhoneAuthCode,
  userSignIn,
  userSignUp,
} from '#api/identity.ts';
import type { SessionUser } from '#api/session.ts';
import { dropEndedSession } from '#app/endSession.ts';
import { toast } from '#components/common/toast.ts';
import { i18n } from '#locales/i18n.ts';

export type AccessMode = 'signin' | 'signup' | 'forgot';
export type AccessMethod = 'phone' | 'email';

export const CODE_LENGTH = 6;
const PURPOSES = { signin: 'login', signup: 'register', forgot: 'reset' } as const;

/** What was typed, while its page is away: kept in memory alone, since a password is in it. */
let setAside: Partial<AccessForm> | undefined;

/** Signing in, registering and resetting a password: one form with two steps. */
export class AccessForm {
  mode = $state<AccessMode>('signin');
  method = $state<AccessMethod>('phone');
  step = $state<'start' | 'code'>('start');

  name = $state('');
  email = $state('');
  phone = $state('');
  password = $state('');
  confirmPassword = $state('');
  code = $state('');
  captcha = $state({ token: '', code: '' });
  /** The captcha on screen, to ask for another picture. */
  captchaField = $state.raw<{ refresh: () => Promise<void> } | null>();

  busy = $state<'sending' | 'checking' | 'completing' | null>(null);
  /** A text to translate. */
  error = $state('');
  shaking = $state(false);
  /** Until another code can be sent. */
  readonly pause = new Countdown();

  #flags: () => AccessFlags;
  #complete: (person: SessionUser) => Promise<void>;
  #attempts = 0;
  #submittedCode = '';

  constructor(flags: () => AccessFlags, complete: (person: SessionUser) => Promise<void>) {
    this.#flags = flags;
    this.#complete = complete;
  }

  readonly byPhone = $derived.by(() => this.#flags().phone && this.method === 'phone');
  /** Registering by e-mail takes one step where the service sends no codes. */
  readonly direct = $derived.by(
    () => this.mode === 'signup' && !this.byPhone && !this.#flags().emailCode,
  );
  /** The service has been asked to let the person in: nothing else may happen meanwhile. */
  readonly entering = $derived(this.busy === 'checking' || this.busy === 'completing');

  readonly #newAccountReady = $derived(
    (this.mode !== 'signup' || this.name.trim() !== '') &&
      isValidPassword(this.password) &&
      passwordsMatch(this.password, this.confirmPassword),
  );
  readonly ready = $derived.by(() => {
    if (this.busy) return false;
    if (this.step === 'code')
      return this.code.length === CODE_LENGTH && (this.mode === 'signin' || this.#newAccountReady);
    if (!this.captcha.token || !this.captcha.code) return false;
    if (this.byPhone) return this.phone.length === PHONE_LENGTH;
    if (!isValidEmailAddress(this.email)) return false;
    return this.mode === 'signin' ? this.password !== '' : !this.direct || this.#newAccountReady;
  });

  readonly codeState = $derived.by(() => {
    if (this.error) return 'error';
    if (this.entering) return 'checking';
    return this.code.length === CODE_LENGTH ? 'ready' : 'entry';
  });
  /** Where the person stands on the way in, from 1 to 3. */
  readonly stepNumber = $derived(this.step === 'start' ? 1 : this.mode === 'signin' ? 2 : 3);
  readonly maskedTarget = $derived(
    this.byPhone
      ? `${DIAL_CODE}\u00a0${maskPhoneNumber(this.phone)}`
      : maskEmailAddress(this.email.trim()),
  );

  /** For a page that the person reads in between, such as the terms. */
  setAside() {
    const { mode, method, step, name, email, phone, password, confirmPassword, code } = this;
    setAside = { mode, method, step, name, email, phone, password, confirmPassword, code };
  }

  /** Goes on where the person left to read. */
  resume() {
    Object.assign(this, setAside);
    setAside = undefined;
  }

  switchMode(mode: AccessMode) {
    this.mode = mode;
    this.restart();
  }

  switchMethod(method: AccessMethod) {
    if (method === this.method) return;
    this.method = method;
    this.restart();
  }

  /** Back to the first step. What was typed stays, except the code. */
  restart() {
    // An answer that is still to come belongs to the step that was left.
    this.#attempts++;
    this.busy = null;
    this.step = 'start';
    this.code = this.#submittedCode = this.error = '';
    this.captcha = { token: '', code: '' };
    this.pause.stop();
  }

  async submit() {
    if (!this.ready) return;
    if (this.step === 'code') await this.#submitCode();
    else if (this.byPhone || this.mode === 'forgot') await this.sendCode();
    else if (this.mode === 'signin')
      await this.#enter(() => userSignIn(this.email, this.password, this.captcha));
    else if (!this.direct) await this.sendCode();
    else await this.#enter(() => userSignUp(this.name, this.email, this.password, this.#picture()));
  }

  /**
   * Submits a complete code by itself, the same code only once. After a wrong one it waits until the
   * typing pauses: a code corrected digit by digit is one try. Returns how to call it off.
   */
  submitReadyCode() {
    if (this.code.length < CODE_LENGTH) this.#submittedCode = '';
    if (this.step !== 'code' || !this.ready || this.code === this.#submittedCode) return;
    const timer = setTimeout(() => void this.submit(), this.#submittedCode ? 700 : 0);
    return () => clearTimeout(timer);
  }

  async sendCode() {
    const sent = await this.#ask('sending', () =>
      this.byPhone
        ? sendPhoneAuthCode(this.phone, PURPOSES[this.mode], this.captcha)
        : sendEmailVerificationCode(this.email, this.mode === 'forgot' ? 'reset' : 'register'),
    );
    if (!sent) return;

    const { t } = get(i18n);
    const { preview_code: code = '', cooldown_seconds } = sent.answer ?? {};
    toast.success(
      code ? t('Preview verification code: {{code}}', { code }) : t('Verification code sent.'),
    );
    this.step = 'code';
    this.code = code;
    this.captcha = { token: '', code: '' };
    this.pause.start(cooldown_seconds);
  }

  async #submitCode() {
    const { mode, byPhone, phone, email, name, password, code } = this;
    this.#submittedCode = code;
    if (mode === 'forgot') return this.#resetPassword();
    await this.#enter(() => {
      if (mode === 'signin') return phoneSignIn(phone, code);
      return byPhone
        ? phoneSignUp(phone, code, name, password, this.#picture())
        : registerWithEmailCode(name, email, password, code, this.#picture());
    });
  }

  async #resetPassword() {
    const { byPhone, phone, email, password, code } = this;
    const done = await this.#ask('checking', () =>
      byPhone
        ? resetPasswordWithPhoneCode(phone, code, password)
        : resetPasswordWithEmailCode(email, code, password),
    );
    if (!done) return;
    toast.success(get(i18n).t('Password reset successfully.'));
    this.password = this.confirmPassword = '';
    await dropEndedSession();
    this.switchMode('signin');
  }

  async #enter(openSession: () => Promise<SessionUser>) {
    const opened = await this.#ask('checking', openSession);
    if (!opened) return;
    this.busy = 'completing';
    await this.#complete(opened.answer).finally(() => (this.busy = null));
  }

  /** One call to the service. Undefined when it was refused, which is told here, or left behind. */
  async #ask<Answer>(
    busy: 'sending' | 'checking',
    call: () => Promise<Answer>,
  ): Promise<{ answer: Answer } | undefined> {
    const attempt = ++this.#attempts;
    this.error = '';
    this.busy = busy;
    try {
      const answer = await call();
      if (attempt === this.#attempts) return { answer };
    } catch (failure) {
      if (attempt !== this.#attempts) return;
      // For a while another code takes no new picture; whoever comes back later is asked for one again.
      const isRefused = failure instanceof Failure && failure.status === 400;
      if (busy === 'sending' && this.step === 'code' && isRefused) this.restart();
      this.#refuse(accessErrorMessage(failure));
    } finally {
      if (attempt === this.#attempts) this.busy = null;
    }
  }

  #refuse(message: string) {
    this.error = message;
    this.shaking = this.step === 'code';
    // A picture sent along counts for one try.
    if (!this.direct) void this.captchaField?.refresh();
  }

  #picture = () => generateInitialsImage(this.name);
}
