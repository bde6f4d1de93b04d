import { removeChat } from './answers/chats.ts';
import { removeBase } from './answers/knowledgeBases.ts';
import { isRecord, type Json } from './base/http.ts';
import { endOtherSessions } from './base/sessions.ts';
import { Collection } from './base/store.ts';
import { forgetInMoments } from './community/moments.ts';
import { movePicture } from './people/pictures.ts';
import type { Platform } from './platform.ts';
import type { Person } from './records.ts';

/** Nobody could open the administration again. */
export function isLastAdministrator(platform: Platform, { id }: Person) {
  const administrators = platform.people.all({ role: 'admin', login_enabled: true });
  return administrators.length === 1 && administrators[0].id === id;
}

/** Makes one account of two: `to` has everything that `from` wrote, built, was given and had set. */
export function inherit(platform: Platform, from: Person, to: Person): Person {
  const { people, sessions, chats, chatContents, sharedChats, folders, resources, notices } =
    platform;
  const { passages } = platform;
  // Of these there are many, and only their owner names a person.
  const many = [chats, sharedChats, folders, resources, notices];
  for (const records of many) {
    for (const { id } of records.all({ owner: from.id })) records.change(id, { owner: to.id });
  }
  const others = Object.values(platform)
    .filter((part) => part instanceof Collection)
    .filter((records) => ![people, sessions, chatContents, passages, ...many].includes(records));
  for (const records of others) {
    for (const record of records.all()) {
      const renamed = JSON.stringify(record, renaming(from.id, to.id));
      if (renamed !== JSON.stringify(record)) records.put(JSON.parse(renamed));
    }
  }

  const filled = Object.entries(to).map(([field, value]) => {
    const before = from[field as keyof Person];
    if (isRecord(value) && isRecord(before)) return [field, joined(before, value)];
    return [field, value === '' || value === null ? before : value];
  });
  return people.put({
    ...Object.fromEntries(filled),
    avatar: to.avatar || movePicture(platform, from, to),
  });
}

/** Records name people in the fields `owner`, `…_id` and `…_ids`. */
const renaming = (from: string, to: string) => (field: string, value: unknown) => {
  if (!/^owner$|_ids?$/.test(field)) return value;
  const rename = (id: unknown) => (id === from ? to : id);
  return Array.isArray(value) ? value.map(rename) : rename(value);
};

/** What both have set counts as `to` has it. */
function joined(from: Json, to: Json): Json {
  const both = Object.entries(to).map(([key, value]) => {
    const before = from[key];
    return [key, isRecord(before) && isRecord(value) ? joined(before, value) : value];
  });
  return { ...from, ...Object.fromEntries(both) };
}

/**
 * Removes a person with everything that was theirs alone; what they built for all stays. Either all of
 * it goes or nothing.
 */
export function removePerson(platform: Platform, id: string) {
  const { chats, folders, resources, notices, contents, people } = platform;
  const { knowledgeBases, models, memberships, parentBindings, schoolLogs } = platform;
  const {
    assignmentSubmissions,
    classroomMembers,
    examAttempts,
    extractions,
    notebooks,
    mistakes,
    proctorEvents,
    practices,
    projects,
    quizzes,
    reviewRecords,
    rosterImports,
    schoolProfiles,
    submissions,
    variants,
  } = platform;
  platform.store.together(() => {
    endOtherSessions(platform, id);
    for (const chat of chats.all({ owner: id })) removeChat(platform, chat);
    const isPrivate = ({ access_control }: { access_control: unknown }) => access_control !== null;
    for (const base of knowledgeBases.all({ owner: id }).filter(isPrivate)) {
      removeBase(platform, base);
    }
    for (const model of models.all({ owner: id }).filter(isPrivate)) models.delete(model.id);
    const inUse = new Set(knowledgeBases.all().flatMap(({ file_ids }) => file_ids));
    for (const resource of resources.all({ owner: id })) {
      if (inUse.has(resource.id)) continue;
      contents.delete(resource.id);
      resources.delete(resource.id);
    }
    const theirs = [
      extractions,
      folders,
      notices,
      notebooks,
      mistakes,
      practices,
      projects,
      quizzes,
      reviewRecords,
      rosterImports,
      submissions,
      variants,
    ];
    for (const owned of theirs) {
      for (const record of owned.all({ owner: id })) owned.delete(record.id);
    }
    const inPlaces = [
      memberships,
      schoolProfiles,
      assignmentSubmissions,
      classroomMembers,
      examAttempts,
      proctorEvents,
    ];
    for (const place of inPlaces) {
      for (const record of place.all({ user_id: id })) place.delete(record.id);
    }
    for (const side of ['parent_user_id', 'student_user_id'] as const) {
      for (const binding of parentBindings.all({ [side]: id })) parentBindings.delete(binding.id);
    }
    forgetInMoments(platform, id);
    for (const side of ['actor_id', 'subject_id'] as const) {
      for (const entry of schoolLogs.all({ [side]: id }))
        schoolLogs.change(entry.id, { [side]: '' });
    }
    contents.delete(`picture:${id}`);
    people.delete(id);
  });
}
