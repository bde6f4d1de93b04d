import { randomUUID } from 'node:crypto';
import { setTimeout as pause } from 'node:timers/promises';
import { type Context, Hono } from 'hono';
import { textIn } from '../base/fileText.ts';
import {
  active,
  bodyOf,
  isRecord,
  type Json,
  now,
  notFound,
  recordOf,
  refuse,
  textOf,
  type Visit,
} from '../base/http.ts';
import { askForJson, askModel, modelFor } from '../learning/asking.ts';
import {
  addMistake,
  fileMistakes,
  knownMistake,
  questionKey,
  questionOf,
} from '../learning/mistakes.ts';
import { asMistake, mistakesInTalk, mistakesInText } from '../learning/reading.ts';
import { mine } from '../people/access.ts';
import type { Platform } from '../platform.ts';
import type { Extraction, Notebook, Person } from '../records.ts';

const LONGEST_TEXT = 24_000;
/** Pages translate it. */
const FAILED = 'AI cleanup failed. Please try again later.';

const TASK = `Find the questions that this student got wrong. Copy each question, its options, the student's answer and
the right one as they stand; invent nothing. Leave out what was right, and questions without a right answer to be
found. Answer with nothing but one JSON object. All texts are Markdown, with formulas between $:
{"mistakes": [{"question": "…", "options": [{"label": "A", "text": "…"}], "type": "choice, blank, judge, short or other",
"student_answer": "…", "correct_answer": "…", "analysis": "…", "mistake_reason": "why it went wrong", "subject": "…",
"knowledge_points": ["…"], "confidence": 0.9}]}`;

