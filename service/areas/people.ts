/*
 * Serves accounts: one's own settings and status, finding and viewing other people, and the
 * administrators' list with its edits. A person leaves here either as a card, whose contact
 * `cardFor` masks for viewers who neither typed the address nor answer for that person, or as the
 * fuller row for administrators. Administrators' edits run through `updatePerson`, which collects
 * them in one change and stores it last, after the checks that can refuse it. Handlers that await
 * something read the account again where it may have changed meanwhile.
 */
import { type Context, Hono } from 'hono';
import {
  active,
  administrator,
  bodyOf,
  notFound,
  now,
  pageOf,
  refuse,
  requireShort,
  signedIn,
  type Visit,
} from '../base/http.ts';
import { hashPassword } from '../base/passwords.ts';
import { endAllAccess, endOtherSessions } from '../base/sessions.ts';
import { isLastAdministrator, removePerson } from '../leaving.ts';
import {
  cleanEmail,
  emailOf,
  maskedContact,
  maskPhone,
  personByEmail,
  personByPhone,
  requireEmail,
  requireFreeLogin,
  requirePassword,
  userOf,
} from '../people/accounts.ts';
import { keepPicture, pictureOf, servePicture } from '../people/pictures.ts';
import type { Platform } from '../platform.ts';
import type { Person } from '../records.ts';
import { answersFor, findByName, sharedClasses } from '../school/circle.ts';

const PAGE_SIZE = 30;
/** How many characters each may have: searches read them all. */
const MOST_KEPT = { settings: 4 * 2 ** 20, info: 20_000 };
/** Seconds after somebody's last request in which they count as there. */
const PRESENT_FOR = 180;
/**
 * The only columns that `order_by` can choose; another name falls back to `created_at`.
 */
const SORTABLE = ['role', 'name', 'email', 'last_active_at', 'created_at'] as const;

