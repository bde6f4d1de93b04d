import { createHash } from 'node:crypto';
import { createReadStream, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { Readable } from 'node:stream';
import { Worker } from 'node:worker_threads';
import { Hono } from 'hono';
import { encodeQR } from 'qr';
import { isRecord } from '#base/records.ts';
import type { ChatForPdf } from '#documents/chatPdf.ts';
import {
  active,
  administrator,
  bodyOf,
  refuse,
  speaksChinese,
  textOf,
  type Visit,
} from '../base/http.ts';
import { Turns } from '../base/turns.ts';
import { cleanEmail } from '../people/accounts.ts';
import type { Platform } from '../platform.ts';
import type { Person } from '../records.ts';

/** Each takes hundreds of megabytes. */
const threads = new Turns({ atOnce: 2 });

/** What a module of `service/base` makes of the data, when it is the person's turn. */
async function madeBy<Result>({ id }: Person, ...work: Parameters<typeof inThread>) {
  const end = await threads.take(id);
  return inThread<Result>(...work).finally(end);
}

/** Works in a thread that can be given up. */
async function inThread<Result>(
  module: string,
  workerData: unknown,
  seconds: number,
): Promise<Result> {
  const worker = new Worker(new URL(`../base/${module}`, import.meta.url), {
    workerData,
    resourceLimits: { maxOldGenerationSizeMb: 512 },
  });
  const { promise, resolve, reject } = Promise.withResolvers<Result>();
  const limit = setTimeout(() => reject(new Error('Too slow')), seconds * 1000);
  worker.on('message', resolve).on('error', reject);
  return promise.finally(async () => {
    clearTimeout(limit);
    await worker.terminate();
  });
}

/** The code in order; undefined for a language that nobody here formats. Throws for code with mistakes. */
const formatCode = (person: Person, code: string, language: string) =>
  madeBy<string | undefined>(person, 'codeFormatter.ts', { code, language }, 10);

/** In characters: a longer text makes a code that no camera reads from a screen. */
const LONGEST_CODE_TEXT = 500;

export function utilities({ store }: Platform) {
  return new Hono<Visit>()
    .get('/gravatar', active, (c) => {
      const name = createHash('sha256')
        .update(cleanEmail(c.req.query('email')))
        .digest('hex');
      return c.json(`https://www.gravatar.com/avatar/${name}?d=mp`);
    })
    .get('/qrcode', (c) => {
      const text = c.req.query('text') ?? '';
      if (!text || text.length > LONGEST_CODE_TEXT)
        refuse(
          c,
          400,
          '二维码的内容太长，或者是空的。',
          'The text for the code is empty or too long.',
        );
      return c.body(encodeQR(text, 'svg', { border: 1 }), 200, { 'Content-Type': 'image/svg+xml' });
    })
    .post('/code/format', active, async (c) => {
      const { code, language } = await bodyOf(c, 1);
      const formatted = await formatCode(c.var.person, textOf(code), textOf(language)).catch(() =>
        refuse(
          c,
          422,
          '代码里有写错的地方，改好后再整理。',
          'The code has a mistake. Correct it, then format it again.',
        ),
      );
      return c.json({ code: formatted });
    })
    .post('/pdf', active, async (c) => {
      const { title, messages } = await bodyOf(c);
      const said = (Array.isArray(messages) ? messages : []).filter(isRecord);
      const chinese = speaksChinese(c);
      const chat: ChatForPdf = {
        title: textOf(title),
        messages: said.map(({ role, content }) => ({
          role: textOf(role),
          content: textOf(content),
        })),
        roles: chinese
          ? { user: '用户', assistant: '助手' }
          : { user: 'User', assistant: 'Assistant' },
        imageLabel: chinese ? '图片' : 'Image',
      };
      const pdf = await madeBy<Uint8Array<ArrayBuffer>>(c.var.person, 'chatPdf.ts', chat, 60);
      return c.body(pdf, 200, { 'Content-Type': 'application/pdf' });
    })
    .get('/db/download', administrator, async (c) => {
      // The file in use may be in the middle of a change; a copy made by the database is whole. Nobody else
      // on this machine can look into a folder of mkdtemp.
      const folder = mkdtempSync(join(tmpdir(), 'tarnis-'));
      const remove = () => rmSync(folder, { recursive: true, force: true });
      try {
        const copy = join(folder, 'tarnis.db');
        const source = store.database.location();
        if (source) await madeBy(c.var.person, 'databaseCopy.ts', { file: source, copy }, 900);
        else store.database.prepare('VACUUM INTO ?').run(copy);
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
