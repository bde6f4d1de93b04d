import { Hono } from 'hono';
import { active, type Visit } from '../base/http.ts';
import type { Platform } from '../platform.ts';
import type { Person } from '../records.ts';
import { demoClass, demoSchool } from '../seeds/school.ts';

const CLASS_WORK = ['class.view', 'class.manage', 'class.task.publish'];

/** What the school lets a person do, as far as every signed-in page asks for it. */
export function education(_platform: Platform) {
  return new Hono<Visit>()
    .use(active)
    .get('/permissions/me', (c) => c.json(snapshotOf(c.var.person)))
    .get('/education/me', (c) => c.json(stateOf(c.var.person)))
    .get('/education/ai-access', (c) => c.json(aiAccessOf(c.var.person)));
}

function snapshotOf({ role, part }: Person) {
  const school = { id: demoSchool.id, name: demoSchool.name };
  const leads = part === 'principal';
  const teaches = part === 'teacher';
  return {
    global_role: role,
    is_super_admin: role === 'admin',
    schools:
      leads || teaches
        ? [
            {
              school,
              membership: { role: part },
              permissions: leads
                ? ['school.view', 'school.manage', ...CLASS_WORK]
                : ['school.view'],
            },
          ]
        : [],
    classes:
      teaches || part === 'student'
        ? [
            {
              school,
              class: demoClass,
              campus: demoSchool.campus,
              membership: { role: part },
              permissions: teaches ? CLASS_WORK : ['class.view'],
            },
          ]
        : [],
    delegations: [],
  };
}

function stateOf(person: Person) {
  const manages = person.role === 'admin' || person.part === 'principal';
  return {
    profiles: profilesOf(person),
    permission_snapshot: snapshotOf(person),
    console_access: {
      can_use_console: manages || person.part === 'teacher',
      can_manage_accounts: manages,
    },
    ai_access: aiAccessOf(person),
  };
}

const profilesOf = ({ id, name, part, must_change_password }: Person) =>
  part && part !== 'parent'
    ? [
        {
          id: `profile-${id}`,
          user_id: id,
          name,
          role: part,
          school_id: demoSchool.id,
          school_class_id: part === 'student' ? demoClass.id : null,
          force_password_change: must_change_password,
        },
      ]
    : [];

function aiAccessOf(person: Person) {
  const [profile = null] = profilesOf(person);
  const scope = profile ? 'education_scope_ok' : 'no_education_scope';
  return {
    allowed: true,
    reason: person.role === 'admin' ? 'system_admin' : scope,
    message: '',
    profile,
  };
}
