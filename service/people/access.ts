import type { Context } from 'hono';
import {
  incomplete,
  isRecord,
  type Json,
  notFound,
  recordOf,
  refuse,
  type Visit,
} from '../base/http.ts';
import type { Collection, Identified } from '../base/store.ts';
import type { Platform } from '../platform.ts';
import type { Person, Resource } from '../records.ts';
import { teaches } from './places.ts';

interface Guarded {
  owner?: unknown;
  access_control?: unknown;
}

/**
 * The record that the address names, or another one, for whoever has the right to it. Everybody else is
 * told that it does not exist.
 */
export function permitted<T extends Identified>(
  c: Context<Visit>,
  records: Collection<T>,
  may: (person: Person, record: T) => boolean,
  id = c.req.param('id') ?? '',
): T {
  const record = records.get(id);
  return record && may(c.var.person, record) ? record : notFound(c);
}

/** The same for what belongs to one person alone. */
export const mine = <T extends Identified & { owner: string }>(
  c: Context<Visit>,
  records: Collection<T>,
  id?: string,
) => permitted(c, records, (person, { owner }) => owner === person.id, id);

/** Without a rule a model or knowledge base is everybody's; an empty rule leaves it to its owner. */
export function mayUse(person: Person, thing: Guarded | undefined, right = 'read') {
  if (person.role === 'admin' || !thing || thing.owner === person.id) return true;
  const rule = thing.access_control;
  if (rule == null) return right === 'read';
  // Whoever may write may also read.
  return ['write', right].some((name) => {
    const { user_ids } = recordOf(recordOf(rule)[name]);
    return Array.isArray(user_ids) && user_ids.includes(person.id);
  });
}

/** One's own chats, and for administrators those of everybody who isn't one. */
export const mayReview = ({ people }: Platform, { id, role }: Person, owner: string) =>
  owner === id || (role === 'admin' && people.get(owner)?.role !== 'admin');

/** Whoever may read a knowledge base may read its files, and whoever writes in it may correct them. */
export const mayUseFile = (
  { knowledgeBases }: Platform,
  person: Person,
  file: Resource,
  right: 'read' | 'write' = 'read',
) =>
  file.owner === person.id ||
  person.role === 'admin' ||
  knowledgeBases
    .all()
    .some((base) => base.file_ids.includes(file.id) && mayUse(person, base, right));

/** What the person may do; the client lets administrators do everything by itself. */
export function accessOf(platform: Platform, person: Person) {
  const isTeaching = teaches(platform, person);
  return {
    conversation: {
      attachments: true,
      delete_messages: true,
      model_comparison: true,
      private_sessions: true,
      force_private_sessions: false,
    },
    capabilities: { folders: true, personal_api_tokens: isTeaching },
    studio: { knowledge_library: true },
    publishing: {
      share_knowledge: isTeaching,
      publish_knowledge: isTeaching,
      share_models: isTeaching,
      publish_models: isTeaching,
    },
  };
}

/**
 * The access rule that a record gets from a form. A new record is its owner's alone; naming people in its
 * rule takes the right to share, and opening it to everybody (null) the right to publish.
 */
export function ruleFrom(
  c: Context<Visit>,
  platform: Platform,
  kind: 'models' | 'knowledge',
  given: unknown,
  known?: Json | null,
): Json | null {
  if (given === undefined) return known === undefined ? {} : known;
  if (given !== null && !isRecord(given)) return incomplete(c);
  const { publishing } = accessOf(platform, c.var.person);
  if (!given && known !== null && !publishing[`publish_${kind}`]) {
    refuse(
      c,
      403,
      '你还不能公开发布，可以先设为私有。',
      'You cannot make this public. Keep it private for now.',
    );
  }
  const isNew = (person: unknown) => !peopleIn(known).includes(person);
  if (peopleIn(given).some(isNew) && !publishing[`share_${kind}`]) {
    refuse(
      c,
      403,
      '你还不能分享给别人，请联系管理员。',
      'You cannot share this yet. Ask an administrator.',
    );
  }
  return given;
}

/** Everybody whom a rule names. */
const peopleIn = (rule: unknown) =>
  Object.values(recordOf(rule))
    .map((grant) => recordOf(grant).user_ids)
    .flatMap((ids) => (Array.isArray(ids) ? ids : []));
