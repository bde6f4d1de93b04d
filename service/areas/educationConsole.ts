import { randomUUID } from 'node:crypto';
import { type Context, Hono } from 'hono';
import {
  bodyOf,
  type Json,
  notFound,
  now,
  recordOf,
  refuse,
  requireShort,
  speaksChinese,
  textOf,
  type Visit,
} from '../base/http.ts';
import type { Collection, Identified } from '../base/store.ts';
import { personByEmail } from '../people/accounts.ts';
import { isStaff, newestClass } from '../people/places.ts';
import type { Platform } from '../platform.ts';
import {
  type Membership,
  type Person,
  PERSON_FACTS,
  type SensitiveWord,
  type TimeRule,
} from '../records.ts';
import { delegationsOf, hasPower, type Power, POWERS } from '../school/delegations.ts';
import { SCHOOL_ZONE, untilIn } from '../school/hours.ts';
import { askListedParent } from '../school/invitations.ts';
import { log } from '../school/logs.ts';
import { endPlace, takePlace } from '../school/members.ts';
import { maySchool, requireRight } from '../school/rights.ts';
import { isPattern, screen } from '../school/safety.ts';
import { importStudents, readStudents, type StudentRow } from '../school/studentImport.ts';

const MATCHES = ['contains', 'exact', 'prefix', 'suffix', 'regex'] as const;
const ACTIONS = ['block', 'alert', 'mask'] as const;
const oneOf = <T extends string>(known: readonly T[], value: unknown) =>
  known.find((each) => each === value);

/** A page of a list. Beyond its end stands the last one, so that something open never reads as none. */
function listed<T>(c: Context, all: T[]) {
  const { limit, offset } = c.req.query();
  const size = Math.max(1, Number(limit) || all.length || 1);
  const last = Math.max(0, Math.ceil(all.length / size) - 1) * size;
  const from = Math.min(Math.max(0, Number(offset) || 0), last);
  return { items: all.slice(from, from + size), pagination: { total: all.length, offset: from } };
}
const latest = <T extends { created_at: number }>(all: T[]) =>
  all.toSorted((one, other) => other.created_at - one.created_at);

