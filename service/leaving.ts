import { randomUUID } from 'node:crypto';
import type { MiddlewareHandler } from 'hono';
import { knowledgeOf } from './answers/catalogue.ts';
import { removeChats } from './answers/chats.ts';
import { removeBase } from './answers/knowledgeBases.ts';
import { type Json, recordOf, textOf, type Visit } from './base/http.ts';
import { endOtherSessions } from './base/sessions.ts';
import { removeMoment } from './community/moments.ts';
import { cleanEmail } from './people/accounts.ts';
import type { Platform } from './platform.ts';
import type { Person, StoredModel } from './records.ts';
import { forgetInLogs } from './school/classroomLogs.ts';
import { passOnClassrooms } from './school/classrooms.ts';

/** Nobody could open the administration again. */
export function isLastAdministrator(platform: Platform, { id }: Person) {
  const administrators = platform.people.all({ role: 'admin', login_enabled: true });
  return administrators.length === 1 && administrators[0].id === id;
}

/**
 * Removes a person with everything that was theirs alone; what they built for all stays, without their name.
 * Either all of it goes or nothing. What `records.ts` says of each collection is the rule: here stands what
 * depends on more than that.
 */
export function removePerson(platform: Platform, person: Person) {
  platform.store.together(() => {
    endOtherSessions(platform, person.id);
    removeWorks(platform, person.id);
    forgetInLogs(platform, person);
    forgetContacts(platform, person);
    platform.people.delete(person.id);
  });
  platform.answers.stopAll(person.id);
}

function removeWorks(platform: Platform, owner: string) {
  const { chats, contents, exams, examAttempts, models, moments, submissions } = platform;
  removeChats(platform, chats.all({ owner }));
  for (const moment of moments.all({ owner })) removeMoment(platform, moment);
  removeModels(platform, models.all({ owner }).filter(isPrivate));
  leaveKnowledge(platform, owner);
  removeKnowledge(platform, owner);
  passOnClassrooms(platform, owner);
  // Homework that they had graded for students stays theirs.
  for (const { id, user_id } of submissions.all({ owner }))
    if (user_id && user_id !== owner) submissions.change(id, { owner: user_id, user_id: null });
  // A paper that nobody else has sat and no class has is out of everybody's reach.
  for (const { id, classroom_id } of exams.all({ owner })) {
    const isSat = examAttempts.all({ exam_id: id }).some(({ user_id }) => user_id !== owner);
    if (!classroom_id && !isSat) exams.delete(id);
  }
  contents.delete(`picture:${owner}`);
}

/** What was still on its way when somebody left, such as a paper that a model was reading, goes after them. */
export const forgetLate =
  (platform: Platform): MiddlewareHandler<Visit> =>
  async (c, next) => {
    await next();
    const { person } = c.var;
    if (!person || platform.people.count({ id: person.id })) return;
    platform.store.together(() => {
      removeWorks(platform, person.id);
      platform.store.relink('people', new Map([[person.id, null]]));
    });
  };

/** What others may write in, too, is their work as well. */
const isPrivate = ({
  owner,
  access_control: rule,
}: Pick<StoredModel, 'owner' | 'access_control'>) =>
  rule !== null && ![recordOf(rule.write).user_ids ?? []].flat().some((id) => id !== owner);

/** Deletes models. With the last one that somebody had built before they left goes what they gave it. */
export function removeModels(platform: Platform, list: StoredModel[]) {
  const { models, store } = platform;
  const leftBy = (some: StoredModel[]) => new Set(some.flatMap(({ left_by = [] }) => left_by));
  store.together(() => {
    models.delete(list.map(({ id }) => id));
    for (const owner of leftBy(list).difference(leftBy(models.all())))
      removeKnowledge(platform, owner);
  });
}

/** What they gave the models that stay is kept for these, under an id that nobody has. */
function leaveKnowledge({ knowledgeBases, models, resources }: Platform, owner: string) {
  const heir = randomUUID();
  for (const model of models.all({ owner })) {
    const given = knowledgeOf(model).map(({ id }) => textOf(id));
    if (given.length) models.change(model.id, { left_by: [...(model.left_by ?? []), heir] });
    for (const id of given) {
      if (knowledgeBases.get(id)?.owner === owner) knowledgeBases.change(id, { owner: heir });
      const file = resources.get(id);
      if (file?.owner !== owner) continue;
      // It may have come with a knowledge base that goes.
      resources.change(id, { owner: heir, meta: { ...file.meta, knowledge_id: null } });
    }
  }
}

/** Files that a knowledge base still holds stay there. */
function removeKnowledge(platform: Platform, owner: string) {
  const { knowledgeBases, resources } = platform;
  for (const base of knowledgeBases.all({ owner }).filter(isPrivate)) removeBase(platform, base);
  const inUse = new Set(knowledgeBases.all().flatMap(({ file_ids }) => file_ids));
  const theirs = resources.all({ owner }).map(({ id }) => id);
  resources.delete(theirs.filter((id) => !inUse.has(id)));
}

/** Lists may have held them before they had an account, and administrators named them as whom to ask. */
function forgetContacts(platform: Platform, { id, name, email, phone }: Person) {
  const { invitations, notices, parentBindings, rosterImports, settings } = platform;
  if (email) invitations.deleteAll({ email });
  for (const { id: asked } of email ? invitations.all({ parent_email: email }) : [])
    invitations.change(asked, { parent_email: '' });
  for (const contact of [email, phone].filter(Boolean)) {
    const isTheirs = ({ email: address, phone: number }: Json) =>
      [address, number].some((text) => textOf(text).toLowerCase() === contact);
    for (const { id: list, rows } of rosterImports.mentioning(contact))
      rosterImports.change(list, { rows: rows.filter((row) => !isTheirs(row)) });
  }
  const policy = settings.read('policy');
  if (email && cleanEmail(policy.ADMIN_EMAIL) === email)
    settings.write('policy', { ...policy, ADMIN_EMAIL: '' });
  // Earlier releases told parents the name alone.
  for (const { parent_user_id: owner } of parentBindings.all({ student_user_id: id }))
    notices.deleteAll({ owner, title: `已绑定${name}` });
}
