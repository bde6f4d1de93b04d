/*
 * Answers administrators' questions about usage from the counted chats. The routes share one
 * filter that narrows the answers to a time span and, if wanted, a model; they then group, sum and
 * sort what is left. The daily chart also needs a label for each moment in the reader's time zone,
 * which the helpers at the end provide. Times are in seconds throughout, except where a date is
 * formatted.
 */
import { type Context, Hono } from 'hono';
import { catalogueFor } from '../answers/catalogue.ts';
import type { CountedAnswer, CountedChat } from '../answers/usage.ts';
import { administrator, now, recordOf, textOf, type Visit } from '../base/http.ts';
import { mayReview } from '../people/access.ts';
import { emailOf } from '../people/accounts.ts';
import type { Platform } from '../platform.ts';

const HOUR = 3600;
const DAY = 24 * HOUR;

/** How much Tarnis is used, for administrators: by day, by model and by person. */
export function insights(platform: Platform) {
  /** The chats in which models answered in the time that is asked for, with these answers alone. */
  async function used(c: Context, from = Number(c.req.query('start_date')) || 0, model?: string) {
    // A missing, unreadable or zero end means no upper limit, and a start like that means 0. Both
    // bounds are inclusive.
    const to = Number(c.req.query('end_date')) || Infinity;
    const isMeant = (answer: CountedAnswer) =>
      answer.at >= from && answer.at <= to && (!model || answer.model === model);
    // Chats are copied with a shorter answer list, so the shared usage data stays untouched. A
    // chat left without answers is dropped, which is why the summary can count chats and owners
    // directly.
    return (await platform.usage.chats())
      .map((chat) => ({ ...chat, answers: chat.answers.filter(isMeant) }))
      .filter(({ answers }) => answers.length);
  }

  return new Hono<Visit>()
    .use(administrator)

    .get('/summary', async (c) => {
      const chats = await used(c);
      return c.json({
        total_messages: answersIn(chats).length,
        total_chats: chats.length,
        total_users: new Set(chats.map(({ owner }) => owner)).size,
      });
    })

    .get('/models', async (c) => {
      const models = Map.groupBy(answersIn(await used(c)), ({ model }) => model);
      const rows = [...models].map(([model_id, { length }]) => ({ model_id, count: length }));
      return c.json({ models: rows.toSorted((one, other) => other.count - one.count) });
    })

    .get('/users', async (c) => {
      const people = Map.groupBy(await used(c), ({ owner }) => owner);
      const rows = [...people].map(([user_id, chats]) => {
        const answers = answersIn(chats);
        return { user_id, count: answers.length, total_tokens: tokensOf(answers).total_tokens };
      });
      // Sorted before cutting, so the limit keeps the people with the most answers. Names are
      // looked up afterwards, for these rows alone.
      const busiest = rows
        .toSorted((one, other) => other.count - one.count)
        .slice(0, Number(c.req.query('limit')) || 50);
      return c.json({
        users: busiest.map((row) => {
          const person = platform.people.get(row.user_id);
          return { ...row, name: person?.name ?? '', email: person ? emailOf(person) : '' };
        }),
      });
    })

    .get('/daily', async (c) => {
      const answers = answersIn(await used(c));
      // Inactive models are included because old answers may come from them and still need a name.
      const catalogue = await catalogueFor(platform, c.var.person, { inactive: true });
      const names = new Map(catalogue.map(({ id, name }) => [id, name]));
      // Two models of one name are still two.
      const isTaken = (name: string) => catalogue.filter((model) => model.name === name).length > 1;
      // Falls back to the id when the name is unknown or shared. Two models both called Tutor
      // would otherwise be added up as one.
      const nameOf = (id: string) => {
        const name = names.get(id);
        return !name || isTaken(name) ? id : name;
      };
      const isHourly = c.req.query('granularity') === 'hourly';
      const labelOf = labels(c.var.person.timezone, isHourly);

      const to = Number(c.req.query('end_date')) || now();
      // Starts from the end of the span, so without answers and without a start date the span is
      // empty and the chart has a single point.
      const first = answers.reduce((earliest, { at }) => Math.min(earliest, at), to);
      const from = Number(c.req.query('start_date')) || first;
      // A Map keeps the order of insertion, so filling it from the earliest moment on puts the
      // points in order of time. This must be done before counting, since setting a label again
      // resets its counts.
      const points = new Map<string, Record<string, number>>();
      // Hours and days without an answer count as well. The shortest day has 23 hours.
      for (let at = from; at < to; at += isHourly ? HOUR : 12 * HOUR) points.set(labelOf(at), {});
      // The steps can miss the last day. From Monday 08:00 to Wednesday 07:00 they fall on Monday
      // and Tuesday at 08:00 and 20:00, and Wednesday comes in only here.
      points.set(labelOf(to), {});
      for (const { model, at } of answers) {
        const point = points.get(labelOf(at));
        const name = nameOf(model);
        if (point) point[name] = (point[name] ?? 0) + 1;
      }
      return c.json({ data: [...points].map(([date, models]) => ({ date, models })) });
    })

    .get('/tokens', async (c) => {
      const answers = answersIn(await used(c));
      // Grouped once per model, while the totals are taken over all answers, so the rows add up to
      // the totals.
      const models = [...Map.groupBy(answers, ({ model }) => model)];
      const { input_tokens, output_tokens, total_tokens } = tokensOf(answers);
      return c.json({
        models: models.map(([model_id, list]) => ({ model_id, ...tokensOf(list) })),
        total_input_tokens: input_tokens,
        total_output_tokens: output_tokens,
        total_tokens,
      });
    })

    .get('/models/:id/chats', async (c) => {
      const skip = Number(c.req.query('skip')) || 0;
      // Passing undefined lets the default apply, so start_date from the query still counts.
      const found = await used(c, undefined, c.req.param('id'));
      const owners = new Set(found.map(({ owner }) => owner));
      // Permission is asked once per owner, not once per chat. Deleting the current entry while
      // going through a Set skips no other entry.
      for (const owner of owners)
        if (!mayReview(platform, c.var.person, owner)) owners.delete(owner);
      // Chats that may not be reviewed are removed before paging, so skip and limit count visible
      // chats only. With skip 50 and no limit, places 51 to 100 are returned.
      const chats = found
        .filter(({ owner }) => owners.has(owner))
        .toSorted((one, other) => other.updated_at - one.updated_at)
        .slice(skip, skip + (Number(c.req.query('limit')) || 50));
      return c.json({
        chats: chats.map(({ id, owner, updated_at }) => ({
          chat_id: id,
          first_message: firstMessageOf(platform, id),
          updated_at,
          user_id: owner,
          user_name: platform.people.get(owner)?.name ?? '',
        })),
      });
    })

    .get('/models/:id/overview', async (c) => {
      const days = Number(c.req.query('days')) || 0;
      // 7 days reach back 604,800 seconds. With 0 days the start is 0, meaning all time; as that
      // is not undefined, start_date is not consulted.
      const chats = await used(c, days && now() - days * DAY, c.req.param('id'));
      // Tags belong to whole chats, so a chat adds each of its tags once, however many answers the
      // model gave in it.
      const tags = Map.groupBy(
        chats.flatMap((chat) => chat.tags),
        (tag) => tag,
      );
      const rows = [...tags].map(([tag, { length }]) => ({ tag, count: length }));
      return c.json({ tags: rows.toSorted((one, other) => other.count - one.count) });
    });
}

