/*
 * Collects the questions a student got wrong from texts, pictures and stored chats: by a connected
 * model, or for texts and chats by the marks in them. Replies of a model go through `foundIn`,
 * which sorts questions by whether a right answer came with them. `ChatReader` works through a
 * stored job: `#read` gathers from one chat, and `#keep` adds the outcome to the job's record. The
 * number of chat results is also the loop's place in the list of chats, so a chat needs its result
 * before the next one is reached.
 */
import { setTimeout as pause } from 'node:timers/promises';
import type { Context } from 'hono';
import { textAt } from '../answers/attachments.ts';
import { turnsOf } from '../answers/chats.ts';
import { isRecord, type Json, type Visit } from '../base/http.ts';
import { PORTION, portionsOf } from '../base/portions.ts';
import type { Platform } from '../platform.ts';
import type { Extraction, Notebook, Person } from '../records.ts';
import { askForJson, askModel, modelFor } from './asking.ts';
import { addMistake, knownMistake, questionKey, questionOf } from './mistakes.ts';
import { asMistake, mistakesInTalk, mistakesInText, unansweredInText } from './reading.ts';
import { knowledgePointsOf } from './report.ts';

/** Pages translate it. */
const FAILED = 'AI cleanup failed. Please try again later.';

/**
 * `foundIn` relies on this shape: a `mistakes` list whose entries may have an empty
 * `correct_answer`. `#read` looks for `"confidence"` with its quotes to put another field before
 * it, so that key has to stay.
 */
const TASK = `Find the questions that this student got wrong. Copy each question, its options, the student's answer and
the right one as they stand; invent nothing. Leave out what was right. Where nothing tells what is right, give the
question with an empty "correct_answer". Answer with nothing but one JSON object. All texts are Markdown, with formulas
between $:
{"mistakes": [{"question": "…", "options": [{"label": "A", "text": "…"}], "type": "choice, blank, judge, short or other",
"student_answer": "…", "correct_answer": "…", "analysis": "…", "mistake_reason": "why it went wrong", "subject": "…",
"knowledge_points": ["…"], "confidence": 0.9}]}`;

/**
 * A single id becomes a list: `m1` is kept as `["m1"]`, in place of any list in the data. Without
 * an id the data keeps what it had.
 */
export const fromChat = ({ source_message_id: id, ...data }: Json) => ({
  data: { ...data, ...(id ? { source_message_ids: [id] } : {}) },
  meta: { source: 'chat' },
});

/** What the person has learned so far names the points of what comes next. */
function pointsOf({ mistakes }: Platform, { id }: Notebook): string[] {
  // A point shared by several mistakes is named once, in the order of first sight.
  const all = mistakes.all({ notebook_id: id });
  return [...new Set(all.flatMap(({ data }) => knowledgePointsOf(data)))];
}

/** What was found in a text or picture. */
export interface Found {
  mistakes: Json[];
  /** Questions without the right answer, which their student may know. */
  unanswered: Json[];
  /** The share of a very long text that no model was given. */
  unread: number;
}

function foundIn(said: Json[], unread = 0): Found {
  // A reply without a list adds nothing, and entries that are no records or have no question are
  // dropped, so one odd reply doesn't spoil the others.
  const found = said
    .flatMap(({ mistakes }) => (Array.isArray(mistakes) ? mistakes : []))
    .filter(isRecord)
    .filter(questionOf);
  // Either field may hold the right answer. An empty string counts as none, as the prompt asks for
  // where nothing tells what is right.
  const isAnswered = (one: Json) => Boolean(one.correct_answer || one.answer);
  return {
    mistakes: found.filter(isAnswered),
    unanswered: found.filter((one) => !isAnswered(one)),
    unread,
  };
}

/** The mistakes in a text: by the model that is named, where one is connected; else by the marks that such a text has. */
export async function readText(
  platform: Platform,
  c: Context<Visit>,
  notebook: Notebook,
  text: string,
  named: string,
): Promise<Found> {
  const model = await modelFor(platform, c.var.person, named);
  if (model) {
    const { portions, left } = portionsOf(text);
    const read = (portion: string) => askForJson(platform, c, model, `${TASK}\n\n${portion}`);
    // The portions are asked all at once, and one that fails fails the reading. With 5,000 of
    // 20,000 characters left over, `unread` is 0.25; the 1 keeps an empty text from dividing by
    // zero.
    return foundIn(await Promise.all(portions.map(read)), left / (text.length || 1));
  }
  const points = pointsOf(platform, notebook);
  // The order of the two readers decides which list is which.
  const [mistakes, unanswered] = [mistakesInText, unansweredInText].map((read) =>
    read(text).map((found) => asMistake(found, points)),
  );
  return { mistakes, unanswered, unread: 0 };
}

