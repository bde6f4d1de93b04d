/*
 * Tables of examples for how typed text is sorted into address, number or id, and for when a login
 * counts as enabled.
 */
import { expect, test } from 'vitest';
import { memberLoginEnabled, parseUserIdentifier } from '#school/people.ts';

// The number with 0086 and the one starting with 12 don't fit the pattern and go out as ids.
test.each([
  [' a@b.cn ', { email: 'a@b.cn' }],
  ['13800138000', { phone: '13800138000' }],
  [' +86 138-0013-8000', { phone: '+86 138-0013-8000' }],
  ['008613800138000', { user_id: '008613800138000' }],
  ['12800138000', { user_id: '12800138000' }],
  ['li-zimo', { user_id: 'li-zimo' }],
])('%j is sent as %j', (typed, field) => {
  expect(parseUserIdentifier(typed)).toEqual(field);
});

test.each([
  [false, { user: { id: 'a', login_enabled: false }, status: 'active' }],
  [true, { user: { id: 'a', login_enabled: true }, status: 'disabled' }],
  [false, { user: { id: 'a' }, status: 'disabled' }],
  [true, {}],
])('a login counts as %s for %j', (enabled, member) => {
  expect(memberLoginEnabled(member)).toBe(enabled);
});
