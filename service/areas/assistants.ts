import { Hono } from 'hono';
import { active, type Visit } from '../base/http.ts';
import { DEMO_MODELS } from '../answers/demoModels.ts';
import type { Platform } from '../platform.ts';

export function assistants(_platform: Platform) {
  return new Hono<Visit>().use(active).get('/catalog', (c) => c.json({ data: DEMO_MODELS }));
}