/** One's own settings, other people, and the administrators' list of all accounts. */
export function people(platform: Platform) {
  const { people, settings } = platform;

  /** Lays what was sent over what is stored by the time it has all arrived: two pages may save at once. */
  const extend = async (c: Context<Visit>, field: 'settings' | 'info') => {
    const sent = await bodyOf(c);
    const { id, [field]: stored } = people.get(c.var.person.id) ?? notFound(c);
    // Only the top level is merged. Stored `{a: 1, b: {x: 1, y: 2}}` with `{b: {x: 3}}` sent
    // becomes `{a: 1, b: {x: 3}}`, so a nested object has to be sent whole, and leaving a key out
    // doesn't remove it.
    const value = { ...stored, ...sent };
    // Measures the merged value and not just what was sent, so many small saves can't add up to
    // more than the limit.
    if (JSON.stringify(value).length > MOST_KEPT[field]) {
      refuse(
        c,
        413,
        '设置内容太大，这次没有保存。请换一张较小的图片。',
        'These settings are too large and were not saved. Choose a smaller picture.',
      );
    }
    return c.json(people.change(id, { [field]: value })[field]);
  };

  /** Whoever doesn't answer for somebody learns no address that they haven't typed themselves. */
  const cardFor = (c: Context<Visit>, person: Person, typed = '') => {
    // An account without an address has none to hide. Otherwise the viewer must have typed it in
    // full or answer for the person; callers that pass no `typed` leave only the latter.
    const isKnown =
      !person.email ||
      cleanEmail(typed) === person.email ||
      answersFor(platform, c.var.person, person.id);
    return { ...nameCardOf(person), ...(!isKnown && { email: maskedContact(person) }) };
  };

  // Stands ahead of `use(active)`, so pictures ask only for `signedIn`. Moved below it, the route
  // would have to pass `active` as well.
  return new Hono<Visit>()
    .get('/:id/profile/image', signedIn, (c) => servePicture(c, platform, c.req.param('id')))
    .use(active)

    .get('/user/settings', (c) => c.json(c.var.person.settings))
    .post('/user/settings/update', (c) => extend(c, 'settings'))
    .post('/user/info/update', (c) => extend(c, 'info'))
    .post('/user/status/update', async (c) => {
      const { status_emoji, status_message } = await bodyOf(c);
      if (!settings.read('policy').ENABLE_USER_STATUS) {
        refuse(c, 403, '管理员关闭了用户状态。', 'Statuses are turned off.');
      }
      const presence = {
        emoji: requireShort(c, 'name', status_emoji),
        message: requireShort(c, 'status', status_message, c.var.person.presence.message),
      };
      return c.json(userOf(c, platform, people.change(c.var.person.id, { presence })));
    })

    .get('/search', (c) => {
      const { query = '', page = '1' } = c.req.query();
      const { person } = c.var;
      // Who knows the whole address or number finds anybody. Parts of them would tell the rest, sign by sign.
      const addressed = personByEmail(platform, query) ?? personByPhone(platform, query);
      // A full address or number gives that one account and nothing else, provided its login is
      // enabled. Otherwise administrators search names and addresses by parts, and everybody else
      // is left to `findByName`.
      const found = addressed?.login_enabled
        ? [addressed]
        : person.role === 'admin'
          ? people
              .all({ login_enabled: true })
              .filter(({ name, email }) => matches([name, email], query))
          : findByName(platform, person, query);
      // Reads the full record for each hit on this page, so the search results need to carry only
      // ids. `total` still counts all hits.
      const users = pageOf(found, page, PAGE_SIZE).flatMap(({ id }) => people.get(id) ?? []);
      return c.json({ users: users.map((one) => cardFor(c, one, query)), total: found.length });
    })

    .get('/', administrator, (c) => {
      const { query, page = '1', order_by, direction, phone_binding } = c.req.query();
      // "bound" keeps accounts with a phone number, any other value keeps those without one, and
      // leaving `phone_binding` out keeps both.
      const found = people
        .all()
        .filter(({ name, email, phone }) => matches([name, email, phone], query))
        .filter(({ phone }) => !phone_binding || !!phone === (phone_binding === 'bound'));
      const sorted = sortPeople(found, order_by, direction);
      return c.json({ users: pageOf(sorted, page, PAGE_SIZE).map(rowOf), total: found.length });
    })
    .get('/all', administrator, (c) => c.json({ users: people.all().map(rowOf) }))

    .get('/:id', (c) => {
      const person = people.get(c.req.param('id')) ?? notFound(c);
      // No typed address is passed on here, so a viewer who isn't an administrator sees the
      // contact masked unless they answer for this person. Somebody last active 179 seconds ago
      // counts as there, at 180 no longer.
      return c.json({
        ...(c.var.person.role === 'admin' ? rowOf(person) : cardFor(c, person)),
        is_active: now() - person.last_active_at < PRESENT_FOR,
        bio: person.bio,
        groups: sharedClasses(platform, c.var.person, person.id),
      });
    })

    .post('/:id/update', administrator, async (c) =>
      c.json(rowOf(await updatePerson(c, platform, c.req.param('id')))),
    )
    .delete('/:id', administrator, (c) => {
      const person = people.get(c.req.param('id')) ?? notFound(c);
      // Whoever sees an older list may not know that somebody has become one.
      if (person.role === 'admin') {
        refuse(
          c,
          409,
          '管理员的账号不能删除。先把角色改成用户。',
          "An administrator's account can't be deleted. Change its role to user first.",
        );
      }
      removePerson(platform, person);
      return c.json(true);
    });
}

