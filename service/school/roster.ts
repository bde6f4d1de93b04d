/*
 * Reads a roster file for a classroom, judges what each row would do, and later carries it out.
 * The rows with their status are what links the two steps: readRoster changes nothing and marks
 * them, takeRoster acts on them and writes a new status, and describedImport counts the statuses
 * for the page. A row also carries the id of the person found, so that the second step need not
 * search by contact again.
 */
import { csvFileText, plainTitle, titledRows } from '../../src/base/csv.ts';
import { isShort, type Json, textOf } from '../base/http.ts';
import { inParts } from '../base/parts.ts';
import { maskPhone, personByEmail, personByPhone } from '../people/accounts.ts';
import type { Platform } from '../platform.ts';
import type { Classroom, ClassroomRole, Person, RosterImport } from '../records.ts';
import { participantsOf } from './classrooms.ts';
import { invite, mustAgreeIn, seat } from './invitations.ts';

const LONGEST_ROSTER = 2000;
export const ROLES: ClassroomRole[] = ['student', 'teacher', 'assistant', 'observer'];

/** The columns of a roster, as schools may name them. */
const COLUMNS = {
  name: ['name', '姓名', '名字'],
  email: ['email', '邮箱', '电子邮箱', '电子邮件'],
  phone: ['phone', '手机', '手机号', '手机号码'],
  role: ['role', '角色'],
};
type Column = keyof typeof COLUMNS;
/**
 * The English role names are missing here on purpose of the lookup in readRoster, which takes them
 * as written, in lower case.
 */
const ROLE_WORDS: Record<string, ClassroomRole> = {
  学生: 'student',
  老师: 'teacher',
  教师: 'teacher',
  助教: 'assistant',
  旁听: 'observer',
  旁听者: 'observer',
};

export const ROSTER_TEMPLATE = csvFileText([
  ['name', 'email', 'phone', 'role'],
  ['王小明', 'xiaoming@example.com', '', 'student'],
  ['李老师', '', '13800000000', 'teacher'],
]);

/**
 * The email address goes first. The phone number is tried only when the address finds nobody, so
 * where the two belong to different people the address decides.
 */
export const findPerson = (platform: Platform, { email = '', phone = '' }) =>
  personByEmail(platform, email) ?? personByPhone(platform, phone);

