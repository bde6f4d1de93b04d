/*
 * Pins down which text a person gets to see for a failure, and which failures count as missing
 * authentication. Both tables put the expected result first.
 */
import { expect, test } from 'vitest';
import {
  isAuthError,
  NETWORK_PROBLEM_MESSAGE as NETWORK,
  SLOW_NETWORK_MESSAGE as SLOW,
  toErrorMessage,
} from '#api/errorText.ts';

// A row holds the expected text, the failure and perhaps a fallback. With `null` alone the result
// is NETWORK, because the default fallback "Request failed" itself matches a technical pattern.
test.each<[string, unknown, string?]>([
  ['Wrong code', ' Wrong code '],
  ['Unable to delete this account.', null, 'Unable to delete this account.'],
  [NETWORK, null],
  [NETWORK, { detail: [{ loc: ['body'], msg: 'field required' }] }],
  [NETWORK, new TypeError('Failed to fetch')],
  [NETWORK, 'The provider answered 503'],
  ['The provider answered 503', { detail: '', display_text: 'The provider answered 503' }],
  [NETWORK, new Error('Unable to preload CSS for http://localhost/_tarnis/search.css')],
  [NETWORK, new TypeError('Importing a module script failed.')],
  ['图片“505.jpg”读不出来，请换一张。', '图片“505.jpg”读不出来，请换一张。'],
  [SLOW, new Error('Session user timed out during startup')],
  ['401: please sign in again', '401: please sign in again'],
  ['Taken', { error: { message: ' ' }, message: 'Taken' }],
  ['Taken', { detail: { message: 'Taken' } }],
  ['Taken', { content: '{"error":"Taken"}' }],
  ['Taken', "409: {'detail': 'Taken', 'retry': False, 'at': None}"],
  ["It's None of yours", `403: {'detail': "It's None of yours"}`],
  ["Can't", String.raw`{'detail': 'Can\'t'}`],
  ['[draft] Taken', '[draft] Taken'],
])('%j for %j', (expected, failure, fallback) => {
  // In rows without a third entry `fallback` is undefined, which lets the function's own default
  // apply.
  expect(toErrorMessage(failure, fallback)).toBe(expected);
});

test.each([
  [true, { status: '401' }],
  [true, Object.assign(new Error(''), { status: 403 })],
  [true, new Error('UNAUTHORIZED request')],
  [true, 'refused (403)'],
  [false, 'room 4031'],
  [false, { status: 500 }],
  [false, null],
])('is an authentication failure: %j for %j', (expected, failure) => {
  // `'401'` counts because the status is made a number; `'room 4031'` doesn't, because the pattern
  // wants 403 as a whole word.
  expect(isAuthError(failure)).toBe(expected);
});