async function updatePerson(c: Context<Visit>, platform: Platform, id: string) {
  const { people } = platform;
  const person = people.get(id) ?? notFound(c);
  const { name, email, role, password, profile_image_url, login_enabled } = await bodyOf(c);
  // Collects only what really changes; nothing is written to the account before the last line.
  const change: Partial<Person> = {};

  // A name left blank keeps the present one and isn't refused.
  const newName = requireShort(c, 'name', name, person.name).trim();
  if (newName) change.name = newName;
  if (role === 'admin' || role === 'user' || role === 'pending') change.role = role;
  // A form may send the flag back as it was. `closed_by_school` is cleared only when the login is
  // actually switched, so such a save leaves it alone.
  if (typeof login_enabled === 'boolean' && login_enabled !== person.login_enabled) {
    Object.assign(change, { login_enabled, closed_by_school: null });
  }
  if (password) {
    requirePassword(c, password);
    change.password = await hashPassword(password);
    // The account may have been removed while the password was being hashed.
    if (!people.get(id)) notFound(c);
  }
  // Hashing takes a while: what may be is asked after it. An account without an address shows one that stands
  // in: sent back, it changes nothing.
  if (cleanEmail(email) && cleanEmail(email) !== cleanEmail(emailOf(person))) {
    change.email = requireEmail(c, email);
    requireFreeLogin(c, platform, { email: change.email });
  }
  // A role that isn't being changed counts as "admin" here, so the check runs only when this edit
  // takes the role away or closes the login.
  if ((change.role ?? 'admin') !== 'admin' || change.login_enabled === false) {
    keepOneAdministrator(c, platform, person);
  }
  // Stored at once, so it comes when nothing can be refused any more.
  if (typeof profile_image_url === 'string') {
    change.avatar = keepPicture(platform, id, profile_image_url);
  }
  // The session making the request is spared only when the account is one's own. For anybody else
  // no session is passed to keep.
  const isOwn = id === c.var.person.id;
  // Who changes their own password goes on here.
  if (change.password) endAllAccess(platform, id, isOwn ? c.var.session?.id : undefined);
  else if (change.login_enabled === false) endOtherSessions(platform, id);
  return people.change(id, change);
}

function keepOneAdministrator(c: Context, platform: Platform, person: Person) {
  // Returns quietly for everyone but the last administrator, so the caller can ask without looking
  // at the role first.
  if (!isLastAdministrator(platform, person)) return;
  refuse(
    c,
    409,
    '这是最后一位管理员。先把另一个人设为管理员。',
    'This is the last administrator. Make somebody else one first.',
  );
}

/**
 * A missing or blank query matches everyone, as empty text is part of any text. One matching field
 * is enough.
 */
function matches(texts: string[], query = '') {
  const wanted = query.trim().toLowerCase();
  return texts.some((text) => text.toLowerCase().includes(wanted));
}

function sortPeople(list: Person[], column = 'created_at', direction = 'desc') {
  const field = SORTABLE.find((name) => name === column) ?? 'created_at';
  // Anything but "asc" sorts downwards, so without parameters the newest accounts come first.
  const sign = direction === 'asc' ? 1 : -1;
  return list.toSorted((one, other) => {
    const [a, b] = [one[field], other[field]];
    // The type of the first value decides: times are subtracted, texts compared by Chinese
    // collation. For times 100 and 200 sorted downwards, the result is 100, which puts 200 first.
    return sign * (typeof a === 'number' ? a - Number(b) : a.localeCompare(String(b), 'zh-CN'));
  });
}

/** What everybody may see of somebody else. */
const nameCardOf = (person: Person) => ({
  id: person.id,
  name: person.name,
  email: emailOf(person),
  profile_image_url: pictureOf(person),
  status_emoji: person.presence.emoji,
  status_message: person.presence.message,
});

/**
 * The phone number leaves only in masked form. A `last_active_at` of 0 becomes null, so that it
 * isn't shown as a date.
 */
const rowOf = (person: Person) => ({
  ...nameCardOf(person),
  role: person.role,
  identity_kind: person.email ? 'email' : 'phone',
  phone_masked: maskPhone(person.phone),
  login_enabled: person.login_enabled,
  last_active_at: person.last_active_at || null,
  created_at: person.created_at,
});
