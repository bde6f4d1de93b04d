import {
  getIdentityPolicy,
  getSmtpPolicy,
  updateIdentityPolicy,
  updateSmtpPolicy,
  type AdminPolicy,
  type SmtpSettings,
  type SmtpUpdate,
} from '#api/identity.ts';
import { readSessionToken } from '#api/sessionToken.ts';
import { changesIn, isSame } from '#base/records.ts';
import { storeChanges } from '#administration/form/storeChanges.ts';

const mailForm = (stored: SmtpSettings): SmtpUpdate => ({
  enable_smtp: Boolean(stored.ENABLE_SMTP),
  host: stored.host || '',
  port: stored.port || '587',
  username: stored.username || '',
  password: stored.password || '',
  sent_from: stored.sent_from || '',
});

interface Forms {
  policy?: AdminPolicy;
  mail?: SmtpUpdate;
}

/**
 * Who may sign up and how, and the server that mail goes through. Each of the two is sent back only if it has
 * arrived: empty fields must not take the place of what is stored.
 */
export class GeneralSettings {
  policy = $state<AdminPolicy>();
  mail = $state<SmtpUpdate>();
  isPolicyLost = $state(false);
  isMailLost = $state(false);
  /** Both as they were loaded, or stored last. */
  #loaded = $state.raw<Forms>({});
  /** What was typed before a reload and waits for its form. */
  #kept: Forms = {};

  /** What is edited and not stored. */
  readonly changes = $derived({
    policy: changesIn(this.policy ?? {}, this.#loaded.policy),
    mail: changesIn(this.mail ?? {}, this.#loaded.mail),
  });

  restore = (kept: Forms) => {
    this.#kept = kept;
    this.#show(this.#loaded);
  };

  #show({ policy, mail }: Forms) {
    const kept = this.#kept;
    this.#loaded = { policy: policy ?? this.#loaded.policy, mail: mail ?? this.#loaded.mail };
    if (policy) this.policy = { ...policy, ...kept.policy };
    if (mail) this.mail = { ...mail, ...kept.mail };
    this.#kept = { policy: policy ? undefined : kept.policy, mail: mail ? undefined : kept.mail };
  }

  loadPolicy = async () => {
    this.isPolicyLost = false;
    const policy = await getIdentityPolicy(readSessionToken()).catch(() => null);
    if (policy) this.#show({ policy });
    else this.isPolicyLost = true;
  };

  loadMail = async () => {
    this.isMailLost = false;
    const stored = await getSmtpPolicy(readSessionToken()).catch(() => null);
    if (stored) this.#show({ mail: mailForm(stored) });
    else this.isMailLost = true;
  };

  async savePolicy() {
    const token = readSessionToken();
    const edited = $state.snapshot(this.policy!);
    const stored = await storeChanges({
      edited,
      loaded: this.#loaded.policy ?? {},
      read: () => getIdentityPolicy(token),
      write: (policy) => updateIdentityPolicy(token, policy),
    });
    // What was typed meanwhile stays, and follows with the next save.
    if (isSame(this.policy, edited)) this.#show({ policy: stored });
  }

  async saveMail() {
    const token = readSessionToken();
    const edited = $state.snapshot(this.mail!);
    const stored = await storeChanges({
      edited,
      loaded: this.#loaded.mail!,
      read: async () => mailForm(await getSmtpPolicy(token)),
      write: (mail) => updateSmtpPolicy(token, mail),
    });
    if (isSame(this.mail, edited)) this.#show({ mail: stored });
  }
}
