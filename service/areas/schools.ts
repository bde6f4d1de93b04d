/*
 * Runs the schools, their campuses, grade departments, classes and members, and answers what
 * rights somebody has and why. A handler usually turns the address into a record with schoolIn,
 * partIn or classIn, which refuse what is missing, foreign or not permitted, then reads the form,
 * makes the change and logs it with `note`. People get a place through `admit`, which may leave an
 * invitation until they answer, so member routes look for an invitation before a membership.
 * Changes that must hold together run inside store.together.
 */
import { randomUUID } from 'node:crypto';
import { type Context, Hono } from 'hono';
import {
  administrator,
  bodyOf,
  type Json,
  notFound,
  now,
  refuse,
  requireShort,
  speaksChinese,
  textOf,
  type Visit,
} from '../base/http.ts';
import type { Collection, Identified } from '../base/store.ts';
import { isStaff, placesOf } from '../people/places.ts';
import type { Platform } from '../platform.ts';
import type {
  Campus,
  GradeDepartment,
  Invitation,
  Membership,
  School,
  SchoolClass,
} from '../records.ts';
import { keepParticipants } from '../school/classrooms.ts';
import { delegationsOf } from '../school/delegations.ts';
import { log, logsOf, type SchoolAction } from '../school/logs.ts';
import { admit } from '../school/invitations.ts';
import { appointHomeroomTeacher, endPlace } from '../school/members.ts';
import { type Circle, contactOf, membersIn, organisationFor } from '../school/organisation.ts';
import { resourcesOf } from '../school/resources.ts';
import { decide, requireRight, snapshotOf } from '../school/rights.ts';
import { findPerson } from '../school/roster.ts';
import { importResult, importStudents, studentsIn } from '../school/studentImport.ts';
import { isClassRole, isSchoolRole, templateOf, templates } from '../school/templates.ts';

const STATUSES = ['active', 'disabled', 'archived'] as const;

