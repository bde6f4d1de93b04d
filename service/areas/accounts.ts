/*
 * Turns a stored person into what the client is told after signing in, and makes and finds such
 * persons. `sessionAnswer` joins the account and the access rights to the session, so both are
 * worked out from the record anew for each answer.
 */
import { randomUUID } from 'node:crypto';
import { now } from '../base/http.ts';
import type { Platform } from '../platform.ts';
import type { Person } from '../records.ts';

/** A person as the client knows one. */
export const accountOf = (person: Person) => ({
  id: person.id,
  email: person.email,
  identity_kind: person.email ? 'email' : 'phone',
  display_name: person.name,
  role: person.role,
  created_at: person.created_at,
  avatar: person.avatar,
  metadata: person.info,
  bio: person.bio,
  gender: person.gender,
  birth_date: person.birth_date,
  presence: {
    emoji: person.presence.emoji,
    message: person.presence.message,
    valid_until: person.presence.valid_until,
  },
});

/** What the person may do; administrators may do everything without being told so here. */
export function accessOf({ role, part }: Person) {
  // An administrator counts as teaching whatever their part is. With role `user` and no part this
  // is false, which closes tokens, models and publishing.
  const teaches = role === 'admin' || part === 'principal' || part === 'teacher';
  return {
    conversation: {
      attachments: true,
      model_comparison: true,
      private_sessions: true,
      force_private_sessions: false,
    },
    capabilities: { folders: true, personal_api_tokens: teaches },
    studio: { knowledge_library: true, models: teaches },
    publishing: { share_knowledge: teaches, publish_knowledge: teaches },
  };
}

/** Everything the client takes over after a sign-in or at its start. */
export const sessionAnswer = (person: Person, session: object, result?: object) => ({
  ...session,
  account: accountOf(person),
  access: accessOf(person),
  ...(result && { result }),
});

/**
 * The given fields win over the defaults and are stored as they come. The lookups below search for
 * trimmed lower-case emails and phones of digits only, so callers have to pass them in that form.
 */
export function newPerson(fields: Partial<Person>): Person {
  const created_at = now();
  return {
    id: randomUUID(),
    email: '',
    phone: '',
    name: '',
    role: 'user',
    part: null,
    password: null,
    must_change_password: false,
    login_enabled: true,
    avatar: '',
    bio: '',
    gender: '',
    birth_date: null,
    info: {},
    presence: {},
    settings: {},
    timezone: '',
    api_key: null,
    created_at,
    updated_at: created_at,
    last_active_at: 0,
    ...fields,
  };
}

/**
 * An empty email means that there is none, and many persons may have that, so it must not find one
 * of them.
 */
export const personByEmail = (platform: Platform, email: string) =>
  email ? platform.people.find({ email: email.trim().toLowerCase() }) : undefined;

/**
 * Only digits are compared: `12-34 56` looks for `123456`.
 */
export const personByPhone = (platform: Platform, phone: string) =>
  phone ? platform.people.find({ phone: phone.replace(/\D/g, '') }) : undefined;
