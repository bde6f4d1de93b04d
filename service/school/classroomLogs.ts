/*
 * Keeps the log of each classroom as action codes and turns them into sentences only on reading,
 * so the same entry can be read in Chinese or English. logClassroom stores people by id, and
 * wordsOf looks their names up when the log is shown. Entries that carry a finished summary are
 * shown with it instead of the table's words. forgetInLogs and dateArchives bring older data into
 * line with this: one takes names out of entries, the other derives missing archive dates from
 * them.
 */
import { randomUUID } from 'node:crypto';
import { now } from '../base/http.ts';
import { nameOf } from '../people/accounts.ts';
import type { Platform } from '../platform.ts';
import type { Classroom, ClassroomLog, Person } from '../records.ts';
import { participantsOf } from './classrooms.ts';

/** What the log says, in Chinese and English. */
const LOG_WORDS: Record<string, [string, string]> = {
  'classroom.create': ['创建了课堂', 'Created the classroom'],
  'classroom.rename': ['课堂改名为“{}”', 'Renamed the classroom to "{}"'],
  'classroom.archive': ['归档了课堂', 'Archived the classroom'],
  'classroom.restore': ['恢复了课堂', 'Restored the classroom'],
  'classroom.invite_code.rotate': ['更换了邀请码', 'Replaced the invite code'],
  'exam.publish': ['发布考试“{}”', 'Published the exam "{}"'],
  'assignment.publish': ['布置作业“{}”', 'Set the homework "{}"'],
  'assignment.extend': ['延长了“{}”的截止时间', 'Extended the deadline of "{}"'],
  'assignment.close': ['关闭了作业“{}”', 'Closed the homework "{}"'],
  'task.publish': ['发布任务“{}”', 'Published the task "{}"'],
  'task.rename': ['任务改名为“{}”', 'Renamed a task to "{}"'],
  'task.cancel': ['撤回任务“{}”', 'Withdrew the task "{}"'],
  'task.remind': ['提醒完成“{}”', 'Sent a reminder for "{}"'],
  'member.add': ['添加成员：{}', 'Added {}'],
  'member.join': ['{}加入课堂', '{} joined'],
  'member.invite': ['邀请了{}', 'Invited {}'],
  'member.decline': ['{}谢绝加入', '{} declined to join'],
  'member.leave': ['{}退出课堂', '{} left'],
  'member.role': ['调整了{}的角色', 'Changed the role of {}'],
  'member.remove': ['移除成员：{}', 'Removed {}'],
  'member.import': ['导入 {} 位成员', 'Imported {} members'],
  'notification.send': ['发送通知“{}”', 'Sent the notification "{}"'],
  'notification.withdraw': ['撤回通知“{}”', 'Withdrew the notification "{}"'],
};

const wordsOf = (platform: Platform, entry: ClassroomLog, isChinese: boolean) => {
  const { action, subject, subject_id = '', summary } = entry;
  // A stored summary wins, whatever language the reader has. An action that the table lacks leaves
  // words undefined, and the entry then has no summary.
  const words = summary ?? LOG_WORDS[action]?.[isChinese ? 0 : 1];
  // The replacement is a function because replaceAll would interpret signs like "$&" in a plain
  // string; a title containing them comes out as written. An empty subject falls through to the
  // name behind subject_id.
  return words?.replaceAll('{}', () => subject || nameOf(platform, subject_id, isChinese));
};

/** The last things that happened in a classroom, in the language of whoever reads them. */
export const classroomLogsOf = (
  platform: Platform,
  { id: classroom_id }: Classroom,
  isChinese: boolean,
) =>
  platform.classroomLogs
    .all({ classroom_id }, { latest: 'created_at', count: 200 })
    .map((entry) => ({
      id: entry.id,
      action: entry.action,
      summary: wordsOf(platform, entry, isChinese),
      created_at: entry.created_at,
      actor_name: nameOf(platform, entry.actor_user_id, isChinese),
      actor_email: platform.people.get(entry.actor_user_id)?.email ?? '',
    }));

/** `subject` is what something was done to: its name, or the person, whose name stays out of the log. */
export function logClassroom(
  { classroomLogs }: Platform,
  { id }: Person,
  classroom_id: string,
  action: string,
  subject: string | Pick<Person, 'id'> = '',
) {
  // Text goes into subject, a person only into subject_id. With "Unit 3", "exam.publish" later
  // reads: Published the exam "Unit 3".
  classroomLogs.put({
    id: randomUUID(),
    classroom_id,
    actor_user_id: id,
    action,
    ...(typeof subject === 'string' ? { subject } : { subject_id: subject.id }),
    created_at: now(),
  });
}

/** Earlier releases wrote names into the log: that of somebody who leaves Tarnis goes out of it. */
export function forgetInLogs(platform: Platform, { id, name }: Person) {
  const { classroomLogs, classrooms, people } = platform;
  // An empty name has to be skipped: replaceAll with an empty string would put "{}" between all
  // the characters of a summary.
  for (const entry of name ? classroomLogs.mentioning(name) : []) {
    const { action, actor_user_id, classroom_id, subject, summary } = entry;
    const room = classrooms.get(classroom_id);
    // Elsewhere the same characters may be part of a title, so only entries about members are
    // changed. The room is needed to look for namesakes.
    if (!action.startsWith('member.') || !room) continue;
    // If another participant bears the same name, an entry written by somebody else may be about
    // them and stays as it is. What the leaving person did themselves is changed regardless of
    // namesakes.
    const isOther =
      actor_user_id !== id &&
      participantsOf(platform, room).some(
        ({ user_id }) => user_id !== id && people.get(user_id)?.name === name,
      );
    if (isOther) continue;
    // "Ann joined" becomes "{} joined", which wordsOf fills in on reading. A subject is emptied
    // only if it is exactly the name; a missing summary stays missing, so the table's words still
    // apply.
    classroomLogs.put({
      ...entry,
      subject: subject === name ? '' : subject,
      summary: summary?.replaceAll(name, '{}'),
    });
  }
}

/** In earlier releases only the log knew when a classroom was archived. */
export function dateArchives({ classroomLogs, classrooms }: Platform) {
  for (const { id, archived_at } of classrooms.all({ archived: true })) {
    // Dates that are already there are kept, so running this again changes nothing.
    if (archived_at) continue;
    const steps = { classroom_id: id, action: 'classroom.archive' };
    // A classroom can be archived, restored and archived again; the latest entry belongs to the
    // present state. Without any entry the current time is taken.
    const [last] = classroomLogs.all(steps, { latest: 'created_at', count: 1 });
    classrooms.change(id, { archived_at: last?.created_at ?? now() });
  }
}