/** The mistakes in a picture, by a model that can see it. */
export const readPicture = async (
  platform: Platform,
  c: Context<Visit>,
  model: string,
  picture: string,
) => foundIn([await askForJson(platform, c, model, TASK, [picture])]);

/** Reads chats in the background, one after the other, and keeps what each has given. */
export class ChatReader {
  readonly #platform: Platform;
  /**
   * Ids of the jobs at work in this object. A second loop on the same job would start from the
   * same place and add the same chats twice.
   */
  readonly #running = new Set<string>();

  constructor(platform: Platform) {
    this.#platform = platform;
  }

  run(job: Extraction, asker: { person: Person; token: string }) {
    if (this.#running.has(job.id)) return;
    this.#running.add(job.id);
    // The caller doesn't wait for this. The id is released after a failure has been handled, so
    // the job can be run again.
    void this.#readAll(job.id, asker)
      .catch((error) => this.#fail(job.id, error))
      .finally(() => this.#running.delete(job.id));
  }

  #fail(id: string, error: unknown) {
    console.error('Chats could not be read for mistakes.', error);
    // The job may have been deleted while its chats were read.
    if (this.#platform.extractions.get(id))
      this.#platform.extractions.change(id, { status: 'failed' });
  }

  async #readAll(id: string, asker: { person: Person; token: string }) {
    const { extractions, options, chats } = this.#platform;
    // Chosen once, so all chats of one run go to the same model.
    const model = await modelFor(this.#platform, asker.person, extractions.get(id)!.model);
    for (;;) {
      // Read anew in each round, since `#keep` has changed the record. With three chats and one
      // result, `chat_ids[1]` is next; with three results nothing is left and the job ends.
      const job = extractions.get(id);
      const chatId = job?.chat_ids[job.chat_results.length];
      if (!job) return;
      if (!chatId) {
        // Two errors in three chats still make a completed job; it takes an error in each. A job
        // without chats is completed too.
        const { length } = job.chat_results.filter(({ error }) => error);
        const status = length && length === job.chat_ids.length ? 'failed' : 'completed';
        return void extractions.change(id, { status });
      }
      await pause(options.pace * 60);
      const chat = chats.get(chatId);
      const title = chat?.title ?? '';
      // A chat that is gone or has another owner isn't read, but goes to `#keep` with nothing
      // found, because a result is what moves the loop on.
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
    const turns = await Promise.all(
      turnsOf(this.#platform, chatId).map(async (turn) => {
        const read = turn.pictures.map((address) => textAt(this.#platform, asker, address));
        // Pictures that gave no text are left out.
        const papers = (await Promise.all(read)).filter((text) => typeof text === 'string');
        return { ...turn, papers: papers.join('\n\n') };
      }),
    );
    if (model) {
      // The id before each turn lets the model say where it found a mistake.
      const talk = turns.map(
        ({ id, asked, papers, reply }) =>
          `[${id}] student: ${[asked, papers].filter(Boolean).join('\n')}\nteacher: ${reply}\n\n`,
      );
      const task = `${TASK.replace('"confidence"', '"source_message_id": "the id in brackets", "confidence"')}`;
      const said: Json[] = [];
      // One portion after the other. If one is rejected, so is the whole chat, and `#readAll`
      // keeps it with an error and no items.
      for (const portion of portionsOf(talk, PORTION, Infinity).portions)
        said.push(await askModel(this.#platform, asker, model, `${task}\n\n${portion}`));
      return foundIn(said).mistakes;
    }
    const notebook = this.#platform.notebooks.get(notebook_id);
    const points = notebook ? pointsOf(this.#platform, notebook) : [];
    return turns.flatMap(({ id, asked, papers, reply }) =>
      [...mistakesInTalk(asked, reply), ...mistakesInText(papers)].map((found) =>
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
    // Without `dedupe` everything passes. With it, a question asked twice in one chat passes once,
    // as `add` returns the set, which is truthy; the second is a duplicate with an empty
    // `item_id`, unless the notebook already knows it.
    const fresh = items.filter((data) => {
      const known = knownMistake(this.#platform, notebook, data);
      const key = questionKey(data);
      if (!job.dedupe || (!known && !keys.has(key))) return keys.add(key);
      duplicates.push({ item_id: known?.id ?? '', question: questionOf(data) });
      return false;
    });
    // Mistakes and the chat's result are written in one step, since a result that was missing
    // would have the chat read again. Saved mistakes go to the notebook and leave `items` empty;
    // otherwise they wait in `items`.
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
