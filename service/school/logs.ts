/*
 * Writes a record for each change passed to `log`, and turns stored records back into rows for a
 * reader. A record holds ids and the bare action key, so `logsOf` can put the action into words in
 * the reader's language when it reads. Both directions share the `isOfPerson` test: where it keeps
 * a name out of the record, reading looks that name up by `subject_id` instead.
 */
import { randomUUID } from 'node:crypto';
import { now } from '../base/http.ts';
import { nameOf } from '../people/accounts.ts';
import type { Platform } from '../platform.ts';
import type { Person, SchoolLog } from '../records.ts';

/** Every change to a school or its people, as the log tells it. */
const ACTIONS = {
  'school.create': ['创建学校', 'Create school'],
  'school.update': ['修改学校', 'Change school'],
  'school.delete': ['删除学校', 'Delete school'],
  'campus.create': ['添加校区', 'Add campus'],
  'campus.update': ['修改校区', 'Change campus'],
  'campus.delete': ['删除校区', 'Delete campus'],
  'grade.create': ['添加年级部', 'Add grade'],
  'grade.update': ['修改年级部', 'Change grade'],
  'grade.delete': ['删除年级部', 'Delete grade'],
  'class.create': ['添加班级', 'Add class'],
  'class.update': ['修改班级', 'Change class'],
  'class.delete': ['删除班级', 'Delete class'],
  'member.add': ['添加成员', 'Add member'],
  'member.update': ['修改角色', 'Change role'],
  'member.remove': ['移除成员', 'Remove member'],
  'member.invite': ['邀请加入', 'Invite'],
  'member.decline': ['谢绝加入', 'Decline to join'],
  'account.create': ['创建账号', 'Create account'],
  'account.enable': ['启用账号', 'Enable account'],
  'account.disable': ['停用账号', 'Disable account'],
  'account.password': ['重置密码', 'Reset password'],
  'account.email': ['修改登录邮箱', 'Change sign-in email'],
  'parent.invite': ['邀请家长', 'Invite parent'],
  'parent.bind': ['绑定家长', 'Bind parent'],
  'parent.revoke': ['解除家长绑定', 'Revoke parent binding'],
} satisfies Record<string, [string, string]>;
export type SchoolAction = keyof typeof ACTIONS;

/**
 * Keyed by the part of an action before its dot: `class.create` finds `class`. An action with a
 * new prefix needs an entry here too, or its `resource_type` comes out as an empty string.
 */
const KINDS: Record<string, [string, string]> = {
  school: ['学校', 'School'],
  campus: ['校区', 'Campus'],
  grade: ['年级部', 'Grade'],
  class: ['班级', 'Class'],
  member: ['成员', 'Member'],
  account: ['账号', 'Account'],
  parent: ['学生', 'Student'],
};

/** Their names aren't written down: they are looked up as long as there is somebody. */
const isOfPerson = (action: string) => /^(member|account|parent)\./.test(action);

interface Subject {
  school_id: string;
  class_id?: string | null;
  subject: { id: string; name?: string };
}

export function log(
  { schoolLogs }: Platform,
  actor: Person,
  action: SchoolAction,
  { school_id, class_id = null, subject }: Subject,
) {
  // For `class.create` the name is kept as it was at that moment, so the row can still be read
  // once the class is gone. For `member.add` it is stored as an empty string even if the caller
  // passes one.
  schoolLogs.put({
    id: randomUUID(),
    school_id,
    class_id,
    actor_id: actor.id,
    action,
    subject_id: subject.id,
    name: (!isOfPerson(action) && subject.name) || '',
    created_at: now(),
  });
}

/** The newest changes first; `words` are looked for in what the reader sees of the action, and in its name. */
export function logsOf(
  platform: Platform,
  match: Partial<SchoolLog>,
  {
    words,
    isChinese,
    from,
    count,
  }: Record<'from' | 'count', number> & {
    words: string;
    isChinese: boolean;
  },
) {
  const say = ([chinese, english]: string[] = ['', '']) => (isChinese ? chinese : english);
  // An action that ACTIONS doesn't know gets an empty text from the default in `say`, and so is
  // shown by its raw key.
  const textOf = (action: string) => say(ACTIONS[action as SchoolAction]) || action;
  const wanted = words.trim().toLowerCase();
  return platform.schoolLogs
    .all(match, {
      latest: 'created_at',
      // Label and key are searched together, in the reader's language only: in English both "add
      // class" and "class.create" find the same records. Empty words match everything, since every
      // string includes the empty one.
      where: ({ action }) => `${textOf(action)} ${action}`.toLowerCase().includes(wanted),
      from,
      count,
    })
    .map(({ id, action, actor_id, subject_id, name, created_at }) => {
      const [kind] = action.split('.');
      return {
        id,
        action: textOf(action),
        actor_name: nameOf(platform, actor_id, isChinese),
        actor_email: platform.people.get(actor_id)?.email ?? '',
        actor_user_id: actor_id,
        resource_type: say(KINDS[kind]),
        resource_id: subject_id,
        resource_name: isOfPerson(action) ? nameOf(platform, subject_id, isChinese) : name,
        created_at,
      };
    });
}