/** What each row of a file would do. Nothing happens yet. */
export async function readRoster(
  platform: Platform,
  actor: Person,
  room: Classroom,
  text: string,
  isChinese: boolean,
): Promise<Json[]> {
  const say = (chinese: string, english: string) => (isChinese ? chinese : english);
  const isTitle = (column: Column) => (cell: string) => COLUMNS[column].includes(plainTitle(cell));
  // A name or role column alone does not make a title row, since without a contact no row could be
  // matched to a person.
  const { titles, rows: people } = titledRows(
    text,
    (cell) => isTitle('email')(cell) || isTitle('phone')(cell),
  );
  /** A row that stands for no person, but for what is wrong with the list. */
  const complaint = (chinese: string, english: string) => ({
    name: '',
    email: '',
    phone: '',
    role: 'student',
    status: 'error',
    message: say(chinese, english),
  });
  if (!titles.length) {
    return [
      complaint(
        '第一行要写列名，其中要有邮箱或手机号。',
        'The first row must name the columns, an email address or phone number among them.',
      ),
    ];
  }
  const lines = people.map(({ cells }) => cells);
  // A missing column gives -1. No line has a cell at that place, so its text is read as empty.
  const place = (column: Column) => titles.findIndex(isTitle(column));
  const places = {
    name: place('name'),
    email: place('email'),
    phone: place('phone'),
    role: place('role'),
  };
  const seen = new Set<string>();
  const roles = rolesIn(platform, room);
  const rows: Json[] = await inParts(lines.slice(0, LONGEST_ROSTER), (line) => {
    const cell = (column: Column) => line[places[column]] ?? '';
    const [name, email, phone, said] = [cell('name'), cell('email'), cell('phone'), cell('role')];
    // "助教" becomes "assistant", "Teacher" becomes "teacher" and an empty cell "student". An
    // unknown word stays as it is and is turned down by the check against ROLES below.
    const role = ROLE_WORDS[said] ?? (said.toLowerCase() || 'student');
    const row = { name, email, phone, phone_masked: maskPhone(phone), role };
    const fail = (chinese: string, english: string) => ({
      ...row,
      status: 'error',
      message: say(chinese, english),
    });
    // Every cell is measured, those in columns nobody reads too. The overlong row goes back
    // without its name and contacts.
    if (line.some((text) => !isShort('title', text)) || !isShort('name', name))
      return {
        ...fail('这一行有内容太长。', 'A text is too long.'),
        name: '',
        email: '',
        phone: '',
      };
    if (!email && !phone)
      return fail('请填写邮箱或手机号。', 'An email address or phone number is needed.');
    if (email && !/^\S+@\S+\.\S+$/.test(email)) {
      return fail('邮箱的格式不对。', 'This email address is not valid.');
    }
    if (!ROLES.includes(role as ClassroomRole)) {
      return fail(`没有“${said}”这个角色。`, `There is no role "${said}".`);
    }
    // Rows are compared by email address, or by phone number where there is no address. Capitals
    // make no difference.
    const key = (email || phone).toLowerCase();
    if (seen.has(key)) return fail('这一行和前面的重复。', 'This row repeats an earlier one.');
    // A row that failed a check above has not claimed its contact, so a corrected copy further
    // down is still read.
    seen.add(key);
    const person = findPerson(platform, { email, phone });
    if (!person) {
      // Somebody without an account can be invited by email address only, so an unknown phone
      // number alone is a mistake.
      return email
        ? { ...row, status: 'pending_invite', message: '' }
        : fail('这个手机号还没有注册。', 'This phone number is not registered.');
    }
    const held = roles.get(person.id) ?? null;
    const isAsked =
      held !== 'owner' &&
      mustAgreeIn(platform, actor, room, person.id, role as ClassroomRole, held);
    // Having to agree outweighs being in the room already: a member whose new role needs consent
    // is "waiting", not "exists". The owner is never asked and comes out as "exists".
    const status = isAsked ? 'waiting' : held ? 'exists' : 'ready';
    return { ...row, name: name || person.name, user_id: person.id, status, message: '' };
  });
  // With 2001 lines, 2000 are read and one complaint is added at the end. Being an error, it is
  // passed over by takeRoster but still counts as a row in describedImport.
  if (lines.length <= LONGEST_ROSTER) return rows;
  return [
    ...rows,
    complaint(
      `一次最多导入 ${LONGEST_ROSTER} 人，后面的没有读入，请分几次导入。`,
      `At most ${LONGEST_ROSTER} people are imported at once. The rest was not read: import it in parts.`,
    ),
  ];
}

/** Does what the rows of a file have been read to do, and tells what has become of each. */
export async function takeRoster(
  platform: Platform,
  actor: Person,
  room: Classroom,
  rows: Json[],
): Promise<Json[]> {
  // Roles are looked up afresh and not taken from the rows, as the room may have changed since
  // they were read.
  const roles = rolesIn(platform, room);
  const taken: Json[] = [];
  await platform.store.togetherInParts(rows, (row) => {
    const role = row.role as ClassroomRole;
    const person = platform.people.get(textOf(row.user_id));
    // The room is looked up again for each row. Once it is gone, rows are handed back with the
    // status they had.
    if (row.status === 'error' || !platform.classrooms.get(room.id)) taken.push(row);
    else if (person) {
      const held = roles.get(person.id) ?? null;
      // The owner counts as imported without going through seat, and so keeps that role whatever
      // the file says.
      const isIn = held === 'owner' || seat(platform, actor, room, person, role, held);
      taken.push({ ...row, status: isIn ? 'imported' : 'waiting' });
    } else {
      // Nobody was found under the row's id, so the invitation is tied to the address, with an
      // empty user_id.
      const email = textOf(row.email).toLowerCase();
      invite(platform, actor, { classroom_id: room.id, user_id: '', email, role });
      taken.push({ ...row, status: 'pending_invite' });
    }
  });
  return taken;
}

const rolesIn = (platform: Platform, room: Classroom) =>
  new Map(participantsOf(platform, room).map(({ user_id, role }) => [user_id, role]));

/** An import as its page follows it. */
export function describedImport({ id, status, rows }: RosterImport) {
  const count = (...states: string[]) =>
    rows.filter((row) => states.includes(textOf(row.status))).length;
  // Whatever is not an error is valid, even while it waits for an answer. Of 5 rows with 1 error,
  // 3 imported and 1 waiting, 4 are valid and 3 created. The rows leave without the full phone
  // number and the user id; the masked number stays.
  const errors = count('error');
  return {
    job: {
      id,
      status,
      total_count: rows.length,
      valid_count: rows.length - errors,
      error_count: errors,
      created_count: count('imported'),
    },
    rows: rows.map(({ phone: _phone, user_id: _id, ...row }) => row),
  };
}
