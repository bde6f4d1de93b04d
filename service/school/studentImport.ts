/*
 * Turns a school office's list into student accounts and places in classes. studentsIn checks each
 * row against the titles, the rows before it and the accounts and classes of the platform, and
 * changes nothing. importStudents then works through the same rows, going by the class and person
 * found and not by the status, and looks both up again because time may have passed. importResult
 * gives the page the rows and the count of each status.
 */
import type { Context } from 'hono';
import { plainTitle, titledRows } from '../../src/base/csv.ts';
import { isShort, refuse, speaksChinese, type Visit } from '../base/http.ts';
import { inParts } from '../base/parts.ts';
import { cleanEmail, cleanPhone } from '../people/accounts.ts';
import { isStaff } from '../people/places.ts';
import type { Platform } from '../platform.ts';
import type { Person, SchoolClass } from '../records.ts';
import { keepProfile, openSchoolAccount } from './accounts.ts';
import { admit, mustAgree } from './invitations.ts';

/** The columns of a list of students, as school offices may name them. */
const COLUMNS = {
  name: ['姓名', '名字', '学生姓名', 'student_name'],
  email: ['邮箱', '学生邮箱', '电子邮箱', '电子邮件'],
  phone: ['手机', '手机号', '手机号码'],
  role: ['角色'],
  student_no: ['学号', 'student_number'],
  school_class_id: ['班级', '班级编号', 'class_id'],
  parent_email: ['家长邮箱'],
  group: ['分组', '小组'],
  note: ['备注'],
};
type Column = keyof typeof COLUMNS;
/**
 * Each column also answers to its own key, so "email" works beside the Chinese titles. Titles are
 * put through plainTitle here and in columnIn alike; changing one side only would break the
 * lookup.
 */
const NAMES = new Map(
  Object.entries(COLUMNS).flatMap(([column, others]) =>
    [column, ...others].map((title) => [plainTitle(title), column as Column]),
  ),
);
const columnIn = (title: string) => NAMES.get(plainTitle(title));

/** A class, or with no id a school without a class in it. */
type Target = Pick<SchoolClass, 'school_id' | 'name'> & { id: string | null };

export interface StudentRow extends Partial<Record<Column, string>> {
  row_number: number;
  /** "pending": they have an account of their own, and are asked first. */
  status: 'created' | 'updated' | 'pending' | 'error';
  message: string;
  /** Where the student comes; null for a row with a mistake. */
  into: Target | null;
  /**
   * The account found while reading. importStudents needs it to tell a person who was unknown from
   * one whose account has gone since.
   */
  person: Person | undefined;
}

