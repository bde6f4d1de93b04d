/*
 * Manages a school's sensitive words, lets its managers try a text against them, and shows the
 * audit entries and alerts about students' writing. Words pass through `wordIn` on creation and on
 * change, so both obey the same rules. Entries and alerts are first narrowed by `written` to what
 * the reader may see, then sorted and cut to a page, and `named` adds the students' names to that
 * page at the end.
 */
import { randomUUID } from 'node:crypto';
import { type Context, Hono } from 'hono';
import {
  bodyOf,
  type Json,
  notFound,
  now,
  refuse,
  requireShort,
  textOf,
  type Visit,
} from '../base/http.ts';
import type { Collection, Identified } from '../base/store.ts';
import type { Platform } from '../platform.ts';
import { PERSON_FACTS, type SensitiveWord } from '../records.ts';
import { consoleOf, latest, listed } from '../school/console.ts';
import { isPattern, screen } from '../school/safety.ts';

const MATCHES = ['contains', 'exact', 'prefix', 'suffix', 'regex'] as const;
const ACTIONS = ['block', 'alert', 'mask'] as const;
/**
 * Turns an unknown value into one of the listed words, or undefined, so that each caller can
 * choose its own fallback.
 */
const oneOf = <T extends string>(known: readonly T[], value: unknown) =>
  known.find((each) => each === value);

/** The words that a school looks out for, and what they have brought to light. */
export function schoolSafety(platform: Platform) {
  const { auditEntries, memberships, people, safetyAlerts, sensitiveWords } = platform;
  const { classesOf, runs, classIn, viewOf, inView, ownIn } = consoleOf(platform);

  /** What students have written, for those who may look into it. */
  function written<T extends Identified & { school_id: string; class_id: string | null }>(
    c: Context<Visit>,
    records: Collection<T>,
  ) {
    // Without `classes` the reader sees the whole school; with it, just the records of those
    // classes.
    const { school_id, classes } = viewOf(c, 'view_student_statistics');
    return records
      .all({ school_id } as Partial<T>)
      .filter(({ class_id }) => !classes || classes.includes(class_id));
  }

  /** Ids tell nobody who it is. */
  const named = <T extends { student_user_id?: string | null }>(page: { items: T[] }) => {
    // Gathers the ids of one page for a single lookup and skips records without a student. It runs
    // after `listed`, so people on other pages are not looked up.
    const ids = page.items.flatMap(({ student_user_id: id }) => (id ? [id] : []));
    const names = new Map(people.brief(ids, PERSON_FACTS).map(({ id, name }) => [id, name]));
    // An undefined name is left out of the JSON, so a record whose student is not found has no
    // student_name.
    const nameOf = (id?: string | null) => (id && names.get(id)) || undefined;
    return {
      ...page,
      items: page.items.map((item) => ({ ...item, student_name: nameOf(item.student_user_id) })),
    };
  };

  function wordIn(c: Context, form: Json) {
    const word = requireShort(c, 'name', form.word).trim();
    const match_type = oneOf(MATCHES, form.match_type) ?? 'contains';
    if (!word) refuse(c, 400, '请填写敏感词。', 'Please enter a word.');
    // Just the 'regex' type needs this; for the others the word is plain text, in which signs like
    // '(' are allowed.
    if (match_type === 'regex' && !isPattern(word))
      refuse(c, 400, '这个正则表达式不对，请检查。', 'This is not a valid regular expression.');
    // The level is rounded and held between 1 and 5: 4.4 gives 4, 9 gives 5 and -2 gives 1, while
    // 0, nothing or text that is no number gives 3. An unknown action becomes 'block'.
    return {
      word,
      match_type,
      category: requireShort(c, 'name', form.category).trim() || 'safety',
      level: Math.min(5, Math.max(1, Math.round(Number(form.level)) || 3)),
      action: oneOf(ACTIONS, form.action) ?? ('block' as const),
      replacement: requireShort(c, 'name', form.replacement) || '***',
    } satisfies Partial<SensitiveWord>;
  }

  // Makes the handler for one outcome. `ownIn` finds the alert that the address names, and just
  // its status changes.
  const settle = (status: 'handled' | 'ignored') => (c: Context<Visit>) =>
    c.json(safetyAlerts.change(ownIn(c, safetyAlerts).id, { status }));

  return new Hono<Visit>()
    .get('/sensitive-words', (c) => c.json(listed(c, latest(inView(c, sensitiveWords)))))
    .post('/sensitive-words', async (c) => {
      const form = await bodyOf(c);
      const school_id = textOf(form.school_id);
      runs(c, school_id);
      return c.json(
        sensitiveWords.put({
          id: randomUUID(),
          school_id,
          class_id: classIn(c, school_id, form.class_id),
          is_active: true,
          created_at: now(),
          ...wordIn(c, form),
        }),
      );
    })
    .put('/sensitive-words/:id', async (c) => {
      const word = ownIn(c, sensitiveWords);
      // Fields that are left out keep their stored values and are checked once more. Only what
      // wordIn returns is written, so school, class and is_active cannot be changed by this route.
      const form = { ...word, ...(await bodyOf(c)) };
      return c.json(sensitiveWords.change(word.id, wordIn(c, form)));
    })
    .post('/sensitive-words/:id/toggle', async (c) => {
      // Sets the state that was asked for and does not flip it, so repeating a request does no
      // harm. Anything but true switches the word off.
      const is_active = (await bodyOf(c)).is_active === true;
      return c.json(sensitiveWords.change(ownIn(c, sensitiveWords).id, { is_active }));
    })
    .delete('/sensitive-words/:id', (c) =>
      c.json(sensitiveWords.delete(ownIn(c, sensitiveWords).id)),
    )
    .post('/chat-audit/check', async (c) => {
      const form = await bodyOf(c);
      const school_id = textOf(form.school_id);
      runs(c, school_id);
      const student_user_id = textOf(form.student_user_id) || null;
      // A student can be named only with a place in this school; otherwise the answer is not
      // found.
      if (student_user_id && !memberships.find({ user_id: student_user_id, school_id }))
        notFound(c);
      const class_id = classIn(c, school_id, form.class_id);
      const class_ids = student_user_id ? classesOf(student_user_id, school_id) : [];
      // The named class goes in front of the student's own classes. Without a student it is the
      // only one.
      if (class_id) class_ids.unshift(class_id);
      const text = textOf(form.content);
      const left = screen(platform, { school_id, class_ids, student_user_id }, text, true);
      // A null from `screen` means that the text may not pass. Otherwise `text` is what remains of
      // it, which can differ from what was sent.
      return c.json({ allowed: left !== null, text: left });
    })
    .get('/chat-audit/logs', (c) => {
      // No risk_level, or one that is no number, counts as 0.
      const least = Number(c.req.query('risk_level')) || 0;
      const risky = written(c, auditEntries).filter(({ risk_level }) => risk_level >= least);
      return c.json(named(listed(c, latest(risky))));
    })
    .get('/alerts', (c) => {
      const status = c.req.query('status');
      const found = written(c, safetyAlerts).filter((alert) => !status || alert.status === status);
      return c.json(named(listed(c, latest(found))));
    })
    .get('/alerts/stats', (c) => {
      const by = Map.groupBy(written(c, safetyAlerts), ({ status }) => status);
      // groupBy makes no group for a status that does not occur, hence the 0 when nothing is open.
      return c.json({ summary: { open: by.get('open')?.length ?? 0 } });
    })
    .post('/alerts/:id/handle', settle('handled'))
    .post('/alerts/:id/ignore', settle('ignored'));
}
