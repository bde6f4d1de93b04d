import { textKey } from '#base/textKey.ts';

export interface NewAccount {
  name: string;
  email: string;
  password: string;
  role: string;
}

const ROLES = ['admin', 'user', 'pending'];

/**
 * The accounts of an import file, each with the number of its line; none where the line is no account.
 * There is no quoting: a password may hold quotation marks.
 */
export function readAccounts(text: string): { line: number; account?: NewAccount }[] {
  return text
    .replace(/\n$/, '')
    .split('\n')
    .map((row, index) => {
      const cells = row.split(',').map((cell) => cell.trim());
      const [name, email, password, role = ''] = cells;
      const isAccount = cells.length === 4 && ROLES.includes(role.toLowerCase());
      const account = isAccount ? { name, email, password, role: role.toLowerCase() } : undefined;
      return { line: index + 1, account };
    })
    .slice(1);
}

export const BAD_ROW = textKey('Row {{number}}: invalid format.');
