import {
  getIdentityPolicy,
  getSmtpPolicy,
  updateIdentityPolicy,
  updateSmtpPolicy,
  type AdminPolicy,
  type SmtpUpdate,
} from '#api/identity.ts';
import { readSessionToken } from '#api/sessionToken.ts';
import { fillEmptied } from '#administration/form/fillEmptied.ts';

/**
 * Who may sign up and how, and the server that mail goes through. Each of the two is sent back only if it has
 * arrived: empty fields must not take the place of what is stored.
 */
export class GeneralSettings {
  policy = $state<AdminPolicy>();
  mail = $state<SmtpUpdate>();
  isPolicyLost = $state(false);
  isMailLost = $state(false);

  loadPolicy = async () => {
    this.isPolicyLost = false;
    const policy = await getIdentityPolicy(readSessionToken()).catch(() => null);
    if (policy) this.policy = policy;
    else this.isPolicyLost = true;
  };

  loadMail = async () => {
    this.isMailLost = false;
    const stored = await getSmtpPolicy(readSessionToken()).catch(() => null);
    if (!stored) return void (this.isMailLost = true);
    this.mail = {
      enable_smtp: Boolean(stored.ENABLE_SMTP),
      host: stored.host || '',
      port: stored.port || '587',
      username: stored.username || '',
      password: stored.password || '',
      sent_from: stored.sent_from || '',
    };
  };

  async savePolicy() {
    const stored = await updateIdentityPolicy(readSessionToken(), this.policy!);
    if (!stored) throw new Error();
    fillEmptied(this.policy!, stored);
  }

  async saveMail() {
    const stored = await updateSmtpPolicy(readSessionToken(), this.mail!);
    if (!stored) throw new Error();
    fillEmptied(this.mail!, stored);
  }
}
