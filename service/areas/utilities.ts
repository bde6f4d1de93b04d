import { readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { randomUUID } from 'node:crypto';
import { Hono } from 'hono';
import { administrator, type Visit } from '../base/http.ts';
import type { Platform } from '../platform.ts';

export function utilities({ store }: Platform) {
  return new Hono<Visit>().get('/db/download', administrator, (c) => {
    // The file in use may be in the middle of a change; a copy made by the database is whole.
    const copy = join(tmpdir(), `tarnis-${randomUUID()}.db`);
    try {
      store.database.prepare('VACUUM INTO ?').run(copy);
      c.header('Content-Type', 'application/octet-stream');
      c.header('Content-Disposition', 'attachment; filename="tarnis.db"');
      return c.body(readFileSync(copy));
    } finally {
      rmSync(copy, { force: true });
    }
  });
}