/** What each row of a list would do. Nothing happens yet. */
export async function studentsIn(
  platform: Platform,
  c: Context<Visit>,
  target: Target,
  text: string,
): Promise<StudentRow[]> {
  const isChinese = speaksChinese(c);
  const say = (chinese: string, english: string) => (isChinese ? chinese : english);
  // Only an email column makes a title row here, because the address is what identifies a student.
  const { titles, rows: lines } = titledRows(text, (cell) => columnIn(cell) === 'email');
  if (!titles.length) {
    refuse(
      c,
      400,
      '第一行要写列名，其中要有 email。',
      'The first row must name the columns, one of them "email".',
    );
  }
  // An empty list is turned down as a whole, since there is no row that could carry the message.
  if (!lines.length) refuse(c, 400, '名单里还没有学生。', 'There are no students in the list.');
  const known = titles.map(columnIn);
  // Of two columns of numbers one is the family's, unless merged cells cover both.
  const phones = [...known.keys()].filter(
    (place) => known[place] === 'phone' && lines.some(({ cells }) => cells[place]),
  );
  // One row is enough to decide for the whole list. If it has two different numbers, or one number
  // beside an empty cell, nobody can say whose is whose, and the phone columns are ignored in
  // every row. Equal numbers in both cells leave them in use. Columns that are empty throughout
  // were dropped before.
  const isUnclear = lines.some(
    ({ cells }) => new Set(phones.map((place) => cells[place])).size > 1,
  );
  const columns = known.map((column) => (isUnclear && column === 'phone' ? undefined : column));

  const { memberships, people, schoolClasses } = platform;
  // Only classes of this school are loaded, so the ID of a class elsewhere is reported as not
  // found.
  const classes = schoolClasses.all({ school_id: target.school_id });
  /** The row in which each address and number was first. */
  const seen = new Map<string, number>();

  return inParts(lines, ({ number: row_number, cells: line }): StudentRow => {
    /** A merged title covers several columns. What they hold belongs together. */
    const textBelow = (title: string) =>
      [...new Set(line.filter((text, place) => text && titles[place] === title))].join(' ');
    // Columns with an unknown title are left out. Under a title covering two cells, "A" and "B"
    // become "A B", while "A" twice stays "A".
    const cells: Partial<Record<Column, string>> = Object.fromEntries(
      columns.flatMap((column, place) => (column ? [[column, textBelow(titles[place])]] : [])),
    );
    const { name = '', email: written = '', phone: given = '', role = '' } = cells;
    const wrong = (chinese: string, english: string): StudentRow => ({
      ...cells,
      row_number,
      status: 'error',
      message: say(`第 ${row_number} 行：${chinese}`, `Row ${row_number}: ${english}`),
      into: null,
      person: undefined,
    });

    // An unquoted comma splits a cell and shifts all that follow, so such a row is turned down
    // before its cells are believed. With three titles, a note holding one comma makes four cells.
    // A shorter row passes, and its missing cells read as empty.
    if (line.length > titles.length) {
      return wrong(
        `这一行有 ${line.length} 格，应为 ${titles.length} 格；含逗号的内容请加双引号`,
        `it has ${line.length} cells instead of ${titles.length}; put text with a comma in quotes`,
      );
    }
    // The cleaned address is used for checking, comparing and storing; messages quote it as
    // written, so that it can be found in the list.
    const email = cleanEmail(written);
    if (!email) return wrong('缺少邮箱', 'the email address is missing');
    if (!/^[^\s@]+@[^\s@]+\.[^\s@]+$/.test(email)) {
      return written.includes('＠')
        ? wrong(`邮箱 ${written} 格式不对，请用半角 @`, `${written} needs a plain @`)
        : wrong(`邮箱 ${written} 格式不对`, `${written} is not a valid email address`);
    }
    const phone = cleanPhone(given);
    // The phone number may be left out. If given, it needs eleven digits, starting with 1 and then
    // 3 to 9. Spreadsheets shorten long numbers to forms like 1.38E+10, where digits are lost, so
    // the text as given is searched for that too.
    if (given && (!/^1[3-9]\d{9}$/.test(phone) || /e\+/i.test(given))) {
      return wrong(
        '手机号不完整，请把这一列设为文本后重新填写',
        'the phone number is not complete; format this column as text and fill it in again',
      );
    }
    if (role && !['student', '学生'].includes(role.toLowerCase())) {
      return wrong(
        `这里只能导入学生，不能导入“${role}”`,
        `only students can be imported, not "${role}"`,
      );
    }
    const wanted = cells.school_class_id;
    const named = classes.filter(({ name: title }) => title === wanted);
    const only = named.length === 1 ? named[0] : undefined;
    // An ID goes before a name: if "12" is the ID of one class and the name of another, the first
    // is taken. A name counts only when exactly one class has it. An empty cell means the target
    // of the whole import.
    const into = wanted ? (classes.find(({ id }) => id === wanted) ?? only) : target;
    if (!into) {
      // Reached only with a class filled in, as an empty cell would have led to the target. A name
      // that matches apart from spaces and brackets is offered as a hint with its ID, but never
      // taken by itself.
      const [meant, ...others] = classes.filter(({ name: title }) => bare(title) === bare(wanted!));
      if (others.length) {
        const ids = [meant, ...others].map(({ id }) => id);
        return wrong(
          `有 ${ids.length} 个班级叫 ${wanted}，请填写班级编号：${ids.join('、')}`,
          `${ids.length} classes are called ${wanted}; fill in the ID: ${ids.join(', ')}`,
        );
      }
      return wrong(
        `找不到班级 ${wanted}${meant ? `，${meant.name}的编号是 ${meant.id}` : ''}`,
        `there is no class ${wanted}${meant ? `; the ID of ${meant.name} is ${meant.id}` : ''}`,
      );
    }
    for (const [contact, chinese, english] of [
      [email, '邮箱', 'email address'],
      [phone, '手机号', 'phone number'],
    ]) {
      // An empty phone number is skipped, so many rows may lack one. Addresses and numbers can
      // share one map because an address contains an @ and a number does not.
      const first = contact && seen.get(contact);
      if (first) {
        return wrong(
          `${chinese}与第 ${first} 行重复，每名学生要有自己的${chinese}`,
          `the ${english} is that of row ${first}; each student needs one of their own`,
        );
      }
    }
    // Only the address finds an existing account. The phone number is never used to pick a person.
    const person = people.find({ email });
    // Whoever has an account already has a name, so the cell may stay empty for them.
    if (!person && !name) return wrong('缺少姓名', 'the name is missing');
    const isLong = Object.values(cells).some((text) => !isShort('title', text));
    if (isLong || !isShort('name', name)) return wrong('这一行有内容太长', 'a text is too long');
    if (!person && phone && people.find({ phone })) {
      return wrong('这个手机号属于另一个账号', 'the phone number belongs to another account');
    }
    // Contacts are claimed only once the checks above are passed. If row 3 lacks its name, row 5
    // with the same address is judged on its own and not called a repeat.
    for (const contact of [email, phone]) if (contact) seen.set(contact, row_number);

    // The cleaned address and number come after the cells, and so replace what was written.
    const row = { ...cells, email, phone, row_number, into, person };
    if (!person) {
      const message = say(`新账号，加入${into.name}`, `New account, joins ${into.name}`);
      return { ...row, status: 'created', message };
    }
    const place = { class_id: into.id, school_id: into.school_id, user_id: person.id };
    const held = memberships.all({ school_id: into.school_id, user_id: person.id });
    // This comes before the check for staff: somebody who already has an active place in this very
    // class is let through whatever their role, and only their profile is updated. With no class,
    // the ID is null and the place in the school itself is compared.
    if (held.some((other) => other.class_id === into.id && other.status === 'active')) {
      const message = say(`已经在${into.name}`, `Already in ${into.name}`);
      return { ...row, status: 'updated', message };
    }
    if (held.some((other) => isStaff(other.role))) {
      return wrong(
        '这是学校的老师，不能作为学生导入',
        'this is a teacher of the school, not a student',
      );
    }
    // This only foretells that the person will be asked. Nothing is sent while the list is read.
    if (mustAgree(platform, c.var.person, { ...place, role: 'student' })) {
      const message = say(
        `已有账号，同意后加入${into.name}`,
        `Has an account, joins ${into.name} after agreeing`,
      );
      return { ...row, status: 'pending', message };
    }
    // "updated" stands for people already there as well as those who join without being asked; the
    // message tells them apart.
    const message = say(`已有账号，加入${into.name}`, `Has an account, joins ${into.name}`);
    return { ...row, status: 'updated', message };
  });
}

