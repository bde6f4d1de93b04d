import { Hono } from 'hono';
import { active, type Visit } from '../base/http.ts';
import type { Platform } from '../platform.ts';
import type { Person } from '../records.ts';
import { placesOf, snapshotOf } from '../school/rights.ts';

/** What the school lets a person do, as far as every signed-in page asks for it. */
export function education(platform: Platform) {
  return new Hono<Visit>()
    .use(active)
    .get('/permissions/me', (c) => c.json(snapshotOf(platform, c.var.person)))
    .get('/education/me', (c) => c.json(stateOf(platform, c.var.person)))
    .get('/education/ai-access', (c) => c.json(aiAccessOf(platform, c.var.person)));
}

function stateOf(platform: Platform, person: Person) {
  const roles = placesOf(platform, person.id).map(({ role }) => role);
  const manages = person.role === 'admin' || roles.includes('principal');
  return {
    profiles: profilesOf(platform, person),
    permission_snapshot: snapshotOf(platform, person),
    console_access: {
      can_use_console: manages || roles.includes('homeroom_teacher'),
      can_manage_accounts: manages,
    },
    ai_access: aiAccessOf(platform, person),
  };
}

const profilesOf = ({ schoolProfiles }: Platform, { id, name, must_change_password }: Person) =>
  schoolProfiles
    .all({ user_id: id })
    .map((profile) => ({ ...profile, name, force_password_change: must_change_password }));

function aiAccessOf(platform: Platform, person: Person) {
  const [profile = null] = profilesOf(platform, person);
  const scope = profile ? 'education_scope_ok' : 'no_education_scope';
  return {
    allowed: true,
    reason: person.role === 'admin' ? 'system_admin' : scope,
    message: '',
    profile,
  };
}
