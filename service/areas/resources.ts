/*
 * Takes in uploaded files, hands them out and has their text read. An upload stores bytes and
 * record as 'pending', or as 'completed' when no reading is wanted. The reading starts when
 * somebody follows /process/status as a stream: `extracted` calls extractText, which stores
 * 'completed' or 'failed'. Record and content have two routes each: the first, before `active`,
 * answers for files opened by a shared chat, and otherwise next() leads on to the second, which
 * asks for the person's permission.
 */
import { randomUUID } from 'node:crypto';
import { type Context, Hono } from 'hono';
import { streamSSE } from 'hono/streaming';
import { getMimeType } from 'hono/utils/mime';
import { idsIn } from '../answers/chats.ts';
import { type NoText, textIn } from '../base/fileText.ts';
import {
  active,
  administrator,
  bodyOf,
  formOf,
  incomplete,
  notFound,
  now,
  parseJson,
  recordOf,
  refuse,
  speaksChinese,
  textOf,
  type Visit,
} from '../base/http.ts';
import { emptyIndex, rereadFile } from '../base/passages.ts';
import { mayUseFile, permitted } from '../people/access.ts';
import type { Platform } from '../platform.ts';
import type { Resource } from '../records.ts';

/** Uploaded files: their records, their bytes, and the text that is read out of them. */
export function resources(platform: Platform) {
  const { contents, knowledgeBases, notebooks, resources, settings, sharedChats, store } = platform;
  const readable = (c: Context<Visit>) =>
    permitted(c, resources, (person, file) => mayUseFile(platform, person, file));
  // Following the reading and correcting the text take the right to write; fetching the record or
  // its bytes does not.
  const named = (c: Context<Visit>) =>
    permitted(c, resources, (person, file) => mayUseFile(platform, person, file, 'write'));

  /**
   * Who shares a chat shares what was sent along in it, as far as it is theirs. What its answers only quote is
   * closed again once it is taken out of its knowledge base.
   */
  const shared = (id: string) => {
    const file = resources.get(id);
    // Only chats shared by the file's own owner count, so nobody can open another person's file by
    // mentioning it in a chat.
    if (!file || !sharedChats.mentions(id, { owner: file.owner })) return null;
    // One of three must hold: the file never carried a knowledge_id, a knowledge base still lists
    // it, or idsIn finds it in a chat that its owner shares. A file taken out of its knowledge
    // base and merely quoted in answers meets none and stays closed.
    const isOpen =
      !file.meta.knowledge_id ||
      knowledgeBases.all().some(({ file_ids }) => file_ids.includes(id)) ||
      sharedChats
        .mentioning(id)
        .some(({ owner, chat }) => owner === file.owner && idsIn(chat).has(id));
    return isOpen ? file : null;
  };

  const serve = (c: Context, { id, meta, filename }: Resource) => {
    // Header values cannot carry Chinese characters as they are, so '题.pdf' travels as
    // '%E9%A2%98.pdf'.
    c.header('Content-Disposition', `inline; filename*=UTF-8''${encodeURIComponent(filename)}`);
    return contents.serve(c, id, meta.content_type) ?? notFound(c);
  };

  // Readings under way, by file id. They live in this process's memory and are not stored.
  const running = new Map<string, Promise<Resource['data']>>();
  /** Several pages may follow the same file. */
  const extracted = (c: Context, id: string) => {
    // A second follower gets the promise that is already running, so the file is read once. When
    // it settles the entry goes, and a later call finds the stored result through extractText. An
    // error text is in the language of whoever started the reading.
    const reading = running.get(id) ?? extractText(c, platform, id);
    running.set(id, reading);
    return reading.finally(() => running.delete(id));
  };

  return new Hono<Visit>()
    .get('/:id/content', async (c, next) => {
      const open = shared(c.req.param('id'));
      return open ? serve(c, open) : next();
    })
    .get('/:id', async (c, next) => {
      const open = shared(c.req.param('id'));
      return open ? c.json(open) : next();
    })
    .use(active)

    .post('/', async (c) => {
      const { FILE_MAX_SIZE } = settings.read('retrieval');
      const form = await formOf(c, FILE_MAX_SIZE);
      const file = form.get('file');
      if (!(file instanceof File)) return refuse(c, 400, '请选择文件。', 'Please choose a file.');
      requireAllowed(c, platform, file);

      // The type sent with the file comes first, then a guess from its name, then the general type
      // for bytes.
      const type = file.type || getMimeType(file.name) || 'application/octet-stream';
      // Only process=false skips the reading. Such a record starts as 'completed' without content,
      // and extractText leaves it alone.
      const wanted = c.req.query('process') !== 'false';
      // The client's metadata is spread first, so the name, size and content_type taken from the
      // file itself win over fields of the same name.
      const record: Resource = {
        id: randomUUID(),
        owner: c.var.person.id,
        filename: file.name,
        meta: {
          ...recordOf(parseJson(textOf(form.get('metadata')))),
          name: file.name,
          size: file.size,
          content_type: type,
        },
        data: { status: wanted ? 'pending' : 'completed' },
        created_at: now(),
        updated_at: now(),
      };
      // Awaited beforehand, because the callback of store.together is synchronous.
      const bytes = await file.bytes();
      store.together(() => {
        contents.put(record.id, bytes);
        resources.put(record);
        const notebook = notebooks.get(textOf(record.meta.wrongbook_id));
        // A missing notebook or somebody else's ends the callback here. The file itself is stored
        // all the same.
        if (notebook?.owner !== record.owner) return;
        notebooks.change(notebook.id, { file_ids: [record.id, ...notebook.file_ids] });
      });
      return c.json(record);
    })
    .delete('/all', administrator, (c) => {
      store.together(() => {
        resources.deleteAll();
        emptyIndex(platform);
      });
      return c.json(true);
    })

    .get('/:id', (c) => c.json(readable(c)))
    .get('/:id/content', (c) => serve(c, readable(c)))
    .get('/:id/process/status', (c) => {
      const file = named(c);
      // Without stream=true the present state is returned and no reading is started.
      if (c.req.query('stream') !== 'true') return c.json(file.data);
      return streamSSE(c, async (stream) => {
        const frame = (data: object) => stream.writeSSE({ data: JSON.stringify(data) });
        // A waiting file gets a 'pending' frame at once, since reading may take a while. One that
        // is already finished gets its result and the closing mark straight away.
        if (file.data.status === 'pending') await frame({ status: 'pending' });
        await frame(await extracted(c, file.id));
        await stream.writeSSE({ data: '[DONE]' });
      });
    })
    .post('/:id/data/content/update', async (c) => {
      const { id } = named(c);
      const { content } = await bodyOf(c);
      if (typeof content !== 'string') return incomplete(c);
      // The whole of `data` is replaced, so an earlier error disappears and a waiting file no
      // longer counts as pending.
      const data = { status: 'completed' as const, content };
      const corrected = resources.change(id, { data, updated_at: now() });
      rereadFile(platform, corrected);
      return c.json(corrected);
    });
}

