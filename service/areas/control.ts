/*
 * Lets a test read sign-in codes, act as a chosen person, push events, cut connections, age
 * sessions and return the whole service to its seeded state. Routes that concern one person accept
 * any login and resolve it in one helper, which ends in `notFound` when nobody matches.
 */
import { randomInt } from 'node:crypto';
import { type Context, Hono } from 'hono';
import { bodyOf, notFound, textOf, type Visit } from '../base/http.ts';
import { fingerprint } from '../base/passwords.ts';
import { closeSession } from '../base/sessions.ts';
import { newPerson, personByEmail, personByPhone, welcome } from '../people/accounts.ts';
import type { Platform } from '../platform.ts';
import { seed } from '../seeds/seed.ts';

/** What browser tests can't bring about from outside. Open only on demand. */
export function control(platform: Platform) {
  const { codes, people, sessions, store } = platform;
  const named = (c: Context, login: unknown) => {
    // The text is tried as an id, then as an email, then as a phone number, and the first match
    // wins.
    const text = textOf(login);
    const person =
      people.get(text) ?? personByEmail(platform, text) ?? personByPhone(platform, text);
    return person ?? notFound(c);
  };

  return new Hono<Visit>()
    .use(async (c, next) => {
      if (c.req.header('sec-fetch-site') === 'cross-site') notFound(c);
      await next();
    })
    .get('/codes', (c) => c.json(codes.recent()))

    .post('/sign-in', async (c) => {
      const { person } = await bodyOf(c);
      return welcome(c, platform, named(c, person));
    })
    .post('/newcomer', (c) => {
      // Padding keeps the number at eleven digits: a draw of 4213 becomes 19000004213.
      const phone = `190${String(randomInt(1e8)).padStart(8, '0')}`;
      return welcome(c, platform, people.put(newPerson({ name: '王小雨', phone })), { phone });
    })
    .post('/event', async (c) => {
      const { person, event = 'tarnis:conversation', payload } = await bodyOf(c);
      platform.realtime.send(named(c, person).id, textOf(event), payload);
      return c.json(true);
    })
    .post('/drop-sockets', async (c) => {
      const { person } = await bodyOf(c);
      // Without a person the id is undefined, the same call that the reset makes to drop
      // connections in general.
      platform.realtime.drop(person ? named(c, person).id : undefined);
      return c.json(true);
    })
    .post('/session', async (c) => {
      const { person, token, expires_at } = await bodyOf(c);
      // Sessions are looked up by the fingerprint of their token. A token selects that one session
      // and takes precedence over a person, who stands for all of theirs.
      const list = token
        ? [sessions.get(fingerprint(textOf(token))) ?? notFound(c)]
        : sessions.all({ owner: named(c, person).id });
      for (const { id } of list) {
        // Any number, even 0, keeps the session and only moves its expiry; without one the session
        // is closed.
        if (typeof expires_at === 'number') sessions.change(id, { expires_at });
        else closeSession(platform, id);
      }
      return c.json({ sessions: list.length });
    })
    .post('/reset', async (c) => {
      // Running answers and connections end before the store is emptied, so that they don't carry
      // on over cleared data. The reply waits for the seed.
      platform.answers.stopAll();
      platform.realtime.drop();
      codes.clear();
      store.clear();
      platform.usage.clear();
      await seed(platform);
      return c.json(true);
    });
}
