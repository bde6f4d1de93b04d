import { Hono } from 'hono';
import { active, bodyOf, type Visit } from '../base/http.ts';
import type { Platform } from '../platform.ts';

export function people(platform: Platform) {
  return new Hono<Visit>()
    .use(active)
    .get('/user/settings', (c) => c.json(c.var.person.settings))
    .post('/user/settings/update', async (c) => {
      const settings = { ...c.var.person.settings, ...(await bodyOf(c)) };
      return c.json(platform.people.change(c.var.person.id, { settings }).settings);
    });
}