/** What administrators let people upload. */
function requireAllowed(c: Context, { settings }: Platform, { name, size }: File) {
  const { ALLOWED_FILE_EXTENSIONS: allowed, FILE_MAX_SIZE } = settings.read('retrieval');
  // The limit is in units of 2 ** 20 bytes: with 10, a file of 10,485,760 bytes passes and one
  // byte more is refused.
  if (size > FILE_MAX_SIZE * 2 ** 20) {
    refuse(
      c,
      413,
      `文件不能超过 ${FILE_MAX_SIZE} MB。`,
      `A file may have ${FILE_MAX_SIZE} MB at most.`,
    );
  }
  // 'Notes.PDF' gives 'pdf', 'a.tar.gz' gives 'gz', and a name without a dot gives no extension.
  // The lower case here expects a list in lower case.
  const extension = /\.([^.]+)$/.exec(name)?.[1].toLowerCase() ?? '';
  // An empty list lets every extension through.
  if (allowed.length && !allowed.includes(extension)) {
    refuse(
      c,
      415,
      `只能上传这些文件：${allowed.join('、')}`,
      `Only these files can be uploaded: ${allowed.join(', ')}`,
    );
  }
}

/** Reads the text of a file that waits for it. */
async function extractText(c: Context, platform: Platform, id: string): Promise<Resource['data']> {
  const { contents, resources } = platform;
  const file = resources.get(id);
  // A file that is finished or failed returns what is stored, and a missing one counts as failed,
  // so calling this again does no second reading.
  if (file?.data.status !== 'pending') return file?.data ?? { status: 'failed' };
  // A failed reading becomes a result with a message, so followers get a last frame and not a
  // broken stream.
  const data = await textIn(file.filename, file.meta.content_type, contents.get(id)!).then(
    (content): Resource['data'] => ({ status: 'completed', content }),
    ({ chinese, english }: NoText): Resource['data'] => ({
      status: 'failed',
      error: speaksChinese(c) ? chinese : english,
    }),
  );
  // Deleted while it was read.
  if (!resources.get(id)) return data;
  // Storing the result ends the 'pending' state; without it each later follower would start the
  // reading anew.
  rereadFile(platform, resources.change(id, { data }));
  return data;
}
