import { now } from '../base/http.ts';
import { newPerson } from '../people/accounts.ts';
import type { Platform } from '../platform.ts';
import type { Person } from '../records.ts';

const DAY = 24 * 3600;

const accounts: (Partial<Person> & { days: number })[] = [
  { id: 'admin', email: 'admin@tarnis.local', name: '林知远', role: 'admin', days: 400 },
  {
    id: 'principal',
    email: 'principal@tarnis.local',
    name: '周明德',
    days: 380,
  },
  { id: 'teacher', email: 'teacher@tarnis.local', name: '陈雨桐', days: 360 },
  { id: 'student', email: 'student@tarnis.local', name: '李子墨', days: 200 },
  { id: 'newcomer', email: 'new@tarnis.local', name: 'Emma Zhao', days: 3 },
  { id: 'parent', email: 'parent@tarnis.local', name: '李建国', days: 190 },
  { id: 'waiting', email: 'pending@tarnis.local', name: '王小川', role: 'pending', days: 1 },
  {
    id: 'renew',
    email: 'renew@tarnis.local',
    name: '赵一诺',
    must_change_password: true,
    days: 30,
  },
  { id: 'phone', phone: '13800138000', name: '孙浩然', days: 20 },
];

export function seedPeople({ people }: Platform, password: string) {
  for (const { days, ...fields } of accounts) {
    const created_at = now() - days * DAY;
    people.put(newPerson({ ...fields, password: fields.phone ? null : password, created_at }));
  }
}

/** The demo accounts that are still there. */
export const demoLogins = ({ people }: Platform) =>
  accounts
    .map(({ id }) => people.get(id!))
    .filter((person) => person !== undefined)
    .map(({ email, phone, name }) => `${email || phone}  ${name}`);