/** Mistakes out of texts, files, pictures and chats. */
export function extraction(platform: Platform) {
  const { contents, extractions, notebooks, resources, store } = platform;
  const named = (c: Context<Visit>) => mine(c, notebooks);
  const fileOf = (c: Context<Visit>) => mine(c, resources, c.req.param('file') ?? '');
  const jobs = new Jobs(platform);

  const nothing = (c: Context): never =>
    refuse(
      c,
      422,
      '没有找到写明正确答案的错题。请补上你的答案和正确答案，或换一个模型。',
      'No mistake with its right answer was found. Add your answer and the right one, or choose another model.',
    );

  /** Files what was found, and tells what was there already. */
  const keep = (
    c: Context<Visit>,
    notebook: Notebook,
    found: Json[],
    meta: Json,
    file?: string,
  ) => {
    if (!found.length) nothing(c);
    const list = found.map((data) => ({ data, meta, source_file_id: file }));
    const { created, duplicates } = fileMistakes(platform, notebook, list);
    return c.json({
      count: created.length,
      items: created.map(({ data }) => data),
      duplicate_count: duplicates.length,
    });
  };

  return new Hono<Visit>()
    .use(active)
    .post('/:id/extract/manual', async (c) => {
      const { model_id, text } = await bodyOf(c);
      const notebook = named(c);
      const [item] = await readText(platform, c, notebook, textOf(text), textOf(model_id));
      return c.json({ item: item ?? nothing(c) });
    })
    .post('/:id/ingest/file/:file', async (c) => {
      const { model_id } = await bodyOf(c);
      const notebook = named(c);
      const { id, filename, meta, data } = fileOf(c);
      const bytes = contents.get(id) ?? new Uint8Array();
      const read = () => textIn(filename, meta.content_type, bytes).catch(() => '');
      const text = textOf(data.content ?? (await read()));
      if (!text.trim()) {
        refuse(
          c,
          422,
          '这个文件里没有能读取的文字。如果是扫描件，请上传图片。',
          'There is no text in this file. If it was scanned, upload it as a picture.',
        );
      }
      if (data.content === undefined)
        resources.change(id, { data: { status: 'completed', content: text } });
      const found = await readText(platform, c, notebook, text, textOf(model_id));
      return keep(c, notebook, found, { source: 'file' }, id);
    })
    .post('/:id/extract/image/:file', async (c) => {
      const { model_id, count } = await bodyOf(c);
      const notebook = named(c);
      const { id, meta } = fileOf(c);
      const model = await modelFor(platform, c.var.person, textOf(model_id));
      if (!model) {
        return refuse(
          c,
          422,
          '这个模型看不了图片。请选择能识别图片的模型，或把题目粘贴成文字。',
          'This model cannot see pictures. Choose one that can, or paste the question as text.',
        );
      }
      const picture = Buffer.from(contents.get(id) ?? notFound(c)).toString('base64');
      const said = await askForJson(platform, c, model, TASK, [
        `data:${meta.content_type};base64,${picture}`,
      ]);
      const most = Math.min(50, Math.max(1, Math.round(Number(count)) || 10));
      return keep(c, notebook, foundIn(said).slice(0, most), { source: 'image_file' }, id);
    })

    .post('/:id/extract/chats/jobs', async (c) => {
      const { chat_ids, model_id, save, dedupe } = await bodyOf(c);
      const notebook = named(c);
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
      jobs.run(job, c.var);
      return c.json(described(job));
    })
    .get('/:id/extract/chats/jobs/:job', (c) => {
      const job = mine(c, extractions, c.req.param('job'));
      // The service may have started afresh since.
      if (job.status === 'running') jobs.run(job, c.var);
      return c.json(described(job));
    })
    .post('/:id/extract/save', async (c) => {
      const { items, dedupe } = await bodyOf(c);
      const notebook = named(c);
      const list = (Array.isArray(items) ? items : []).filter(isRecord).map(fromChat);
      if (dedupe === false) {
        store.together(() => list.forEach((found) => addMistake(platform, notebook, found)));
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

const fromChat = ({ source_message_id: id, ...data }: Json) => ({
  data: { ...data, ...(id ? { source_message_ids: [id] } : {}) },
  meta: { source: 'chat' },
});

function described({ id, status, error, ...job }: Extraction) {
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

/** What the person has learned so far names the points of what comes next. */
function pointsOf({ mistakes }: Platform, { id }: Notebook): string[] {
  const lists = mistakes
    .all({ notebook_id: id })
    .flatMap(({ data }) => (Array.isArray(data.knowledge_points) ? data.knowledge_points : []));
  return [...new Set(lists.map(textOf))].filter(Boolean);
}

const foundIn = (said: Json) =>
  (Array.isArray(said.mistakes) ? said.mistakes : [])
    .filter(isRecord)
    .filter((found) => questionOf(found) && (found.correct_answer || found.answer));

/** By the model that is named, where one is connected; else by the marks that such a text has. */
async function readText(
  platform: Platform,
  c: Context<Visit>,
  notebook: Notebook,
  text: string,
  named: string,
): Promise<Json[]> {
  const model = await modelFor(platform, c.var.person, named);
  if (model) {
    const task = `${TASK}\n\n${text.slice(0, LONGEST_TEXT)}`;
    return foundIn(await askForJson(platform, c, model, task));
  }
  const points = pointsOf(platform, notebook);
  return mistakesInText(text).map((found) => asMistake(found, points));
}

interface Turn {
  id: string;
  asked: string;
  reply: string;
}

/** What is on screen of a chat: each question with the answer that follows it. */
function turnsOf({ chatContents }: Platform, chatId: string): Turn[] {
  const history = recordOf(chatContents.get(chatId)?.chat.history);
  const messages = recordOf(history.messages);
  const branch: Json[] = [];
  for (
    let message = messages[textOf(history.currentId)];
    isRecord(message) && !branch.includes(message);
  ) {
    branch.unshift(message);
    message = messages[textOf(message.parentId)];
  }
  return branch.flatMap(({ id, role, content }, place) =>
    role === 'user'
      ? [{ id: textOf(id), asked: textOf(content), reply: textOf(branch[place + 1]?.content) }]
      : [],
  );
}

/** Reads chats in the background, one after the other, and keeps what each has given. */
class Jobs {
  readonly #platform: Platform;
  readonly #running = new Set<string>();

  constructor(platform: Platform) {
    this.#platform = platform;
  }

  run(job: Extraction, asker: { person: Person; token: string }) {
    if (this.#running.has(job.id)) return;
    this.#running.add(job.id);
    void this.#readAll(job.id, asker)
      .catch((error) => this.#fail(job.id, error))
      .finally(() => this.#running.delete(job.id));
  }

  #fail(id: string, error: unknown) {
    console.error('Chats could not be read for mistakes.', error);
    if (this.#platform.extractions.get(id))
      this.#platform.extractions.change(id, { status: 'failed' });
  }

  async #readAll(id: string, asker: { person: Person; token: string }) {
    const { extractions, options, chats } = this.#platform;
    const model = await modelFor(this.#platform, asker.person, extractions.get(id)!.model);
    for (;;) {
      const job = extractions.get(id);
      const chatId = job?.chat_ids[job.chat_results.length];
      if (!job) return;
      if (!chatId) {
        const { length } = job.chat_results.filter(({ error }) => error);
        const status = length && length === job.chat_ids.length ? 'failed' : 'completed';
        return void extractions.change(id, { status });
      }
      await pause(options.pace * 60);
      const chat = chats.get(chatId);
      const title = chat?.title ?? '';
      if (chat?.owner !== job.owner) this.#keep(id, chatId, title, []);
      else {
        // What the other chats have given isn't lost with one that no model would read.
        await this.#read(job, chatId, model, asker).then(
          (found) => this.#keep(id, chatId, title, found),
          () => this.#keep(id, chatId, title, [], FAILED),
        );
      }
    }
  }

  async #read(
    { notebook_id }: Extraction,
    chatId: string,
    model: string | null,
    asker: { person: Person; token: string },
  ): Promise<Json[]> {
    const turns = turnsOf(this.#platform, chatId);
    if (model) {
      const talk = turns.map(
        ({ id, asked, reply }) => `[${id}] student: ${asked}\nteacher: ${reply}`,
      );
      const task = `${TASK.replace('"confidence"', '"source_message_id": "the id in brackets", "confidence"')}`;
      const text = `${task}\n\n${talk.join('\n\n').slice(-LONGEST_TEXT)}`;
      return foundIn(await askModel(this.#platform, asker, model, text));
    }
    const notebook = this.#platform.notebooks.get(notebook_id);
    const points = notebook ? pointsOf(this.#platform, notebook) : [];
    return turns.flatMap(({ id, asked, reply }) =>
      mistakesInTalk(asked, reply).map((found) =>
        asMistake(found, points, { source_message_id: id, source_message_ids: [id] }),
      ),
    );
  }

  #keep(id: string, chat_id: string, chat_title: string, found: Json[], error = '') {
    const { extractions, notebooks, store } = this.#platform;
    const job = extractions.get(id);
    const notebook = job && notebooks.get(job.notebook_id);
    if (!job || !notebook) return;
    const items = found.map((data): Json => ({
      ...data,
      source_chat_id: chat_id,
      source_chat_title: chat_title,
    }));
    const duplicates: Extraction['duplicates'] = [];
    const keys = new Set(job.items.map(questionKey));
    const fresh = items.filter((data) => {
      const known = knownMistake(this.#platform, notebook, data);
      const key = questionKey(data);
      if (!job.dedupe || (!known && !keys.has(key))) return keys.add(key);
      duplicates.push({ item_id: known?.id ?? '', question: questionOf(data) });
      return false;
    });
    store.together(() => {
      if (job.save) fresh.forEach((data) => addMistake(this.#platform, notebook, fromChat(data)));
      extractions.change(id, {
        items: job.save ? [] : [...job.items, ...fresh],
        duplicates: [...job.duplicates, ...duplicates],
        chat_results: [
          ...job.chat_results,
          {
            chat_id,
            chat_title,
            status: turnsOf(this.#platform, chat_id).length ? 'completed' : 'skipped',
            extracted_count: items.length,
            preview_count: job.save ? 0 : fresh.length,
            saved_count: job.save ? fresh.length : 0,
            duplicate_count: duplicates.length,
            ...(error && { error }),
          },
        ],
      });
    });
  }
}
