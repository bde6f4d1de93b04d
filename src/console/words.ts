import { textKeys } from '#base/textKey.ts';
import type { Translator } from '#locales/translator.ts';

/** The words of the service that people read. An unknown one stands as it came. */
const WORDS: Record<string, string> = textKeys({
  active: 'Console - Active',
  frozen: 'Console - AI chat frozen',
  graduated: 'Console - Graduated',
  archived: 'Console - Archived',
  password: 'Console - Initial password',
  email_code: 'Console - No password yet',
  signed_in: 'Console - Has signed in',
  waiting: 'Console - Not signed in yet',
  ready: 'Ready',
  created: 'Created',
  attached: 'Attached',
  pending: 'Console - Asked to join',
  error: 'Console - Row has a mistake',
  alert_open: 'Console - Alert is open',
  block: 'Block',
  alert: 'Alert only',
  mask: 'Mask',
  closed: 'Closed all day',
  open: 'Open all day',
  safety: 'Console - Safety',
  bullying: 'Console - Bullying',
  fraud: 'Console - Fraud',
  privacy: 'Console - Privacy',
  study: 'Console - Study',
  exam: 'Console - Exams',
  reading: 'Console - Reading',
  health: 'Console - Health',
});
export const wordFor = (value = '') => WORDS[value] ?? value;

/** What the service calls a word that somebody reads in a form, and may have typed over. */
export const valueFor = (text: string, { t }: Pick<Translator, 't'>) =>
  Object.keys(WORDS).find((value) => t(WORDS[value]) === text) ?? text;
