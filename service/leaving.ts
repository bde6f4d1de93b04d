import { removeChat } from './answers/chats.ts';
import { removeBase } from './answers/knowledgeBases.ts';
import { textOf } from './base/http.ts';
import { endOtherSessions } from './base/sessions.ts';
import { removeMoment } from './community/moments.ts';
import type { Platform } from './platform.ts';
import type { Person } from './records.ts';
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
  const { chats, contents, exams, examAttempts, knowledgeBases, models, moments } = platform;
  const { id: owner } = person;
  const isPrivate = ({ access_control }: { access_control: unknown }) => access_control !== null;
  platform.store.together(() => {
    endOtherSessions(platform, owner);
    for (const chat of chats.all({ owner })) removeChat(platform, chat);
    for (const moment of moments.all({ owner })) removeMoment(platform, moment);
    for (const base of knowledgeBases.all({ owner }).filter(isPrivate)) removeBase(platform, base);
    models.delete(
      models
        .all({ owner })
        .filter(isPrivate)
        .map(({ id }) => id),
    );
    removeFiles(platform, owner);
    passOnClassrooms(platform, owner);
    // A paper that nobody else has sat and no class has is out of everybody's reach.
    for (const { id, classroom_id } of exams.all({ owner })) {
      const isSat = examAttempts.all({ exam_id: id }).some(({ user_id }) => user_id !== owner);
      if (!classroom_id && !isSat) exams.delete(id);
    }
    forgetInLogs(platform, person);
    forgetAddress(platform, person);
    contents.delete(`picture:${owner}`);
    platform.people.delete(owner);
  });
}

/** Files that a knowledge base still holds stay there. */
function removeFiles({ contents, knowledgeBases, resources }: Platform, owner: string) {
  const inUse = new Set(knowledgeBases.all().flatMap(({ file_ids }) => file_ids));
  const ids = resources.all({ owner }).flatMap(({ id }) => (inUse.has(id) ? [] : [id]));
  for (const id of ids) contents.delete(id);
  resources.delete(ids);
}

/** Teachers may have put them on a list before they had an account. */
function forgetAddress({ invitations, rosterImports }: Platform, { email }: Person) {
  if (!email) return;
  invitations.deleteAll({ email });
  for (const { id, rows } of rosterImports.mentioning(email)) {
    const others = rows.filter((row) => textOf(row.email).toLowerCase() !== email);
    rosterImports.change(id, { rows: others });
  }
}