/** "八年级1班" is meant for "八年级（1）班". */
const bare = (name: string) => name.replaceAll(/[\s()（）]/g, '');

/**
 * Brings in every row without a mistake, all of them or none. A new account has no password: its person
 * sets one with a code to the address.
 */
export async function importStudents(platform: Platform, c: Context<Visit>, rows: StudentRow[]) {
  const actor = c.var.person;
  const { memberships, people, schoolClasses, schools, store } = platform;
  await store.togetherInParts(rows, ({ into, person: read, name, email, phone, ...row }) => {
    // Rows with a mistake have no class or school to go to, and are passed over here.
    if (!into) return;
    const { id: class_id, school_id } = into;
    // Either may have been deleted between reading and importing. The refusal ends the import for
    // all rows, not just for this one.
    if (!schools.get(school_id) || (class_id && !schoolClasses.get(class_id))) {
      refuse(
        c,
        409,
        '班级或学校已经删除，没有导入任何人。',
        'The class or school has been deleted. Nobody was imported.',
      );
    }
    const role = 'student';
    const { student_no, group, note } = row;
    const profile = { student_no, group, note };
    const parent_email = cleanEmail(row.parent_email);
    // Since the list was read, people may have come and gone.
    const person = read ? people.get(read.id) : people.find({ email });
    // Somebody who was new when the list was read may have registered since. They are found by
    // address here and admitted like any other account holder, instead of getting a second
    // account.
    if (person) {
      const place = { school_id, class_id, user_id: person.id };
      // Who teaches there goes on doing so.
      const held = memberships.find(place);
      // An active place keeps its role, and just the number, group and note are stored. Without a
      // place, or with one that is no longer active, the person goes through admit.
      if (held?.status === 'active')
        keepProfile(platform, { ...profile, user_id: person.id, school_id });
      else admit(platform, actor, { ...place, role }, { profile, parent_email });
    } else if (!read) {
      // The number was free when the list was read but may be taken by now. The account is then
      // opened without it, so that one number does not stop the whole list. An account that was
      // found earlier and has since gone is not opened again.
      const isFree = phone && !people.find({ phone });
      openSchoolAccount(platform, actor, {
        login: { name, email, phone: isFree ? phone : '', password: null },
        school_id,
        role,
        inClass: class_id ? { class_id, role } : undefined,
        profile,
      });
    }
  });
}

/** The answer about a list, as a page shows it. */
export const importResult = (rows: StudentRow[]) => ({
  rows: rows.map(({ row_number, email, name, status, message, parent_email }) => ({
    row_number,
    email,
    name,
    status,
    message,
    parent_email,
  })),
  total_count: rows.length,
  created_count: rows.filter(({ status }) => status === 'created').length,
  updated_count: rows.filter(({ status }) => status === 'updated').length,
  pending_count: rows.filter(({ status }) => status === 'pending').length,
  error_count: rows.filter(({ status }) => status === 'error').length,
});
