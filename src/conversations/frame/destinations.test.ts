/*
 * Checks which places different people see in the sidebar's column and in the phone's tabs and
 * further places. `enter` puts a person into the stores and lets the two requests answer or fail,
 * after which the derived stores are read as plain strings of ids or paths. The stores live in
 * modules and outlast a test, so the session is forgotten before each one. `isAt` is checked apart
 * from this, with a table of paths.
 */
import { get } from 'svelte/store';
import { beforeEach, expect, test, vi } from 'vitest';
import { listFamilyChildren } from '#api/learning/family.ts';
import { getMyTarnisPermissions, type PermissionSnapshot } from '#api/learning/permissions.ts';
import type { AppConfig, SessionUser } from '#api/session.ts';
import { loadPermissions } from '#app/educationAccess.ts';
import { forgetSession } from '#app/endSession.ts';
import { config, user } from '#app/stores.ts';
import { columnGroups, isAt, lookForFamily } from '#conversations/frame/destinations.ts';
import { morePlaces, tabs } from '#conversations/frame/phoneDestinations.ts';

vi.mock('#api/learning/permissions.ts', () => ({ getMyTarnisPermissions: vi.fn() }));
vi.mock('#api/learning/family.ts', () => ({ listFamilyChildren: vi.fn() }));

let people = 0;

/**
 * Signs in a new person and waits for both answers. For `rights` and `children`, null means that
 * the request fails, which differs from empty rights or a count of 0.
 */
async function enter(
  person: Partial<SessionUser>,
  rights: PermissionSnapshot | null,
  children: number | null,
) {
  user.set({ id: `u${++people}`, role: 'user', ...person } as SessionUser);
  if (rights) vi.mocked(getMyTarnisPermissions).mockResolvedValue(rights);
  else vi.mocked(getMyTarnisPermissions).mockRejectedValue('Offline');
  if (children === null) vi.mocked(listFamilyChildren).mockRejectedValue('Offline');
  else vi.mocked(listFamilyChildren).mockResolvedValue({ count: children });
  await Promise.all([loadPermissions(), lookForFamily()]);
}

/**
 * One string for each group that shows, so a heading that was left out makes the list shorter.
 */
const column = () => get(columnGroups).map(({ entries }) => entries.map(({ id }) => id).join(' '));
const hrefs = (places: { href: string }[]) => places.map(({ href }) => href).join(' ');

beforeEach(async () => {
  await forgetSession();
  config.set({ capabilities: { wrongbook: true } } as unknown as AppConfig);
});

/**
 * Makes the part that a class and a school have in common; only the role differs.
 */
const membership = (role: string) => ({ school: { id: '1', name: '1' }, membership: { role } });
const class_ = { ...membership('student'), class: { id: '1', name: '1' }, permissions: [] };
const principal = { ...membership('principal'), permissions: [] };
const own = 'learning-report practice';
/**
 * In the order of the column, since the joined strings are compared as they are.
 */
const teaching = `classroom wrongbook-review knowledge quiz homework exam ${own}`;
const more = '/community /knowledge /projects /practice /learning-report';

/**
 * Takes the parameters of `enter` as they are, so the rows of the table fail the type check if its
 * signature changes. The three strings are what the column should show.
 */
type Row = [...Parameters<typeof enter>, first: string, second: string, family: string];

// In the second case both requests fail: the school places stay hidden, yet the family view shows,
// because an unknown count lets people look for themselves.
test.each<[string, ...Row]>([
  ['a pupil', {}, { classes: [class_] }, 0, 'wrongbook', `classroom ${own}`, ''],
  ['someone whose rights can’t be read', {}, null, null, 'wrongbook', own, 'family'],
  [
    'a principal who may use knowledge bases',
    { access: { studio: { knowledge_library: true } } },
    { schools: [principal] },
    1,
    'wrongbook edu',
    teaching,
    'family',
  ],
  ['an administrator', { role: 'admin' }, null, 0, 'wrongbook edu', teaching, ''],
])('%s sees the own places', async (_, person, rights, children, first, second, family) => {
  await enter(person, rights, children);
  // Without a family the string would end in a space, hence `trim`.
  expect(column()).toEqual([first, second, `projects community ${family}`.trim()]);

  // Who has the console gets `/edu` as the second tab, and `/classroom` moves to the front of the
  // further places. Others have `/classroom` as their tab, even the person whose column doesn't
  // list it.
  const hasConsole = first.includes('edu');
  const learning = hasConsole ? '/edu' : '/classroom';
  expect(hrefs(get(tabs))).toBe(`/ ${learning} /wrongbook /mobile/me`);
  const last = [family && '/family', person.role === 'admin' && '/control'];
  const expected = [hasConsole && '/classroom', more, ...last].filter(Boolean).join(' ');
  expect(hrefs(get(morePlaces))).toBe(expected);
});

test('a notebook that isn’t offered shows nowhere, and leaves no heading', async () => {
  config.set({ capabilities: { wrongbook: false } } as unknown as AppConfig);
  await enter({}, {}, 0);
  // The first group held nothing but the notebook for this person, so two groups are left of
  // three.
  expect(column()).toEqual([own, 'projects community']);
  expect(hrefs(get(tabs))).toBe('/ /classroom /mobile/me');
});

// `/exams` begins with `/exam` but is another page, and `/project/p1` belongs to `/projects`
// although the paths differ.
test.each([
  ['/', '/', true],
  ['/dialogue/c1', '/', true],
  ['/wrongbook/w1', '/wrongbook', true],
  ['/wrongbook/w1', '/', false],
  ['/project/p1', '/projects', true],
  ['/projects', '/projects', true],
  ['/exams', '/exam', false],
])('%s belongs to %s: %s', (path, href, expected) => {
  expect(isAt(path, { href })).toBe(expected);
});
