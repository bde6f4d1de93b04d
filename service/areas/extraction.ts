/*
 * Turns texts, uploaded files, pictures and chats into mistakes of one notebook. The file and
 * picture routes load the stored bytes, get a finding from readText or readPicture and pass it to
 * one shared closure, which files what is new and answers with counts. The manual route hands back
 * a first finding and files nothing itself. Chats go through a stored job: one request creates and
 * starts it, later requests poll it, and the save route files whatever items the client sends.
 */
import { randomUUID } from 'node:crypto';
import { type Context, Hono } from 'hono';
import { type NoText, textIn, textInPicture } from '../base/fileText.ts';
import {
  active,
  bodyOf,
  isRecord,
  type Json,
  notFound,
  now,
  refuse,
  requireShortRecord,
  textOf,
  type Visit,
} from '../base/http.ts';
import { modelFor } from '../learning/asking.ts';
import { ChatReader, type Found, fromChat, readPicture, readText } from '../learning/extraction.ts';
import { addMistake, fileMistakes, knownMistake, questionOf } from '../learning/mistakes.ts';
import { mine } from '../people/access.ts';
import type { Platform } from '../platform.ts';
import type { Extraction } from '../records.ts';

/** Mistakes out of texts, files, pictures and chats. */
export function extraction(platform: Platform) {
  const { contents, extractions, notebooks, resources, store } = platform;
  const named = (c: Context<Visit>) => mine(c, notebooks);
  const fileOf = (c: Context<Visit>) => mine(c, resources, c.req.param('file') ?? '');
  const reader = new ChatReader(platform);

  // Typed never because refuse does not return, so a caller can write the call after ?? and still
  // hold a real value afterwards.
  const nothing = (c: Context): never =>
    refuse(
      c,
      422,
      '没有找到错题。如果有，可以换一个模型，或者自己添加。',
      'No mistakes were found. If there are some, choose another model or add them yourself.',
    );

  const sayWhy =
    (c: Context) =>
    ({ chinese, english }: NoText): never =>
      refuse(c, 422, chinese, english);

  /** Files what was found, and tells what was there already and what still waits for its person. */
  const keep = (c: Context<Visit>, found: Found, source: string, file: string, most = Infinity) => {
    // Unanswered questions count as a finding too: the request is refused only when both lists are
    // empty.
    if (!found.mistakes.length && !found.unanswered.length) nothing(c);
    // It may have been deleted while a model was reading.
    const notebook = named(c);
    const isNew = (data: Json) => !knownMistake(platform, notebook, data);
    // The limit applies to new mistakes alone, so known ones use up no places. With 14 found, 2 of
    // them known and a limit of 10, 12 are new and 2 are left. The default of Infinity leaves
    // none.
    const left = found.mistakes.filter(isNew).slice(most);
    const unanswered = found.unanswered.filter(isNew);
    // Known mistakes stay in this list on purpose, since fileMistakes sorts them out and their
    // number goes into duplicate_count. In the example above 12 entries go on: 10 new and 2 known.
    // The comparison is by object identity, which works because left holds the same objects.
    const list = found.mistakes
      .filter((data) => !left.includes(data))
      .map((data) => ({ data, meta: { source }, source_file_id: file }));
    const { created, duplicates } = fileMistakes(platform, notebook, list);
    return c.json({
      count: created.length,
      items: created.map(({ data }) => data),
      duplicate_count: duplicates.length + found.unanswered.length - unanswered.length,
      left_count: left.length,
      unanswered,
      unread_share: found.unread,
    });
  };

  return new Hono<Visit>()
    .use(active)
    .post('/:id/extract/manual', async (c) => {
      const { model_id, text } = await bodyOf(c);
      const notebook = named(c);
      const read = await readText(platform, c, notebook, textOf(text), textOf(model_id));
      // Answered mistakes come before unanswered questions, so a question without an answer is
      // offered only if there is no complete mistake. The remainder is just counted.
      const [item, ...others] = [...read.mistakes, ...read.unanswered];
      return c.json({ item: item ?? nothing(c), left_count: others.length });
    })
    .post('/:id/ingest/file/:file', async (c) => {
      const { model_id } = await bodyOf(c);
      const notebook = named(c);
      const { id, filename, meta, data } = fileOf(c);
      const bytes = contents.get(id) ?? new Uint8Array();
      // Kept as a function so that the file is parsed only when no text of it is stored yet.
      const read = () => textIn(filename, meta.content_type, bytes).catch(sayWhy(c));
      const text = textOf(data.content) || textOf(await read());
      // The text is stored before a model reads it. If that reading fails, the next attempt starts
      // from the stored text and need not parse the file again.
      if (!data.content) resources.change(id, { data: { status: 'completed', content: text } });
      const found = await readText(platform, c, notebook, text, textOf(model_id));
      return keep(c, found, 'file', id);
    })
    .post('/:id/extract/image/:file', async (c) => {
      const { model_id, count } = await bodyOf(c);
      const notebook = named(c);
      const { id, meta } = fileOf(c);
      // A picture without bytes ends in a 404, unlike the file route above, which goes on with an
      // empty array.
      const bytes = contents.get(id) ?? notFound(c);
      const model = await modelFor(platform, c.var.person, textOf(model_id));
      // Both this and the next function are lazy because one request needs just one of them: the
      // data address if modelFor gives a model for pictures, the recognised text if it gives none.
      const address = () =>
        `data:${meta.content_type};base64,${Buffer.from(bytes).toString('base64')}`;
      const written = () => textInPicture(c.var.person.id, bytes).catch(sayWhy(c));
      const found = model
        ? await readPicture(platform, c, model, address())
        : await readText(platform, c, notebook, await written(), textOf(model_id));
      // Keeps the limit between 1 and 50. A missing, unreadable or zero count becomes 10, -3
      // becomes 1 and 80 becomes 50.
      const most = Math.min(50, Math.max(1, Math.round(Number(count)) || 10));
      return keep(c, found, 'image_file', id, most);
    })

    .post('/:id/extract/chats/jobs', async (c) => {
      const { chat_ids, model_id, save, dedupe } = await bodyOf(c);
      const notebook = named(c);
      // The job is stored as running before work starts, so a poll can find it by its id. Saving
      // needs a literal true, while duplicates are looked for unless dedupe is a literal false.
      // Anything but an array of chat ids counts as an empty list.
      const job = extractions.put({
        id: randomUUID(),
        owner: notebook.owner,
        notebook_id: notebook.id,
        chat_ids: (Array.isArray(chat_ids) ? chat_ids : []).map(textOf).filter(Boolean),
        model: textOf(model_id),
        save: save === true,
        dedupe: dedupe !== false,
        status: 'running',
        error: '',
        chat_results: [],
        items: [],
        duplicates: [],
        created_at: now(),
      });
      // Not awaited: the answer goes out at once with the job id, and the client polls for the
      // rest.
      reader.run(job, c.var);
      return c.json(described(job));
    })
    .get('/:id/extract/chats/jobs/:job', (c) => {
      const job = mine(c, extractions, c.req.param('job'));
      // The service may have started afresh since.
      if (job.status === 'running') reader.run(job, c.var);
      return c.json(described(job));
    })
    .post('/:id/extract/save', async (c) => {
      const { items, dedupe } = await bodyOf(c);
      const notebook = named(c);
      // Entries that are not records are dropped silently. The others are checked here, before
      // anything is written, so one refused item means that none is filed.
      const list = (Array.isArray(items) ? items : [])
        .filter(isRecord)
        .map((item) => fromChat(requireShortRecord(c, item)));
      // Without the duplicate check every item is added, last one first, inside one store.together
      // call, and the count is simply the length of the list.
      if (dedupe === false) {
        store.together(() =>
          list.toReversed().forEach((found) => addMistake(platform, notebook, found)),
        );
        return c.json({ count: list.length, duplicate_count: 0, duplicates: [] });
      }
      const { created, duplicates } = fileMistakes(platform, notebook, list);
      return c.json({
        count: created.length,
        duplicate_count: duplicates.length,
        duplicates: duplicates.map(({ id, data }) => ({ item_id: id, question: questionOf(data) })),
      });
    });
}

/**
 * Shapes a job for the client. An empty error adds no key, and the result appears only once the
 * status is completed, so a poll of a running job shows no partial items.
 */
function described({ id, status, error, ...job }: Extraction) {
  // Adds up one field over the chats. A missing or non-numeric value counts as 0, so 3, nothing
  // and 2 give 5.
  const counted = (field: string) =>
    job.chat_results.reduce((sum, result) => sum + (Number(result[field]) || 0), 0);
  return {
    job_id: id,
    status,
    ...(error && { error }),
    ...(status === 'completed' && {
      result: {
        items: job.items,
        duplicates: job.duplicates,
        duplicate_count: job.duplicates.length,
        saved_count: counted('saved_count'),
        chat_results: job.chat_results,
      },
    }),
  };
}
