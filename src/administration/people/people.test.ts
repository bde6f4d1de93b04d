/*
 * Runs the import parser and the account row helpers on small literals, with the current time
 * passed in as a number.
 */
import { expect, test } from 'vitest';
import { readAccounts } from '#administration/people/accountImport.ts';
import { isUserOnline, loginMethods } from '#administration/people/accountRow.ts';

test('an import keeps what a password holds and names the lines that are no accounts', () => {
  const text =
    'Name,Email,Password,Role\r\n李雷,li@x.cn,"a"b",Admin\r\na,b,c,d,user\r\nx,y,z,owner\r\n';
  expect(readAccounts(text)).toEqual([
    { line: 2, account: { name: '李雷', email: 'li@x.cn', password: '"a"b"', role: 'admin' } },
    { line: 3 },
    { line: 4 },
  ]);
});

const account = { id: '1', name: '李雷', email: '', role: 'user', created_at: 1 } as const;

// 1000 - 821 = 179 is below the limit of 180 seconds; 1000 - 820 = 180 no longer is.
test('somebody is online for three minutes', () => {
  expect(isUserOnline({ ...account, last_active_at: 821 }, 1000)).toBe(true);
  expect(isUserOnline({ ...account, last_active_at: 820 }, 1000)).toBe(false);
  expect(isUserOnline(account, 1000)).toBe(false);
});

test('an account that nobody signs in to says so', () => {
  expect(loginMethods(account)).toEqual(['Internal account']);
  expect(loginMethods({ ...account, phone_masked: '138****8000' })).toEqual(['Phone']);
});