/** Schools with their structure and members, and what follows for everybody's rights. */
export function schools(platform: Platform) {
  const { campuses, gradeDepartments, invitations, memberships, people, schoolClasses } = platform;
  const { store } = platform;
  const stored = platform.schools;

  // An unknown school is not found before any right is asked for; the right is then checked
  // against the stored id.
  const schoolIn = (c: Context<Visit>, action: string): School => {
    const school = stored.get(c.req.param('school') ?? '') ?? notFound(c);
    requireRight(c, platform, action, { school_id: school.id });
    return school;
  };
  /** A part of the school that the address names; that of another school is none. */
  const partIn = <T extends Identified & { school_id: string }>(
    c: Context,
    records: Collection<T>,
    id: string | undefined,
  ): T => {
    // A missing part and one of another school get the same answer. Without the comparison, a
    // right in one school would reach into another through its ids.
    const part = records.get(id ?? '');
    return part && part.school_id === c.req.param('school') ? part : notFound(c);
  };
  // The class must belong to the school in the address before the right on it is asked for.
  const classIn = (c: Context<Visit>, action: string) => {
    const found = partIn(c, schoolClasses, c.req.param('class'));
    requireRight(c, platform, action, { class_id: found.id });
    return found;
  };

  // On a change a missing name falls back to the known one, but a name of blanks is refused. On
  // creation there is no known name, so one must be given.
  const nameIn = (c: Context, form: Json, known?: string) =>
    requireShort(c, 'name', form.name ?? known, known).trim() ||
    refuse(c, 400, '请填写名称。', 'Please enter a name.');
  // A missing or unknown status gives 'active'. Routes that change a record therefore look at
  // form.status first, or leaving it out would reactivate a disabled part.
  const statusIn = ({ status }: Json) => STATUSES.find((known) => known === status) ?? 'active';
  /** The part that a form names, which must be of the same school. */
  const linkIn = <T extends Identified & { school_id: string }>(
    c: Context,
    records: Collection<T>,
    id: unknown,
  ) => (textOf(id) ? partIn(c, records, textOf(id)).id : null);
  // Campuses, departments and classes carry a school_id. A school has none, so its own id serves
  // as the school of the log entry.
  const note = (
    c: Context<Visit>,
    action: SchoolAction,
    subject: { id: string; name: string; school_id?: string },
  ) => log(platform, c.var.person, action, { school_id: subject.school_id ?? subject.id, subject });

  // A user_id that exists wins; email and phone are tried only when it finds nobody.
  const personIn = (c: Context, { email, phone, user_id }: Json) =>
    people.get(textOf(user_id)) ??
    findPerson(platform, { email: textOf(email).trim(), phone: textOf(phone) }) ??
    refuse(
      c,
      404,
      '找不到这个人，请核对邮箱、手机号或用户 ID。',
      'This person was not found. Check the email, phone number or ID.',
    );
  // The caller passes the test, so the same check serves roles of a school and roles of a class.
  const roleIn = (c: Context, { role }: Json, isRole: typeof isSchoolRole) =>
    isRole(role) ? role : refuse(c, 400, '请选择一个角色。', 'Please choose a role.');
  /** Somebody's place as it is now, with the one that they are asked to take. */
  const shown = ({ school_id, class_id, user_id }: Circle) =>
    membersIn(platform, { school_id, class_id, user_id }).at(0) ?? null;
  /** Who has been asked and hasn't answered stands in the list under the id of the invitation. */
  const askedIn = (c: Context, class_id: string | null) => {
    // The :member in an address may be the id of an invitation or of a membership. Undefined means
    // that it is no invitation for this school and this class, with null for the school itself,
    // and callers then try the memberships.
    const asked = invitations.get(c.req.param('member') ?? '');
    const isHere = asked?.school_id === c.req.param('school') && asked?.class_id === class_id;
    return isHere ? asked : undefined;
  };

  /** Whoever runs a class admits students; who teaches there is for the school to say. */
  function requireClassRole(c: Context<Visit>, { school_id }: SchoolClass, role: string) {
    // Any role but 'student' takes the right to manage the school's classes, which is more than
    // the right to manage one class's members.
    if (role !== 'student') requireRight(c, platform, 'school.class.manage', { school_id });
  }
  /** Nor does a colleague become a pupil by them. */
  function requireNoColleague(c: Context<Visit>, schoolClass: SchoolClass, user_id: string) {
    const { school_id } = schoolClass;
    // Looks through all places of this person in the school, at school level and in every class.
    // Somebody with a staff role anywhere can be put into a class, even as a student, only by
    // those who manage the school's classes.
    const works = memberships.all({ school_id, user_id }).find(({ role }) => isStaff(role));
    if (works) requireClassRole(c, schoolClass, works.role);
  }

  /** Whoever gives up the school by a slip of the hand could not take it back, and nobody else there could. */
  function keepPrincipal(c: Context<Visit>, school_id: string, user_id: string, role = '') {
    const { person } = c.var;
    // Nothing to guard when somebody else is concerned, when an administrator acts, or when the
    // person stays principal. The default role stands for leaving altogether.
    if (user_id !== person.id || person.role === 'admin' || role === 'principal') return;
    const leading = { school_id, class_id: null, role: 'principal', status: 'active' } as const;
    // With two active principals one may step down. With a single one the change is refused if
    // that one is the person acting, and allowed if that person holds no such place.
    if (memberships.count(leading) > 1 || !memberships.find({ ...leading, user_id })) return;
    refuse(
      c,
      409,
      '你是这所学校唯一的校长。先把另一个人设为校长。',
      'You are the only principal of this school. Make somebody else one first.',
    );
  }

  /** A place, or one that was only offered, with another role. */
  function changeRole(c: Context<Visit>, place: Membership | Invitation, role: string) {
    const { class_id, user_id } = place;
    const school_id = place.school_id ?? notFound(c);
    // An invitation has no status of its own, so 'active' is used for it. A disabled member stays
    // disabled when the role changes.
    const status = 'status' in place ? place.status : 'active';
    admit(platform, c.var.person, { school_id, class_id, user_id, role }, { status });
    // Read anew, because `admit` may leave a place or a renewed invitation.
    return shown({ school_id, class_id, user_id });
  }

  const importIn = async (c: Context<Visit>) => {
    const into = classIn(c, 'class.member.manage');
    const { csv_text } = await bodyOf(c);
    // Both preview and commit come through here, so the commit reads the text and checks the
    // rights again and does not rely on an earlier preview.
    const rows = await studentsIn(platform, c, into, textOf(csv_text));
    // Rows can name other classes than the one in the address. The right is asked for once for
    // each class, and before anything is imported.
    for (const id of new Set(rows.flatMap((row) => (row.into?.id ? [row.into.id] : [])))) {
      requireRight(c, platform, 'class.member.manage', { class_id: id });
    }
    return rows;
  };

  const scopeIn = (c: Context<Visit>, action: string) => {
    const { school_id = '', class_id } = c.req.query();
    const scope = { school_id, class_id };
    // The class must be one of the given school; naming a class without its school is not found
    // either.
    if (class_id && schoolClasses.get(class_id)?.school_id !== school_id) notFound(c);
    requireRight(c, platform, action, scope);
    return scope;
  };
  /** Somebody whose rights are asked about; a principal asks about the people of the school. */
  const askedAbout = (c: Context<Visit>, question: Json) => {
    const school_id = textOf(question.school_id);
    const class_id = textOf(question.class_id);
    requireRight(c, platform, 'school.member.manage', { school_id });
    if (class_id && school_id && schoolClasses.get(class_id)?.school_id !== school_id) notFound(c);
    const person = personIn(c, question);
    // Administrators may ask about anybody. Others get not found for a person without a place in
    // their school, the same answer as for a class that is not theirs.
    const isTheirs =
      c.var.person.role === 'admin' || memberships.find({ school_id, user_id: person.id });
    return isTheirs ? person : notFound(c);
  };

  return new Hono<Visit>()
    .get('/me', (c) => c.json(snapshotOf(platform, c.var.person)))
    .get('/templates', (c) =>
      c.json({
        templates: templates.map((template) => ({
          ...template,
          count: template.permissions.length,
        })),
      }),
    )
    .get('/effective-user', (c) => {
      const { school_id, class_id } = c.req.query();
      const person = askedAbout(c, c.req.query());
      const all = placesOf(platform, person.id);
      // A place without a class counts for every class of its school, so asking about one class
      // also shows the roles held in the school as a whole.
      const places = all.filter(
        (place) =>
          (!school_id || place.school_id === school_id) &&
          (!class_id || !place.class_id || place.class_id === class_id),
      );
      // Places whose role has no template add nothing to the list.
      const held = places.map((place) => templateOf(place)?.id).filter((id) => id !== undefined);
      for (const handed of delegationsOf(platform, person)) {
        const isHere =
          (!school_id || handed.school_id === school_id) &&
          (!class_id || !handed.class_id || handed.class_id === class_id);
        if (isHere) held.push('education_delegation');
      }
      // Looks at `all` and not at the narrowed places: somebody with a place in another school is
      // no ordinary user, even if nothing matches here.
      if (person.role === 'admin') held.unshift('system_super_admin');
      else if (!all.length) held.push('ordinary_user');
      held.push('personal_features');
      // Groups keep the order in which they first appear. Two places with template x and the
      // personal features give x with count 2 and 'personal_features' with count 1, so
      // source_count is 2 and not 3.
      const sources = [...Map.groupBy(held, (id) => id)].map(([template_id, { length }]) => ({
        template_id,
        count: length,
      }));
      // The two roles in selected_scope are filled only if a school or a class was asked for;
      // otherwise they are undefined and missing from the JSON.
      return c.json({
        target_user: { ...contactOf(person), role: person.role },
        summary: { source_count: sources.length },
        selected_scope: {
          school_role: places.find((place) => school_id && !place.class_id)?.role,
          class_role: places.find((place) => class_id && place.class_id === class_id)?.role,
        },
        sources,
      });
    })
    .post('/simulate', async (c) => {
      const question = await bodyOf(c);
      const person = askedAbout(c, question);
      // The student may be given by email, phone or id. If no person is found by the first two,
      // the text itself is passed on as the id.
      const named = textOf(question.student_user_id) || textOf(question.subject_user_id);
      const student = findPerson(platform, { email: named, phone: named });
      const { allowed, explanations } = decide(platform, person, textOf(question.action), {
        school_id: textOf(question.school_id),
        class_id: textOf(question.class_id),
        student_id: student?.id ?? named,
      });
      // The verdict comes last, after the explanations that led to it.
      const verdict = { key: 'final_decision', status: allowed ? 'pass' : 'fail' };
      return c.json({ allowed, explanations: [...explanations, verdict] });
    })
    .get('/audit-logs', (c) => {
      // Naming a class asks for the right on that class; otherwise the right on the whole school
      // is needed.
      const { school_id, class_id } = scopeIn(
        c,
        c.req.query('class_id') ? 'class.audit.view' : 'school.audit.view',
      );
      // Query values are text. An offset that is missing or no number becomes 0 and a limit
      // becomes 30; a limit of 0 also gives 30.
      const { action = '', limit, offset } = c.req.query();
      const items = logsOf(platform, class_id ? { school_id, class_id } : { school_id }, {
        words: action,
        isChinese: speaksChinese(c),
        from: Number(offset) || 0,
        count: Number(limit) || 30,
      });
      return c.json({ items });
    })
    .get('/resource-summary', (c) => {
      const scope = scopeIn(
        c,
        c.req.query('class_id') ? 'class.analytics.view' : 'school.analytics.view',
      );
      return c.json(resourcesOf(platform, scope, Number(c.req.query('days')) || 30));
    })

    .get('/schools', (c) => {
      const { query, offset, limit } = c.req.query();
      const page = { query, from: Number(offset) || 0, count: Number(limit) || 50 };
      return c.json(organisationFor(platform, c.var.person, page));
    })
    .post('/schools', administrator, async (c) => {
      const form = await bodyOf(c);
      const school = stored.put({
        id: randomUUID(),
        name: nameIn(c, form),
        code: requireShort(c, 'name', form.code).trim(),
        created_at: now(),
      });
      note(c, 'school.create', school);
      return c.json(school);
    })
    .patch('/schools/:school', async (c) => {
      const form = await bodyOf(c);
      const { id, name, code } = schoolIn(c, 'school.manage');
      // Leaving out the code keeps it, while sending an empty one clears it.
      const school = stored.change(id, {
        name: nameIn(c, form, name),
        code: form.code === undefined ? code : requireShort(c, 'name', form.code, code).trim(),
      });
      note(c, 'school.update', school);
      return c.json(school);
    })
    .delete('/schools/:school', administrator, (c) => {
      const school = schoolIn(c, 'school.manage');
      // People whose login this school closed are let in again, as nobody there could do it
      // afterwards. This and keepParticipants come before the school is deleted, while what they
      // look up is still there.
      store.together(() => {
        for (const { id } of people.all({ closed_by_school: school.id }))
          people.change(id, { login_enabled: true, closed_by_school: null });
        keepParticipants(platform, { school_id: school.id });
        stored.delete(school.id);
        // Its own log has gone with it.
        note(c, 'school.delete', { id: '', name: school.name, school_id: '' });
      });
      return c.json(true);
    })

    .post('/schools/:school/campuses', async (c) => {
      const form = await bodyOf(c);
      const { id: school_id } = schoolIn(c, 'school.manage');
      const campus: Campus = {
        id: randomUUID(),
        school_id,
        name: nameIn(c, form),
        status: statusIn(form),
      };
      note(c, 'campus.create', campus);
      return c.json(campuses.put(campus));
    })
    .patch('/schools/:school/campuses/:campus', async (c) => {
      const form = await bodyOf(c);
      schoolIn(c, 'school.manage');
      const { id, name, status } = partIn(c, campuses, c.req.param('campus'));
      // Fields that the form leaves out keep their values.
      const campus = campuses.change(id, {
        name: nameIn(c, form, name),
        status: form.status ? statusIn(form) : status,
      });
      note(c, 'campus.update', campus);
      return c.json(campus);
    })
    .delete('/schools/:school/campuses/:campus', (c) => {
      schoolIn(c, 'school.manage');
      const campus = partIn(c, campuses, c.req.param('campus'));
      // The log entry takes its id and name from the record read above, so it stays readable after
      // the campus is gone.
      store.together(() => {
        note(c, 'campus.delete', campus);
        campuses.delete(campus.id);
      });
      return c.json(true);
    })

    .post('/schools/:school/grade-departments', async (c) => {
      const form = await bodyOf(c);
      // Departments go with the right to manage classes, while campuses need the right to manage
      // the school.
      const { id: school_id } = schoolIn(c, 'school.class.manage');
      // linkIn gives null when no campus is named and not found for a campus of another school, so
      // a stored campus_id never crosses schools.
      const department: GradeDepartment = {
        id: randomUUID(),
        school_id,
        name: nameIn(c, form),
        campus_id: linkIn(c, campuses, form.campus_id),
        type: requireShort(c, 'name', form.type) || 'grade',
        status: statusIn(form),
      };
      note(c, 'grade.create', department);
      return c.json(gradeDepartments.put(department));
    })
    .patch('/schools/:school/grade-departments/:department', async (c) => {
      const form = await bodyOf(c);
      schoolIn(c, 'school.class.manage');
      const known = partIn(c, gradeDepartments, c.req.param('department'));
      // Three cases for campus_id: left out keeps the link, empty or null removes it, and an id
      // must be a campus of this school. The type cannot be changed here.
      const department = gradeDepartments.change(known.id, {
        name: nameIn(c, form, known.name),
        campus_id:
          form.campus_id === undefined ? known.campus_id : linkIn(c, campuses, form.campus_id),
        status: form.status ? statusIn(form) : known.status,
      });
      note(c, 'grade.update', department);
      return c.json(department);
    })
    .delete('/schools/:school/grade-departments/:department', (c) => {
      schoolIn(c, 'school.class.manage');
      const department = partIn(c, gradeDepartments, c.req.param('department'));
      store.together(() => {
        note(c, 'grade.delete', department);
        gradeDepartments.delete(department.id);
      });
      return c.json(true);
    })

    .post('/schools/:school/classes', async (c) => {
      const form = await bodyOf(c);
      const { id: school_id } = schoolIn(c, 'school.class.manage');
      const schoolClass: SchoolClass = {
        id: randomUUID(),
        school_id,
        name: nameIn(c, form),
        grade: requireShort(c, 'name', form.grade).trim(),
        campus_id: linkIn(c, campuses, form.campus_id),
        grade_department_id: linkIn(c, gradeDepartments, form.grade_department_id),
        status: statusIn(form),
      };
      note(c, 'class.create', schoolClass);
      return c.json(schoolClasses.put(schoolClass));
    })
    .patch('/schools/:school/classes/:class', async (c) => {
      const form = await bodyOf(c);
      const known = classIn(c, 'school.class.manage');
      const { grade, campus_id, grade_department_id, homeroom_teacher_id } = form;
      // Collects just the fields that the form names, so the others stay untouched in the stored
      // class.
      const change: Partial<SchoolClass> = { name: nameIn(c, form, known.name) };
      if (grade !== undefined) change.grade = requireShort(c, 'name', grade, known.grade).trim();
      if (campus_id !== undefined) change.campus_id = linkIn(c, campuses, campus_id);
      if (grade_department_id !== undefined) {
        change.grade_department_id = linkIn(c, gradeDepartments, grade_department_id);
      }
      if (form.status) change.status = statusIn(form);
      const teacher = textOf(homeroom_teacher_id) || null;
      // Looks for a place in the school itself, with class_id null; a place in some class is not
      // enough to become homeroom teacher.
      const works = { school_id: known.school_id, class_id: null, user_id: teacher ?? '' };
      // Nobody found counts as a student, so a stranger and a pupil are refused alike. This comes
      // before the first write.
      if (teacher && !isStaff(memberships.find(works)?.role ?? 'student')) {
        refuse(c, 409, '请先把这位老师加入学校。', 'Add this teacher to the school first.');
      }
      store.together(() => {
        note(c, 'class.update', schoolClasses.change(known.id, change));
        // Leaving the field out keeps the present homeroom teacher; an empty value passes null on
        // to appointHomeroomTeacher.
        if (homeroom_teacher_id !== undefined) {
          appointHomeroomTeacher(platform, c.var.person, known, teacher);
        }
      });
      // Read again, so that the answer also holds what the appointment may have changed in the
      // class.
      return c.json(schoolClasses.get(known.id));
    })
    .delete('/schools/:school/classes/:class', (c) => {
      const schoolClass = classIn(c, 'school.class.manage');
      store.together(() => {
        note(c, 'class.delete', schoolClass);
        // Comes before the class is deleted, as in the deletion of a school.
        keepParticipants(platform, { school_class_id: schoolClass.id });
        schoolClasses.delete(schoolClass.id);
      });
      return c.json(true);
    })

    .get('/schools/:school/members', (c) => {
      const school = schoolIn(c, 'school.class.manage');
      return c.json({ items: membersIn(platform, { school_id: school.id, class_id: null }) });
    })
    .post('/schools/:school/members', async (c) => {
      const form = await bodyOf(c);
      const { id: school_id } = schoolIn(c, 'school.member.manage');
      const role = roleIn(c, form, isSchoolRole);
      const place = { school_id, class_id: null, user_id: personIn(c, form).id, role };
      const status = statusIn(form);
      // A principal entered again as disabled or archived would lose the school just as by
      // leaving, so only an active status counts as keeping the role.
      keepPrincipal(c, school_id, place.user_id, status === 'active' ? role : '');
      admit(platform, c.var.person, place, { status });
      // Shows what has come of it, a place or an open invitation, or null if there is neither.
      return c.json(shown(place));
    })
    .patch('/schools/:school/members/:member', async (c) => {
      const form = await bodyOf(c);
      const { id: school_id } = schoolIn(c, 'school.member.manage');
      const place = askedIn(c, null) ?? partIn(c, memberships, c.req.param('member'));
      // partIn checks the school alone, so a place in one of its classes would get this far. Those
      // belong to the class routes.
      if (place.class_id) return notFound(c);
      const role = roleIn(c, form, isSchoolRole);
      // Stands before the change, because afterwards the last principal would already be gone.
      keepPrincipal(c, school_id, place.user_id, role);
      return c.json(changeRole(c, place, role));
    })
    .delete('/schools/:school/members/:member', (c) => {
      schoolIn(c, 'school.member.manage');
      const asked = askedIn(c, null);
      // Withdrawing an invitation takes nothing from anybody, so no check for the last principal
      // is needed.
      if (asked) return c.json(invitations.delete(asked.id));
      const place = partIn(c, memberships, c.req.param('member'));
      if (place.class_id) return notFound(c);
      // Called without a role, which counts as giving up the school.
      keepPrincipal(c, place.school_id, place.user_id);
      endPlace(platform, c.var.person, place);
      return c.json(true);
    })

    .get('/schools/:school/classes/:class/members', (c) => {
      const { id: class_id, school_id } = classIn(c, 'school.class.manage');
      return c.json({ items: membersIn(platform, { school_id, class_id }) });
    })
    .post('/schools/:school/classes/:class/members', async (c) => {
      const form = await bodyOf(c);
      const schoolClass = classIn(c, 'class.member.manage');
      const role = roleIn(c, form, isClassRole);
      requireClassRole(c, schoolClass, role);
      const { id: class_id, school_id } = schoolClass;
      const place = { school_id, class_id, user_id: personIn(c, form).id, role };
      // Comes in addition to the check of the new role: admitting a teacher of the school as
      // 'student' passes that one but not this.
      requireNoColleague(c, schoolClass, place.user_id);
      admit(platform, c.var.person, place, { status: statusIn(form) });
      return c.json(shown(place));
    })
    .patch('/schools/:school/classes/:class/members/:member', async (c) => {
      const form = await bodyOf(c);
      const schoolClass = classIn(c, 'class.member.manage');
      const place = askedIn(c, schoolClass.id) ?? partIn(c, memberships, c.req.param('member'));
      // The membership may be one of another class in the same school, on which the right checked
      // above says nothing.
      if (place.class_id !== schoolClass.id) return notFound(c);
      const role = roleIn(c, form, isClassRole);
      requireClassRole(c, schoolClass, role);
      // The role held so far is checked as well as the new one. Otherwise somebody who only
      // manages the members of a class could turn its teacher into a student.
      requireClassRole(c, schoolClass, place.role);
      requireNoColleague(c, schoolClass, place.user_id);
      return c.json(changeRole(c, place, role));
    })
    .delete('/schools/:school/classes/:class/members/:member', (c) => {
      const schoolClass = classIn(c, 'class.member.manage');
      const asked = askedIn(c, schoolClass.id);
      const place = asked ?? partIn(c, memberships, c.req.param('member'));
      if (place.class_id !== schoolClass.id) return notFound(c);
      requireClassRole(c, schoolClass, place.role);
      // An email field marks an invitation here. It is simply deleted, while a real place is ended
      // through endPlace.
      if ('email' in place) return c.json(invitations.delete(place.id));
      endPlace(platform, c.var.person, place);
      return c.json(true);
    })

    .post('/schools/:school/classes/:class/students/import/preview', async (c) =>
      c.json(importResult(await importIn(c))),
    )
    .post('/schools/:school/classes/:class/students/import/commit', async (c) => {
      const rows = await importIn(c);
      await importStudents(platform, c, rows);
      // Built from the rows that were just imported, in the same form as the preview.
      return c.json(importResult(rows));
    });
}
