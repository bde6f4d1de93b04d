import { Hono } from 'hono';
import { active, bodyOf, type Visit } from '../base/http.ts';
import type { Platform } from '../platform.ts';

export function jobs({ answers }: Platform) {
  return new Hono<Visit>()
    .use(active)
    .post('/assistant-runtime/completed', async (c) => {
      const { messages } = await bodyOf(c);
      return c.json({ messages: Array.isArray(messages) ? messages : [] });
    })
    .post('/stop/:id', (c) => c.json({ stopped: answers.stop(c.req.param('id'), c.var.person.id) }))
    .get('/conversation/:id', (c) =>
      c.json({ task_ids: answers.tasksOf(c.req.param('id'), c.var.person.id) }),
    );
}
