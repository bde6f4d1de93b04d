import { Hono } from 'hono';
import { active, type Visit } from '../base/http.ts';

/** This service has no voice of its own: the client offers those of the device. */
export const speech = () =>
  new Hono<Visit>().use(active).get('/voices', (c) => c.json({ voices: [] }));
