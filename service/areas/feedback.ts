/*
 * Lets teachers look through the wrongbooks of students they teach and write, edit or remove notes
 * on single mistakes. Each route checks the teaching relation before it shows or changes anything
 * of a student. Notes live in a list on the mistake itself, and a notice to the student is tied to
 * each note by an id derived from it, so the edit and delete routes can find that notice again.
 */
import { randomUUID } from 'node:crypto';
import { type Context, Hono } from 'hono';
import {
  active,
  bodyOf,
  type Json,
  notFound,
  now,
  refuse,
  requireShort,
  textOf,
  type Visit,
} from '../base/http.ts';
import { describedMistake, describedNotes, notebooksOf } from '../learning/mistakes.ts';
import { permitted } from '../people/access.ts';
import { maskedContact } from '../people/accounts.ts';
import type { Platform } from '../platform.ts';
import type { Mistake } from '../records.ts';
import { studentsOf, taughtBy, teachesIn, teachesStudent } from '../school/classrooms.ts';
import { notify } from '../school/classwork.ts';

/** Each note tells its student once. */
const noticeOf = ({ id }: Json) => `feedback-${textOf(id)}`;

/** What teachers write on the mistakes of their own students. */
export function feedback(platform: Platform) {
  const { classrooms, mistakes, notebooks, notices, people } = platform;
  /** The mistake that the address names, of a student whom the person teaches. */
  const named = (c: Context<Visit>) =>
    permitted(c, mistakes, (person, { owner }) => teachesStudent(platform, person, owner));
  // Replaces the whole feedback list, so callers must pass the complete new one and not just the
  // note that changed. The notebook gets a new updated_at with it.
  const change = (c: Context<Visit>, { id, notebook_id }: Mistake, list: Json[]) => {
    notebooks.change(notebook_id, { updated_at: now() });
    return c.json({
      feedback: describedNotes(c, mistakes.change(id, { feedback: list }).feedback),
    });
  };
  const contentOf = async (c: Context<Visit>) => {
    // Trimmed before the test, so a note of spaces alone is refused as empty.
    const content = requireShort(c, 'text', (await bodyOf(c)).content).trim();
    return content || refuse(c, 400, '请先写下点评。', 'Please write your feedback first.');
  };
  /** A note is its author's to change; who answers for everything may take it away. */
  const ownNote = (c: Context<Visit>, { feedback: list }: Mistake) => {
    // Expects a mistake that has already passed the teaching check, and looks for the note on that
    // mistake only. A note id from another mistake gives a 404.
    const note = list.find(({ id }) => id === c.req.param('note')) ?? notFound(c);
    const { person } = c.var;
    // The role exception holds for both callers, editing as well as deleting.
    if (note.teacher_id !== person.id && person.role !== 'admin') {
      refuse(c, 403, '只能修改自己写的点评。', 'You can only change your own feedback.');
    }
    return note;
  };

  // In the class list below, rooms without students move to the end and the others keep their
  // order: counts of 0, 12 and 5 come out as 12, 5, 0.
  return new Hono<Visit>()
    .use(active)
    .get('/classrooms', (c) =>
      c.json({
        classrooms: taughtBy(platform, c.var.person)
          .map((room) => ({
            id: room.id,
            name: room.name,
            student_count: studentsOf(platform, room).length,
          }))
          // The page opens the first one.
          .toSorted((one, other) => Number(!one.student_count) - Number(!other.student_count)),
      }),
    )
    .get('/classrooms/:id/students', (c) => {
      const room = permitted(c, classrooms, (person, found) => teachesIn(platform, person, found));
      // A member whose account is gone yields an empty array, which flatMap drops from the list.
      const students = studentsOf(platform, room).flatMap(({ user_id }) => {
        const student = people.get(user_id);
        return student
          ? [{ id: student.id, name: student.name, email_masked: maskedContact(student) }]
          : [];
      });
      return c.json({ students });
    })
    .get('/students/:id/wrongbook', (c) => {
      const student = permitted(c, people, (person, { id }) =>
        teachesStudent(platform, person, id),
      );
      const wrongbooks = notebooksOf(platform, student).map(({ id, name }) => ({
        id,
        name,
        items: mistakes
          .all({ notebook_id: id }, { latest: 'created_at' })
          .map((mistake) => describedMistake(c, mistake)),
      }));
      return c.json({ wrongbooks });
    })
    .post('/wrongbook-items/:id/feedback', async (c) => {
      // The body is awaited before the mistake is looked up. From there to the write nothing
      // waits, so a note added by another request in the meantime is not lost when the list is
      // replaced.
      const content = await contentOf(c);
      const mistake = named(c);
      const { id: teacher_id, name: teacher_name } = c.var.person;
      // The teacher's name is copied into the note, so a later change of name does not reach notes
      // already written.
      const note = { id: randomUUID(), content, teacher_id, teacher_name, created_at: now() };
      notify(platform, [mistake.owner], {
        id: noticeOf(note),
        category: 'feedback',
        // Whoever reads it gets a sentence in their own language.
        title: '',
        text: content,
        link: `/wrongbook/${mistake.notebook_id}?panel=items&item=${mistake.id}`,
        from_user_id: teacher_id,
        mistake_id: mistake.id,
      });
      return change(c, mistake, [...mistake.feedback, note]);
    })
    .put('/wrongbook-items/:id/feedback/:note', async (c) => {
      const content = await contentOf(c);
      const mistake = named(c);
      const note = ownNote(c, mistake);
      // The student's notice may be gone by now. Then the note alone changes, and no new notice is
      // made.
      if (notices.get(noticeOf(note))) notices.change(noticeOf(note), { text: content });
      // Comparing by identity works because ownNote returned the very element of this list. Id,
      // author and creation time stay as they were; just the content is replaced.
      return change(
        c,
        mistake,
        mistake.feedback.map((one) => (one === note ? { ...note, content } : one)),
      );
    })
    .delete('/wrongbook-items/:id/feedback/:note', (c) => {
      const mistake = named(c);
      const note = ownNote(c, mistake);
      // Removes the notice along with the note, so the student is not led to a note that is gone.
      notices.deleteAll({ id: noticeOf(note) });
      return change(
        c,
        mistake,
        mistake.feedback.filter((one) => one !== note),
      );
    });
}
