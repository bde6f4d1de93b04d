import { randomUUID } from 'node:crypto';
import { now } from '../base/http.ts';
import type { Platform } from '../platform.ts';
import type { Classroom, ClassroomNotice, Notice, Person } from '../records.ts';
import { logClassroom } from './classroomLogs.ts';
import { participantsOf } from './classrooms.ts';
import { notify } from './classwork.ts';

/** The last notices that went to a classroom, with how many have read each. */
export const noticesIn = (
  { classroomNotices, notices }: Platform,
  { id: classroom_id }: Classroom,
  count: number,
) =>
  classroomNotices
    .all({ classroom_id }, { latest: 'created_at', count })
    .map(({ id, title, content, created_at, put_away = 0 }) => {
      const sent = notices.all({ classroom_notice_id: id });
      const unread = sent.filter(({ read_at }) => !read_at).length;
      const total = sent.length + put_away;
      const recipient_summary = { total, read: total - unread, unread };
      return { id, title, content, created_at, recipient_summary };
    });

/** Takes a notice away from its reader. Whoever sent it to a class still counts them. */
export function putAway({ classroomNotices, notices, store }: Platform, notice: Notice) {
  store.together(() => {
    const sent = classroomNotices.get(notice.classroom_notice_id ?? '');
    if (sent) classroomNotices.change(sent.id, { put_away: (sent.put_away ?? 0) + 1 });
    notices.delete(notice.id);
  });
}

/** Whom a notice is for: students unless it says otherwise, or those who were chosen. */
const recipientsIn = (platform: Platform, room: Classroom, scope: string, chosen: unknown[]) =>
  participantsOf(platform, room)
    .filter(({ user_id, role }) => {
      if (scope === 'custom') return chosen.includes(user_id);
      return scope === 'all' || (scope === 'staff') === (role !== 'student');
    })
    .map(({ user_id }) => user_id);

interface NewNotice extends Pick<ClassroomNotice, 'title' | 'content' | 'recipient_scope'> {
  chosen: unknown[];
  /** Whether its students have to tick it off. */
  isTask: boolean;
}

export function sendNotice(
  platform: Platform,
  person: Person,
  room: Classroom,
  { chosen, isTask, ...notice }: NewNotice,
) {
  const { title, content, recipient_scope: scope } = notice;
  // Nobody has to be told what they have written themselves.
  const recipients = recipientsIn(platform, room, scope, chosen).filter((id) => id !== person.id);
  return platform.store.together(() => {
    const sent = platform.classroomNotices.put({
      id: randomUUID(),
      classroom_id: room.id,
      owner: person.id,
      ...notice,
      created_at: now(),
    });
    const link = `/classroom/${room.id}`;
    notify(platform, recipients, { title, text: content, link, classroom_notice_id: sent.id });
    if (isTask && scope !== 'staff') {
      platform.classroomTasks.put({
        id: randomUUID(),
        classroom_id: room.id,
        type: 'announcement',
        resource_type: 'announcement',
        resource_id: sent.id,
        title,
        description: content,
        owner: person.id,
        status: 'published',
        due_at: null,
        payload: { publisher_type: 'announcement' },
        // Who joins the class later has not been chosen either.
        ...(scope === 'custom' && { only_for_user_ids: recipients }),
        completions: [],
        created_at: now(),
      });
    }
    logClassroom(platform, person, room.id, 'notification.send', title);
    return sent;
  });
}
