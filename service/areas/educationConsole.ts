/*
 * Carries the console's work on pupils: searching profiles, moving between classes, freezing and
 * graduating, importing lists, and letting waiting people in. The caller's reach comes from the
 * `consoleOf` helpers, which either limit a view to certain classes or turn a request down.
 * Changes to a pupil run their checks first and then write inside one `together` call, so a
 * refusal leaves nothing half done. Opening hours, safety and delegations are mounted beside these
 * routes, and `education` puts the whole behind `active`.
 */
import { randomUUID } from 'node:crypto';
import { type Context, Hono } from 'hono';
import {
  bodyOf,
  type Json,
  notFound,
  refuse,
  requireShort,
  speaksChinese,
  textOf,
  type Visit,
} from '../base/http.ts';
import { personByEmail, requireEmail, requireFreeLogin } from '../people/accounts.ts';
import { isStaff, newestClass } from '../people/places.ts';
import type { Platform } from '../platform.ts';
import { type Membership, type Person, PERSON_FACTS } from '../records.ts';
import { requireRunAccount } from '../school/accounts.ts';
import { consoleOf, listed } from '../school/console.ts';
import { delegationsOf } from '../school/delegations.ts';
import { askListedParent } from '../school/invitations.ts';
import { log } from '../school/logs.ts';
import { endPlace, takePlace } from '../school/members.ts';
import { maySchool } from '../school/rights.ts';
import { importStudents, studentsIn, type StudentRow } from '../school/studentImport.ts';
import { schoolDelegations } from './schoolDelegations.ts';
import { schoolHours } from './schoolHours.ts';
import { schoolSafety } from './schoolSafety.ts';

