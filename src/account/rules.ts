import { toErrorMessage } from '#api/errorText.ts';
import { textKey, textKeys } from '#base/textKey.ts';

export const PASSWORD_RULE = textKey(
  'Password must be 8-20 characters and include letters and numbers.',
);

export function isValidPassword(password: string): boolean {
  return /^\S{8,20}$/.test(password) && hasLetterAndDigit(password);
}

const hasLetterAndDigit = (text: string) => /[A-Za-z]/.test(text) && /[0-9]/.test(text);

export function passwordsMatch(password: string, confirmation: string): boolean {
  return password !== '' && password === confirmation;
}

/** Advice only. The label is a text to translate. */
export function passwordStrength(password: string): { score: number; label: string } {
  if (!password) return { score: 0, label: PASSWORD_RULE };
  const points = [
    password.length >= 8,
    hasLetterAndDigit(password),
    /[^A-Za-z0-9]/.test(password) || password.length >= 14,
  ].filter(Boolean).length;
  const score = Math.max(1, points);
  return {
    score,
    label: textKeys(['Weak password', 'Medium password', 'Strong password'])[score - 1],
  };
}

export function isValidEmailAddress(text: string): boolean {
  return /^[^\s@]+@[^\s@]+\.[^\s@]+$/.test(text.trim());
}

/** The one country whose numbers get codes. */
export const DIAL_CODE = '+86';
/** Digits of a number in Mainland China. */
export const PHONE_LENGTH = 11;

/** What a phone field shows: the national number in plain digits, whatever was typed or pasted. */
export function normalizePhoneNumber(text: string, length = PHONE_LENGTH): string {
  const digits = text
    .replace(/[０-９]/g, (digit) => String.fromCharCode(digit.charCodeAt(0) - 65248))
    .replace(/[^0-9]/g, '');
  const withCountry = digits.length === length + 2 && digits.startsWith('86');
  return digits.slice(withCountry ? 2 : 0).slice(0, length);
}

export const isMainlandNumber = (text: string) => /^1[3-9]\d{9}$/.test(normalizePhoneNumber(text));

export function maskPhoneNumber(number: string): string {
  if (!number) return '138****8888';
  return number.length > 7 ? `${number.slice(0, 3)}****${number.slice(-4)}` : number;
}

/** Empty for a text without "@". */
export function maskEmailAddress(address: string): string {
  const [name, domain] = address.split('@');
  if (domain === undefined) return '';
  return `${name.slice(0, 2)}${name.length > 2 ? '***' : '*'}@${domain}`;
}

/** The text for a refused sign-in, registration or reset. */
export function accessErrorMessage(failure: unknown): string {
  const { detail, message } = Object(failure);
  const text = [failure, detail, message].find((value) => typeof value === 'string' && value);
  if (/ACCOUNT_DISABLED|账号已被停用/.test(String(text)))
    return textKey('This account has been disabled. Contact your school.');
  return toErrorMessage(failure, 'Uh-oh! There was an issue with the response.');
}
