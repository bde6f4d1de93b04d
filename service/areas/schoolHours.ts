/*
 * Keeps a school's weekly time rules and its exceptions for single dates, each for the whole
 * school or for one class. Creating one settles the class first and then asks for the right
 * 'set_time_rule' on that school and class; changing or deleting looks the record up through
 * `ownIn` with the same right. The routes only check and store the hours; they do not apply them
 * to chats.
 */
import { randomUUID } from 'node:crypto';
import { type Context, Hono } from 'hono';
import {
  bodyOf,
  type Json,
  now,
  recordOf,
  refuse,
  requireShort,
  textOf,
  type Visit,
} from '../base/http.ts';
import type { Platform } from '../platform.ts';
import type { TimeRule } from '../records.ts';
import { consoleOf, latest, listed } from '../school/console.ts';
import { SCHOOL_ZONE } from '../school/hours.ts';

/** When students may chat with AI: week by week, and on single days. */
export function schoolHours(platform: Platform) {
  const { timeExceptions, timeRules } = platform;
  const { need, classIn, inView, ownIn } = consoleOf(platform);

  // Accepts a schedule such as { weekly: [{ days: [1, 5], time_ranges: [{ start: '08:00', end:
  // '12:00' }] }] }. Lengths are checked separately because `every` is true for an empty list, and
  // a rule without days or hours would slip through.
  function scheduleIn(c: Context, { schedule }: Json): TimeRule['schedule'] {
    const weekly = recordOf(schedule).weekly;
    // Both parts need two digits: '08:00' passes and '8:00' does not. '24:00' is allowed, so that
    // a range can reach the end of the day.
    const isTime = (value: unknown) => /^([01]\d|2[0-4]):[0-5]\d$/.test(textOf(value));
    // Times of equal length can be compared as text. An end before its start is refused, so hours
    // across midnight, such as 22:00 to 06:00, have to be given as two ranges.
    const isWhole =
      Array.isArray(weekly) &&
      weekly.length > 0 &&
      weekly
        .map(recordOf)
        .every(
          ({ days, time_ranges }) =>
            Array.isArray(days) &&
            days.length > 0 &&
            days.every((day) => Number.isInteger(day) && day >= 1 && day <= 7) &&
            Array.isArray(time_ranges) &&
            time_ranges.length > 0 &&
            time_ranges
              .map(recordOf)
              .every(
                ({ start, end }) => isTime(start) && isTime(end) && textOf(end) >= textOf(start),
              ),
        );
    if (!isWhole) refuse(c, 400, '请填好星期和时段。', 'Please set the days and hours.');
    return schedule as TimeRule['schedule'];
  }
  const nameIn = (c: Context, { name }: Json) =>
    requireShort(c, 'name', name).trim() || refuse(c, 400, '请填写名称。', 'Please enter a name.');

  return new Hono<Visit>()
    .get('/time-rules', (c) => c.json(listed(c, latest(inView(c, timeRules)))))
    .post('/time-rules', async (c) => {
      const form = await bodyOf(c);
      const school_id = textOf(form.school_id);
      const class_id = classIn(c, school_id, form.class_id);
      // A null class_id stands for the whole school, and the right is then asked for without
      // naming a class.
      need(c, 'set_time_rule', school_id, class_id ? [class_id] : []);
      // A zone that the runtime does not know, or none, falls back to SCHOOL_ZONE and is not
      // refused.
      const timezone = textOf(form.timezone);
      return c.json(
        timeRules.put({
          id: randomUUID(),
          school_id,
          class_id,
          name: nameIn(c, form),
          type: 'weekly',
          timezone: Intl.supportedValuesOf('timeZone').includes(timezone) ? timezone : SCHOOL_ZONE,
          schedule: scheduleIn(c, form),
          created_at: now(),
        }),
      );
    })
    .patch('/time-rules/:id', async (c) => {
      const rule = ownIn(c, timeRules, 'set_time_rule');
      // The stored rule lies under the request, so a field left out keeps its value and passes the
      // checks again. Just name and schedule are written; another school_id in the request has no
      // effect.
      const form = { ...rule, ...(await bodyOf(c)) };
      const fields = { name: nameIn(c, form), schedule: scheduleIn(c, form) };
      return c.json(timeRules.change(rule.id, fields));
    })
    .delete('/time-rules/:id', (c) =>
      c.json(timeRules.delete(ownIn(c, timeRules, 'set_time_rule').id)),
    )
    .get('/time-exceptions', (c) => c.json(listed(c, latest(inView(c, timeExceptions)))))
    .post('/time-exceptions', async (c) => {
      const form = await bodyOf(c);
      const school_id = textOf(form.school_id);
      const class_id = classIn(c, school_id, form.class_id);
      need(c, 'set_time_rule', school_id, class_id ? [class_id] : []);
      const exception_date = textOf(form.exception_date);
      // The form must be like '2030-09-01'; '2030-9-1' is refused.
      if (!/^\d{4}-\d\d-\d\d$/.test(exception_date))
        refuse(c, 400, '请选择日期。', 'Please choose a date.');
      // Any type other than 'open' is stored as 'closed'.
      return c.json(
        timeExceptions.put({
          id: randomUUID(),
          school_id,
          class_id,
          exception_date,
          type: form.type === 'open' ? 'open' : 'closed',
          reason: requireShort(c, 'title', form.reason).trim(),
          created_at: now(),
        }),
      );
    })
    .delete('/time-exceptions/:id', (c) =>
      c.json(timeExceptions.delete(ownIn(c, timeExceptions, 'set_time_rule').id)),
    );
}