/** What those who look after students do. Their accounts stand here, the rest in files of its own. */
export function educationConsole(platform: Platform) {
  const { invitations, memberships, people, schoolClasses, schoolProfiles, schools, store } =
    platform;
  const { classesOf, need, runs, classIn, viewOf } = consoleOf(platform);

  const student = (c: Context, school_id: string): Person => {
    const person = people.get(c.req.param('user') ?? '') ?? notFound(c);
    // An unknown person and one without a place in this school get the same answer.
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
    // The order of the spreads matters: the first three values serve only a profile that doesn't
    // exist yet, the known profile overrides them, and `fields` overrides both. Keeping the known
    // `id` makes this replace the profile instead of adding a second one. A field passed as
    // undefined also overrides, which clears an old value.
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
    // Grouping by person gives someone with several places a single row.
    const places = Map.groupBy(memberships.all({ school_id }), ({ user_id }) => user_id);
    // Names and accounts are fetched together for the whole school, not one by one inside the loop
    // below.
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
      // Null for `classes` means no limit. Otherwise the newest class decides alone: with a view
      // of class A only, a student whose newest class is B is left out even if a place in A
      // remains. Staff without a student or alumni place are skipped.
      if (!person || !isStudent || (classes && !classes.includes(class_id))) return [];
      // There may be no profile yet. The row then uses the user's id, their email and the status
      // 'active'.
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
    // The right to run the school is checked before the list is read, for the preview just as for
    // the import.
    runs(c, school_id);
    const school = schools.get(school_id) ?? notFound(c);
    const id = classIn(c, school_id, form.school_class_id);
    // Without a class the school's own name stands for the place that the rows go to.
    const name = (id && schoolClasses.get(id)?.name) || school.name;
    return studentsIn(platform, c, { id, school_id, name }, textOf(form.csv_text));
  };
  /** Asks the parents that a list names, where their children belong to the school already. */
  const askParents = (c: Context<Visit>, rows: StudentRow[]) =>
    store.togetherInParts(rows, ({ email = '', parent_email, into }) => {
      // The student is looked up anew by email, since the import may just have made the account.
      // Rows without an account or a target are passed over, and so is anyone whose place isn't
      // active yet, such as a person who still has to agree.
      const student = personByEmail(platform, email);
      if (!student || !into) return;
      const { school_id } = into;
      if (memberships.find({ user_id: student.id, school_id, status: 'active' }))
        askListedParent(platform, c.var.person, student, school_id, parent_email);
    });
  /** What a list would do, or has done. Who has an account already is only brought into the school. */
  const importAnswer = (c: Context, rows: StudentRow[], isDone: boolean) => {
    const isChinese = speaksChinese(c);
    // A parent without an account is only a remark: it appears among the errors of a row whose
    // status stays as it is. A row that names no parent gets none.
    const troubleWith = (parent = '') =>
      !parent || personByEmail(platform, parent)
        ? []
        : [
            isChinese
              ? `家长 ${parent} 还没有账号，注册后再关联`
              : `Parent ${parent} has no account yet: link them once they have one`,
          ];
    // The same row reads 'ready' in a preview and 'created' after the import, so one of these two
    // counts is always 0.
    const words = {
      created: isDone ? 'created' : 'ready',
      updated: 'attached',
      pending: 'pending',
      error: 'error',
    };
    // The status picked out here decides which shape the row takes, while `row` keeps the message
    // and the parent's email for it.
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
    // Rows with a mistake come first, then those with more remarks. Rows that tie keep the order
    // of the list.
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

  return new Hono<Visit>()
    .get('/profiles', (c) => {
      const { school_id, classes } = viewOf(c);
      const wanted = (c.req.query('query') ?? '').trim().toLowerCase();
      // Missing values join as empty text, and the line break between fields keeps a one-line
      // query from matching across two of them.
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
      // Only students and former students have a profile to edit here; staff end in `notFound`.
      if (!places.some(({ role }) => ['student', 'alumni'].includes(role))) notFound(c);
      const hasLeft = places.some(({ role }) => role === 'alumni');

      const held = places.filter((place) => place.class_id && place.role === 'student');
      const left = held.flatMap(({ class_id }) => (class_id ? [class_id] : []));
      const next = classIn(c, school_id, form.school_class_id);
      // A class that isn't sent means no move, whereas an empty one can mean leaving the current
      // class. With A held and B sent, `next` is B and `left` is [A].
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
      // A field counts as changed only if it was sent and differs from what the console shows.
      // Sending back the displayed email as `login_account` therefore changes nothing, and a blank
      // value becomes null.
      const names = (['student_no', 'login_account'] as const).filter(
        (name) => form[name] !== undefined && given[name] !== shown[name],
      );
      const fields = Object.fromEntries(names.map((name) => [name, given[name]]));
      // An address is the one to sign in with; anything else is for the school to know.
      const email = fields.login_account?.includes('@') && requireEmail(c, fields.login_account);
      // The address goes to the person's account, and the cleared field lets the profile show that
      // email again.
      if (email) fields.login_account = null;
      // The power is needed over the classes that are left. Moving from A to B asks for A, and a
      // student without a class who joins B asks for B.
      if (isMoved) need(c, 'transfer_student', school_id, left.length || !next ? left : [next]);
      if (isMoved) places.forEach((place) => requireOwnPupil(c, place));
      // Who may move students has no hand in what the school keeps of them.
      if (names.length || !isMoved || hasLeft) runs(c, school_id);
      // Entering the address that the person already has needs neither the further rights nor the
      // check for a free login.
      const isReaddressed = email && email !== person.email;
      if (isReaddressed) {
        requireRunAccount(c, platform, person, school_id);
        requireFreeLogin(c, platform, { email });
      }
      // All refusals lie above this point or belong to the steps themselves; email, places and
      // profile are then written together.
      return c.json(
        store.together(() => {
          if (isReaddressed) {
            people.change(user_id, { email });
            log(platform, c.var.person, 'account.email', { school_id, subject: { id: user_id } });
          }
          if (isMoved) {
            // Each student place in another class ends, so the move leaves one class at most. If
            // the student is already in the new class, that place stays.
            for (const old of held)
              if (old.class_id !== next) endPlace(platform, c.var.person, old);
            const place = { school_id, class_id: next, user_id, role: 'student' };
            // Whose account is closed stays out in the new class, too.
            if (next) takePlace(platform, c.var.person, place, held.at(0)?.status);
          }
          // This runs even when no field has changed, so a pupil without a profile gets one and
          // the answer always carries it.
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
      // The place without a class is the one in the school itself, and it is there that graduating
      // and coming back change the role.
      const place = memberships.find({ user_id: id, school_id, class_id: null });
      // A status such as 'graduated' counts as having left, even where the place doesn't say
      // alumni.
      const hasLeft = place?.role === 'alumni' || !['active', 'frozen'].includes(known);
      // Who has left comes back only by those who run the school.
      if (step === 'graduate' || hasLeft) runs(c, school_id);
      else need(c, 'freeze_student', school_id, classesOf(id, school_id));
      // Any source other than 'admin_suspend' is stored as a manual freeze.
      const source = form.status_source === 'admin_suspend' ? 'admin_suspend' : 'manual_freeze';
      const status = { freeze: 'frozen', unfreeze: 'active', graduate: 'graduated' }[step];
      // Freezing has no role and leaves the places alone. Unfreezing a former student turns them
      // from alumni back into a student, which is why that path also asks whether they are at
      // another school now.
      const role = { freeze: null, unfreeze: 'student', graduate: 'alumni' }[step];
      if (place && role === 'student') requireOwnPupil(c, place);
      // Only a freeze keeps a source, so unfreezing and graduating clear it. The reason is
      // replaced each time, with null if none is given.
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
      // This comes after the import because it looks for accounts and active places that the
      // import may just have made.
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
      // Those who only help out have had an empty list by now; anyone else without the right is
      // stopped here.
      runs(c, school_id);
      // Administrators see everyone who is waiting. Others see only people with a place in this
      // school or an invitation to it.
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
      // An account that is already open gets the same answer as a stranger's, so this can't change
      // the role of anyone who isn't pending.
      if (!isTheirs || person.role !== 'pending') notFound(c);
      people.change(person.id, { role: 'user' });
      log(platform, c.var.person, 'account.enable', { school_id, subject: { id: person.id } });
      return c.json(true);
    })
    .get('/account-deliveries', (c) => {
      const { school_id, classes } = viewOf(c);
      // Without a limit on classes this stays null and nothing is filtered. Otherwise only
      // students whose newest class is in view remain.
      const seen = classes && new Set(profilesIn(school_id, classes).map(({ user_id }) => user_id));
      // Only profiles marked as issued count; those that `setStatus` creates start with
      // `is_issuer` false and don't appear.
      const opened = schoolProfiles
        .all({ school_id, is_issuer: true })
        .filter(({ user_id }) => !seen || seen.has(user_id));
      const items = opened.flatMap(({ id, user_id }) => {
        const person = people.get(user_id);
        // A profile whose person no longer exists is left out.
        if (!person) return [];
        const { name, password, last_active_at, email } = person;
        // An account without a stored password is listed as using a code by email, and any
        // recorded activity counts as signed in.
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
    .route('/', schoolHours(platform))
    .route('/', schoolSafety(platform))
    .route('/', schoolDelegations(platform));
}
