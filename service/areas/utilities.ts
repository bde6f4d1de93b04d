import { createHash } from 'node:crypto';
import { createReadStream, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { Readable } from 'node:stream';
import { Hono } from 'hono';
import { active, administrator, type Visit } from '../base/http.ts';
import type { Platform } from '../platform.ts';
import { cleanEmail } from './accounts.ts';

export function utilities({ store }: Platform) {
  return new Hono<Visit>()
    .get('/gravatar', active, (c) => {
      const name = createHash('sha256')
        .update(cleanEmail(c.req.query('email')))
        .digest('hex');
      return c.json(`https://www.gravatar.com/avatar/${name}?d=mp`);
    })
    .get('/db/download', administrator, (c) => {
      // The file in use may be in the middle of a change; a copy made by the database is whole. Nobody else
      // on this machine can look into a folder of mkdtemp.
      const folder = mkdtempSync(join(tmpdir(), 'tarnis-'));
      const remove = () => rmSync(folder, { recursive: true, force: true });
      try {
        const copy = join(folder, 'tarnis.db');
        store.database.prepare('VACUUM INTO ?').run(copy);
        const file = createReadStream(copy).on('close', remove);
        c.header('Content-Type', 'application/octet-stream');
        c.header('Content-Disposition', 'attachment; filename="tarnis.db"');
        return c.body(Readable.toWeb(file) as ReadableStream<Uint8Array<ArrayBuffer>>);
      } catch (error) {
        remove();
        throw error;
      }
    });
}
