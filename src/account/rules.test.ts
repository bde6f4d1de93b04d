/*
 * Pins down the account rules by example: which passwords and addresses pass, how phone numbers
 * are cleaned and masked, and which failures count as a disabled account.
 */
import { expect, test } from 'vitest';
import {
  accessErrorMessage,
  isValidEmailAddress,
  isValidPassword,
  maskEmailAddress,
  maskPhoneNumber,
  normalizePhoneNumber,
  passwordStrength,
} from '#account/rules.ts';

// Strength is independent of validity: "abcd 1234" earns all three points, its space even counting
// as a special character, yet is refused for that space.
test.each([
  ['abcdefg1', true, 2],
  ['中文密码ab12', true, 3],
  ['abcd123!', true, 3],
  ['abcdefgh', false, 1],
  ['12345678', false, 1],
  ['abcd 1234', false, 3],
  ['abc1234', false, 1],
  ['abcdefghij12345678901', false, 3],
  ['abcdefghijklmn', false, 2],
  ['', false, 0],
])('the password "%s": allowed %s, strength %i', (password, allowed, score) => {
  expect(isValidPassword(password)).toBe(allowed);
  expect(passwordStrength(password).score).toBe(score);
});

test.each([
  [' lin@school.edu.cn ', true],
  ['lin@school', false],
  ['lin yu@school.cn', false],
  ['lin@@school.cn', false],
])('the address "%s" is valid: %s', (address, valid) => {
  expect(isValidEmailAddress(address)).toBe(valid);
});

// 86 is cut off only when exactly 13 digits remain; the 12 digits of the third case just lose
// their last one, and "86123" stays whole.
test.each([
  ['+86 １３８-0013-8000', '13800138000'],
  ['8613800138000', '13800138000'],
  ['138001380001', '13800138000'],
  ['86123', '86123'],
])('the phone field turns "%s" into %s', (typed, shown) => {
  expect(normalizePhoneNumber(typed)).toBe(shown);
});

test('masks leave enough to recognise', () => {
  expect(maskPhoneNumber('13800138000')).toBe('138****8000');
  expect(['li@a.cn', 'lin@a.cn'].map(maskEmailAddress)).toEqual(['li*@a.cn', 'li***@a.cn']);
});

test.each([
  ['账号已被停用，请联系学校'],
  [{ detail: 'ACCOUNT_DISABLED' }],
  [new Error('403 ACCOUNT_DISABLED')],
])('a disabled account is told what to do: %j', (failure) => {
  expect(accessErrorMessage(failure)).toBe('This account has been disabled. Contact your school.');
});
