import { isForOthers } from '../base/hosts.ts';
import { now } from '../base/http.ts';
import { hashPassword, isPassword } from '../base/passwords.ts';
import { endAllAccess } from '../base/sessions.ts';
import { newPerson } from '../people/accounts.ts';
import type { Platform } from '../platform.ts';
import type { Person } from '../records.ts';

const DAY = 24 * 3600;

/** Everybody can read it in the README: it is for a machine that nobody else reaches. */
export const PUBLISHED_PASSWORD = 'Tarnis2026';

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
const accountsIn = ({ people }: Platform) => accounts.flatMap(({ id }) => people.get(id!) ?? []);

async function openedBy(password: string, list: Person[]) {
  const fits = await Promise.all(list.map((person) => isPassword(password, person.password)));
  return list.filter((_, at) => fits[at]);
}

/**
 * Where others reach the service, the published password must open nothing: it gives way to the one that was set.
 * While there is none, this says why the service can't start.
 */
export async function whyNotForOthers(platform: Platform) {
  const { demoPassword } = platform.options;
  if (!isForOthers(platform.options)) return undefined;
  const open = await openedBy(PUBLISHED_PASSWORD, accountsIn(platform));
  if (open.length && demoPassword === PUBLISHED_PASSWORD) {
    return 'Tarnis does not start: others reach it under TARNIS_HOSTS, and its demo accounts still have the password of the README. Give them another one with TARNIS_DEMO_PASSWORD.';
  }
  const password = await hashPassword(demoPassword);
  for (const { id } of open) {
    platform.people.change(id, { password });
    endAllAccess(platform, id);
  }
  return undefined;
}

/** The demo accounts for whoever starts the service, each with what opens it. */
export async function demoLogins(platform: Platform) {
  const { demoPassword } = platform.options;
  let others = accountsIn(platform);
  const lines: string[] = [];
  const tell = (how: string, list: Person[]) => {
    others = others.filter((person) => !list.includes(person));
    if (list.length) lines.push(`Demo accounts, ${how}:`);
    for (const { email, phone, name } of list) lines.push(`  ${email || phone}  ${name}`);
  };
  tell(`password ${PUBLISHED_PASSWORD}`, await openedBy(PUBLISHED_PASSWORD, others));
  tell('password as you set it', await openedBy(demoPassword, others));
  tell('by phone or with a password of their own', others);
  return lines.join('\n');
}