/** What those who look after students do: hours, safety, accounts, and what they hand to others. */
export function educationConsole(platform: Platform) {
  const { auditEntries, delegations, invitations, memberships, people } = platform;
  const { safetyAlerts, schoolClasses } = platform;
  const { schoolProfiles, schools, sensitiveWords, store, timeExceptions, timeRules } = platform;

  const refused = (c: Context) =>
    refuse(
      c,
      403,
      '你在这里没有这项权限，请联系学校的校长。',
      'You may not do this here. Ask the principal of the school.',
    );
  const classesOf = (user_id: string, school_id: string) =>
    memberships
      .all({ user_id, school_id, status: 'active' })
      .flatMap(({ class_id }) => (class_id ? [class_id] : []));

  function need(c: Context<Visit>, power: Power, school_id: string, class_ids?: string[]) {
    if (!schools.get(school_id)) notFound(c);
    if (!hasPower(platform, c.var.person, power, { school_id, class_ids })) refused(c);
  }
  const runs = (c: Context<Visit>, school_id: string) =>
    requireRight(c, platform, 'school.member.manage', { school_id });

  /** The class that a form names. None is the whole school. */
  function classIn(c: Context, school_id: string, id: unknown) {
    if (!textOf(id)) return null;
    const found = schoolClasses.get(textOf(id));
    return found?.school_id === school_id ? found.id : notFound(c);
  }
  /**
   * The school whose list is asked for, and which of its classes the person may see; null for all. What is
   * private takes a power of its own.
   */
  function viewOf(c: Context<Visit>, power?: Power) {
    const school_id = c.req.query('school_id') ?? '';
    const { person } = c.var;
    if (!schools.get(school_id)) notFound(c);
    if (maySchool(platform, person, 'school.member.manage', { school_id }))
      return { school_id, classes: null };
    const held = delegationsOf(platform, person).filter((each) => each.school_id === school_id);
    if (!held.length) refused(c);
    const classes = held
      .filter(({ permissions }) => !power || permissions.includes(power))
      .map(({ class_id }) => class_id);
    return { school_id, classes: classes.includes(null) ? null : classes };
  }
  /** What holds for the classes that the person sees, or for the whole school. */
  function inView<T extends Identified & { school_id: string; class_id: string | null }>(
    c: Context<Visit>,
    records: Collection<T>,
  ) {
    const { school_id, classes } = viewOf(c);
    return records
      .all({ school_id } as Partial<T>)
      .filter(({ class_id }) => !classes || !class_id || classes.includes(class_id));
  }
  /** What students have written, for those who may look into it. */
  function written<T extends Identified & { school_id: string; class_id: string | null }>(
    c: Context<Visit>,
    records: Collection<T>,
  ) {
    const { school_id, classes } = viewOf(c, 'view_student_statistics');
    return records
      .all({ school_id } as Partial<T>)
      .filter(({ class_id }) => !classes || classes.includes(class_id));
  }

  /** Ids tell nobody who it is. */
  const named = <T extends { student_user_id?: string | null }>(page: { items: T[] }) => {
    const ids = page.items.flatMap(({ student_user_id: id }) => (id ? [id] : []));
    const names = new Map(people.brief(ids, PERSON_FACTS).map(({ id, name }) => [id, name]));
    const nameOf = (id?: string | null) => (id && names.get(id)) || undefined;
    return {
      ...page,
      items: page.items.map((item) => ({ ...item, student_name: nameOf(item.student_user_id) })),
    };
  };

  const student = (c: Context, school_id: string): Person => {
    const person = people.get(c.req.param('user') ?? '') ?? notFound(c);
    return memberships.find({ user_id: person.id, school_id }) ? person : notFound(c);
  };
  /** Whoever is at another school now comes back only by agreeing to it. */
  function requireOwnPupil(c: Context, { moved_on }: Membership) {
    if (!moved_on) return;
    refuse(
      c,
      409,
      '这位校友已经在别的学校。想请对方回来，请重新添加为学校成员，对方会收到邀请。',
      'This former student is at another school now. To ask them back, add them to the school members again.',
    );
  }
  const setStatus = (user_id: string, school_id: string, fields: Json) => {
    const known = schoolProfiles.find({ user_id, school_id });
    return schoolProfiles.put({
      id: randomUUID(),
      is_issuer: false,
      status: 'active',
      ...known,
      user_id,
      school_id,
      ...fields,
    });
  };

  function profilesIn(school_id: string, classes: (string | null)[] | null) {
    const places = Map.groupBy(memberships.all({ school_id }), ({ user_id }) => user_id);
    const facts = new Map(
      people.brief([...places.keys()], PERSON_FACTS).map((person) => [person.id, person]),
    );
    const profiles = new Map(
      schoolProfiles.all({ school_id }).map((profile) => [profile.user_id, profile]),
    );
    return [...places].flatMap(([user_id, held]) => {
      const person = facts.get(user_id);
      const isStudent = held.some(({ role }) => ['student', 'alumni'].includes(role));
      const class_id = newestClass(held);
      if (!person || !isStudent || (classes && !classes.includes(class_id))) return [];
      const profile = profiles.get(user_id);
      return [
        {
          id: profile?.id ?? user_id,
          user_id,
          user: { id: user_id, name: person.name },
          login_account: profile?.login_account ?? person.email,
          login_enabled: Boolean(person.login_enabled),
          status: profile?.status ?? 'active',
          status_reason: profile?.reason ?? profile?.status_reason ?? null,
          school_id,
          school_class_id: class_id,
          class_name: (class_id && schoolClasses.get(class_id)?.name) || undefined,
          student_no: profile?.student_no ?? null,
        },
      ];
    });
  }

  const importRows = async (c: Context<Visit>) => {
    const form = await bodyOf(c);
    const school_id = textOf(form.school_id);
    runs(c, school_id);
    const school = schools.get(school_id) ?? notFound(c);
    const id = classIn(c, school_id, form.school_class_id);
    const name = (id && schoolClasses.get(id)?.name) || school.name;
    const isChinese = speaksChinese(c);
    const say = (chinese: string, english: string) => (isChinese ? chinese : english);
    const rows = await readStudents(
      platform,
      c.var.person,
      { id, school_id, name },
      textOf(form.csv_text),
      say,
    );
    if (!rows?.length) refuse(c, 400, '名单里还没有学生。', 'There are no students in the list.');
    return rows;
  };
  /** Asks the parents that a list names, where their children belong to the school already. */
  const askParents = (c: Context<Visit>, rows: StudentRow[]) =>
    store.togetherInParts(rows, ({ email = '', parent_email, into }) => {
      const student = personByEmail(platform, email);
      if (!student || !into) return;
      const { school_id } = into;
      if (memberships.find({ user_id: student.id, school_id, status: 'active' }))
        askListedParent(platform, c.var.person, student, school_id, parent_email);
    });
  /** What a list would do, or has done. Who has an account already is only brought into the school. */
  const importAnswer = (c: Context, rows: StudentRow[], isDone: boolean) => {
    const isChinese = speaksChinese(c);
    const troubleWith = (parent = '') =>
      !parent || personByEmail(platform, parent)
        ? []
        : [
            isChinese
              ? `家长 ${parent} 还没有账号，注册后再关联`
              : `Parent ${parent} has no account yet: link them once they have one`,
          ];
    const words = {
      created: isDone ? 'created' : 'ready',
      updated: 'attached',
      pending: 'pending',
      error: 'error',
    };
    const items = rows.map(({ row_number, email, name, status, student_no, into, ...row }) => ({
      row: row_number,
      email,
      name,
      status: words[status],
      // Of a row with a mistake nothing is stored: it says what to mend.
      ...(status === 'error'
        ? { errors: [row.message] }
        : {
            errors: troubleWith(row.parent_email),
            student_no,
            school_class_id: into?.id ?? undefined,
          }),
    }));
    const by = Map.groupBy(items, ({ status }) => status);
    const count = (status: string) => by.get(status)?.length ?? 0;
    return {
      summary: {
        row_count: rows.length,
        ready_count: count('ready'),
        created_count: count('created'),
        attached_count: count('attached'),
        pending_count: count('pending'),
        error_count: count('error'),
      },
      // What is wrong is read first.
      items: items.toSorted(
        (one, other) =>
          Number(other.status === 'error') - Number(one.status === 'error') ||
          other.errors.length - one.errors.length,
      ),
    };
  };

  function scheduleIn(c: Context, { schedule }: Json): TimeRule['schedule'] {
    const weekly = recordOf(schedule).weekly;
    const isTime = (value: unknown) => /^([01]\d|2[0-4]):[0-5]\d$/.test(textOf(value));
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

  function wordIn(c: Context, form: Json) {
    const word = requireShort(c, 'name', form.word).trim();
    const match_type = oneOf(MATCHES, form.match_type) ?? 'contains';
    if (!word) refuse(c, 400, '请填写敏感词。', 'Please enter a word.');
    if (match_type === 'regex' && !isPattern(word))
      refuse(c, 400, '这个正则表达式不对，请检查。', 'This is not a valid regular expression.');
    return {
      word,
      match_type,
      category: requireShort(c, 'name', form.category).trim() || 'safety',
      level: Math.min(5, Math.max(1, Math.round(Number(form.level)) || 3)),
      action: oneOf(ACTIONS, form.action) ?? ('block' as const),
      replacement: requireShort(c, 'name', form.replacement) || '***',
    } satisfies Partial<SensitiveWord>;
  }

  /** A record of a school, and whether the person may change it. */
  function ownIn<T extends Identified & { school_id: string; class_id: string | null }>(
    c: Context<Visit>,
    records: Collection<T>,
    power?: Power,
  ): T {
    const record = records.get(c.req.param('id') ?? '') ?? notFound(c);
    const { school_id, class_id } = record;
    if (power) need(c, power, school_id, class_id ? [class_id] : []);
    else runs(c, school_id);
    return record;
  }
  const settle = (status: 'handled' | 'ignored') => (c: Context<Visit>) =>
    c.json(safetyAlerts.change(ownIn(c, safetyAlerts).id, { status }));

  return (
    new Hono<Visit>()
      // Accounts
      .get('/profiles', (c) => {
        const { school_id, classes } = viewOf(c);
        const wanted = (c.req.query('query') ?? '').trim().toLowerCase();
        const found = profilesIn(school_id, classes).filter(
          ({ user, login_account, student_no, class_name }) =>
            [user.name, login_account, student_no, class_name]
              .join('\n')
              .toLowerCase()
              .includes(wanted),
        );
        return c.json(listed(c, found));
      })
      .post('/profiles', async (c) => {
        const form = await bodyOf(c);
        const school_id = textOf(form.school_id);
        const user_id = textOf(form.user_id);
        const person = people.get(user_id) ?? notFound(c);
        const places = memberships.all({ user_id, school_id });
        if (!places.some(({ role }) => ['student', 'alumni'].includes(role))) notFound(c);
        const hasLeft = places.some(({ role }) => role === 'alumni');

        const held = places.filter((place) => place.class_id && place.role === 'student');
        const left = held.flatMap(({ class_id }) => (class_id ? [class_id] : []));
        const next = classIn(c, school_id, form.school_class_id);
        const isMoved = form.school_class_id !== undefined && next !== newestClass(held);
        const known = schoolProfiles.find({ user_id, school_id });
        const shown = {
          student_no: known?.student_no ?? null,
          login_account: known?.login_account ?? person.email,
        };
        const given = {
          student_no: requireShort(c, 'name', form.student_no).trim() || null,
          login_account: requireShort(c, 'title', form.login_account).trim() || null,
        };
        const names = (['student_no', 'login_account'] as const).filter(
          (name) => form[name] !== undefined && given[name] !== shown[name],
        );
        const fields = Object.fromEntries(names.map((name) => [name, given[name]]));
        if (isMoved) need(c, 'transfer_student', school_id, left.length || !next ? left : [next]);
        if (isMoved) places.forEach((place) => requireOwnPupil(c, place));
        // Who may move students has no hand in what the school keeps of them.
        if (names.length || !isMoved || hasLeft) runs(c, school_id);
        return c.json(
          store.together(() => {
            if (isMoved) {
              for (const old of held)
                if (old.class_id !== next) endPlace(platform, c.var.person, old);
              const place = { school_id, class_id: next, user_id, role: 'student' };
              // Whose account is closed stays out in the new class, too.
              if (next) takePlace(platform, c.var.person, place, held.at(0)?.status);
            }
            return setStatus(user_id, school_id, fields);
          }),
        );
      })
      .post('/profiles/:user/:step{freeze|unfreeze|graduate}', async (c) => {
        const form = await bodyOf(c);
        const school_id = textOf(form.school_id);
        const { id } = student(c, school_id);
        const step = c.req.param('step');
        const { status: known = 'active' } = schoolProfiles.find({ user_id: id, school_id }) ?? {};
        const place = memberships.find({ user_id: id, school_id, class_id: null });
        const hasLeft = place?.role === 'alumni' || !['active', 'frozen'].includes(known);
        // Who has left comes back only by those who run the school.
        if (step === 'graduate' || hasLeft) runs(c, school_id);
        else need(c, 'freeze_student', school_id, classesOf(id, school_id));
        const source = form.status_source === 'admin_suspend' ? 'admin_suspend' : 'manual_freeze';
        const status = { freeze: 'frozen', unfreeze: 'active', graduate: 'graduated' }[step];
        const role = { freeze: null, unfreeze: 'student', graduate: 'alumni' }[step];
        if (place && role === 'student') requireOwnPupil(c, place);
        const fields = {
          status,
          status_source: step === 'freeze' ? source : null,
          status_reason: requireShort(c, 'title', form.reason).trim() || null,
          // Where earlier releases have written it.
          reason: undefined,
        };
        return c.json(
          store.together(() => {
            if (role && place && !isStaff(place.role))
              takePlace(platform, c.var.person, { ...place, role }, place.status);
            return setStatus(id, school_id, fields);
          }),
        );
      })
      .post('/accounts/import/preview', async (c) =>
        c.json(importAnswer(c, await importRows(c), false)),
      )
      .post('/accounts/import/commit', async (c) => {
        const rows = await importRows(c);
        await importStudents(platform, c, rows);
        await askParents(c, rows);
        return c.json(importAnswer(c, rows, true));
      })
      .get('/schools/:school/pending-users', (c) => {
        const school_id = c.req.param('school');
        const { person } = c.var;
        const isRun = maySchool(platform, person, 'school.member.manage', { school_id });
        // Who only helps out lets nobody in.
        if (!isRun && delegationsOf(platform, person).some((held) => held.school_id === school_id))
          return c.json({ items: [] });
        runs(c, school_id);
        const isTheirs = ({ id }: Person) =>
          person.role === 'admin' ||
          memberships.find({ user_id: id, school_id }) ||
          invitations.find({ user_id: id, school_id });
        const items = people.all({ role: 'pending' }).filter(isTheirs);
        return c.json({
          items: items.map(({ id, name, email }) => ({
            user_id: id,
            name,
            email_masked: email.replace(/^(.{0,2})[^@]*/, '$1***'),
          })),
        });
      })
      .post('/accounts/:user/activate', async (c) => {
        const school_id = textOf((await bodyOf(c)).school_id);
        runs(c, school_id);
        const person = people.get(c.req.param('user')) ?? notFound(c);
        const theirs = { user_id: person.id, school_id };
        // Until their account is open they can't agree to anything.
        const isTheirs =
          c.var.person.role === 'admin' || memberships.find(theirs) || invitations.find(theirs);
        if (!isTheirs || person.role !== 'pending') notFound(c);
        people.change(person.id, { role: 'user' });
        log(platform, c.var.person, 'account.enable', { school_id, subject: { id: person.id } });
        return c.json(true);
      })
      .get('/account-deliveries', (c) => {
        const { school_id, classes } = viewOf(c);
        const seen =
          classes && new Set(profilesIn(school_id, classes).map(({ user_id }) => user_id));
        const opened = schoolProfiles
          .all({ school_id, is_issuer: true })
          .filter(({ user_id }) => !seen || seen.has(user_id));
        const items = opened.flatMap(({ id, user_id }) => {
          const person = people.get(user_id);
          if (!person) return [];
          const { name, password, last_active_at, email } = person;
          return [
            {
              id,
              user_id,
              name,
              delivery_type: password ? 'password' : 'email_code',
              status: last_active_at ? 'signed_in' : 'waiting',
              masked_target: email.replace(/^(.{0,2})[^@]*/, '$1***'),
            },
          ];
        });
        return c.json(listed(c, items));
      })

      // Hours
      .get('/time-rules', (c) => c.json(listed(c, latest(inView(c, timeRules)))))
      .post('/time-rules', async (c) => {
        const form = await bodyOf(c);
        const school_id = textOf(form.school_id);
        const class_id = classIn(c, school_id, form.class_id);
        need(c, 'set_time_rule', school_id, class_id ? [class_id] : []);
        const timezone = textOf(form.timezone);
        return c.json(
          timeRules.put({
            id: randomUUID(),
            school_id,
            class_id,
            name: nameIn(c, form),
            type: 'weekly',
            timezone: Intl.supportedValuesOf('timeZone').includes(timezone)
              ? timezone
              : SCHOOL_ZONE,
            schedule: scheduleIn(c, form),
            created_at: now(),
          }),
        );
      })
      .patch('/time-rules/:id', async (c) => {
        const rule = ownIn(c, timeRules, 'set_time_rule');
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
        if (!/^\d{4}-\d\d-\d\d$/.test(exception_date))
          refuse(c, 400, '请选择日期。', 'Please choose a date.');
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
      )

      // Safety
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
        const form = { ...word, ...(await bodyOf(c)) };
        return c.json(sensitiveWords.change(word.id, wordIn(c, form)));
      })
      .post('/sensitive-words/:id/toggle', async (c) => {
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
        if (student_user_id && !memberships.find({ user_id: student_user_id, school_id }))
          notFound(c);
        const class_id = classIn(c, school_id, form.class_id);
        const class_ids = student_user_id ? classesOf(student_user_id, school_id) : [];
        if (class_id) class_ids.unshift(class_id);
        const text = textOf(form.content);
        const left = screen(platform, { school_id, class_ids, student_user_id }, text, true);
        return c.json({ allowed: left !== null, text: left });
      })
      .get('/chat-audit/logs', (c) => {
        const least = Number(c.req.query('risk_level')) || 0;
        const risky = written(c, auditEntries).filter(({ risk_level }) => risk_level >= least);
        return c.json(named(listed(c, latest(risky))));
      })
      .get('/alerts', (c) => {
        const status = c.req.query('status');
        const found = written(c, safetyAlerts).filter(
          (alert) => !status || alert.status === status,
        );
        return c.json(named(listed(c, latest(found))));
      })
      .get('/alerts/stats', (c) => {
        const by = Map.groupBy(written(c, safetyAlerts), ({ status }) => status);
        return c.json({ summary: { open: by.get('open')?.length ?? 0 } });
      })
      .post('/alerts/:id/handle', settle('handled'))
      .post('/alerts/:id/ignore', settle('ignored'))

      // What is handed to others
      .get('/delegations', (c) => {
        const { school_id } = viewOf(c);
        const { id } = c.var.person;
        const isRun = maySchool(platform, c.var.person, 'school.member.manage', { school_id });
        const held = delegations
          .all({ school_id, status: 'active' })
          .filter(({ expires_at }) => !expires_at || expires_at > now())
          .filter(({ delegatee_user_id }) => isRun || delegatee_user_id === id);
        return c.json(listed(c, latest(held)));
      })
      .post('/delegations', async (c) => {
        const form = await bodyOf(c);
        const school_id = textOf(form.school_id);
        runs(c, school_id);
        const teacher = personByEmail(platform, textOf(form.delegatee_email));
        const place = teacher && memberships.find({ user_id: teacher.id, school_id });
        if (!teacher || !place || !isStaff(place.role))
          return refuse(
            c,
            404,
            '这所学校没有用这个邮箱的老师。',
            'This school has no teacher with this email address.',
          );
        const asked = Array.isArray(form.permissions) ? form.permissions : [];
        const permissions = POWERS.filter((power) => asked.includes(power));
        if (!permissions.length) refuse(c, 400, '请至少选择一项权限。', 'Choose a permission.');
        return c.json(
          delegations.put({
            id: randomUUID(),
            school_id,
            class_id: classIn(c, school_id, form.class_id),
            delegatee_user_id: teacher.id,
            delegatee_email: teacher.email,
            permissions,
            max_users_monthly: Number(form.max_users_monthly) || null,
            expires_at: untilIn(c, form.expires_at),
            status: 'active',
            created_at: now(),
          }),
        );
      })
      .post('/delegations/:id/revoke', (c) =>
        c.json(delegations.change(ownIn(c, delegations).id, { status: 'revoked' })),
      )
  );
}