const answersIn = (chats: CountedChat[]) => chats.flatMap(({ answers }) => answers);

function tokensOf(answers: CountedAnswer[]) {
  const input_tokens = answers.reduce((sum, { input }) => sum + input, 0);
  const output_tokens = answers.reduce((sum, { output }) => sum + output, 0);
  return { input_tokens, output_tokens, total_tokens: input_tokens + output_tokens };
}

/** Names the day or the hour of a moment, as the reader's clock has it. */
function labels(timezone: string, isHourly: boolean) {
  // Remembers labels by quarter of an hour, because formatting dates is slow and many answers
  // share a quarter. The cache lives as long as the returned function, which serves one zone and
  // one granularity.
  const known = new Map<number, string>();
  const format = clockIn(timezone);
  return (at: number) => {
    // No zone differs from others by less.
    const quarter = Math.floor(at / 900);
    let label = known.get(quarter);
    if (!label) {
      // Second 1000 lies in quarter 1, which starts at second 900 and is formatted from 900,000
      // milliseconds.
      const [day, time] = format.format(quarter * 900_000).split(' ');
      // From 2026-12-24 09:30 the hourly label is 2026-12-24T09:00 and the daily one 2026-12-24.
      label = isHourly ? `${day}T${time.slice(0, 2)}:00` : day;
      known.set(quarter, label);
    }
    return label;
  };
}

/** Writes "2026-12-24 09:30". An account may name a zone that nobody knows here. */
function clockIn(timeZone: string) {
  // With h23 midnight is written as 00, so the first two characters of the time always give an
  // hour from 00 to 23.
  const style = { dateStyle: 'short', timeStyle: 'short', hourCycle: 'h23' } as const;
  try {
    // An empty zone becomes undefined, which means the zone of the server. An unknown name makes
    // the constructor throw, and the fallback uses the server's zone too.
    return new Intl.DateTimeFormat('sv-SE', { ...style, timeZone: timeZone || undefined });
  } catch {
    return new Intl.DateTimeFormat('sv-SE', style);
  }
}

function firstMessageOf({ chatContents }: Platform, id: string) {
  // recordOf is applied at each level because a chat may lack its content, its history or its
  // messages.
  const history = recordOf(chatContents.get(id)?.chat.history);
  const messages = Object.values(recordOf(history.messages)).map(recordOf);
  // The first message has no parent. If each one names a parent, the first in stored order is
  // taken instead.
  const first = messages.find(({ parentId }) => !parentId) ?? messages[0];
  return textOf(first?.content);
}
