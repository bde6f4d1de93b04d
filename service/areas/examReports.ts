/*
 * Serves the results of an exam and takes in the teachers' rulings on them: reports, filed
 * snapshots, settled proctor events and marks given by hand. The pupil's report finds its exam
 * through seen, the other routes through managed. Routes with a body await it before they read the
 * exam and await nothing afterwards, so no other request in this process comes between reading a
 * record and changing it. Refusals end the request and do not return, so the code below them may
 * rely on what they checked.
 */
import { randomUUID } from 'node:crypto';
import { type Context, Hono } from 'hono';
import { isSame } from '#base/records.ts';
import {
  active,
  bodyOf,
  incomplete,
  notFound,
  now,
  refuse,
  requireShort,
  type Visit,
} from '../base/http.ts';
import { changeMarks, tellMarked } from '../learning/examAttempts.ts';
import { describedMark, examDoors } from '../learning/examDoors.ts';
import { classReport, examReport, proctorReport, versionOf } from '../learning/examReports.ts';
import { scoreGiven, showsMarks } from '../learning/exams.ts';
import type { Platform } from '../platform.ts';
import type { ExamMark } from '../records.ts';

/** What came of an exam, and what its teachers say to that. */
export function examReports(platform: Platform) {
  const { examAttempts, examSnapshots, proctorEvents, store } = platform;
  const { seen, managed, manages, ownAttempts, closed } = examDoors(platform);

  return new Hono<Visit>()
    .use(active)
    .get('/:exam/report', (c) => {
      const exam = closed(seen(c));
      // A paper still being written gives no right to the report; a manager needs no paper at all.
      const own = ownAttempts(c, exam).filter(({ status }) => status === 'submitted');
      if (!own.length && !manages(c, exam)) {
        refuse(c, 403, '交卷以后才能看报告。', 'You can see the report once you have submitted.');
      }
      const report = examReport(platform, exam);
      // One paper whose marks may be shown is enough for the full report. Otherwise both lists go
      // out empty rather than missing, so the reply keeps its shape.
      const knows = manages(c, exam) || own.some((paper) => showsMarks(exam, paper));
      return c.json(knows ? report : { ...report, weak_points: [], question_stats: [] });
    })
    .get('/:exam/class-report', (c) => c.json(classReport(platform, closed(managed(c)))))
    .post('/:exam/class-report/snapshots', async (c) => {
      const { title } = await bodyOf(c);
      const exam = closed(managed(c));
      const { snapshots: _others, review_queue, ...report } = classReport(platform, exam);
      // Whoever has marked an answer may leave Tarnis, and a name alone can't be found again.
      const answers = review_queue.map(({ review, ...answer }) => ({
        ...answer,
        review: review && { ...review, by: '' },
      }));
      const name = requireShort(c, 'title', title).trim();
      const filed = { ...report, review_queue: answers };
      // Pressed twice, the same report is filed once.
      const [last] = examSnapshots.all({ exam_id: exam.id }, { latest: 'created_at', count: 1 });
      // Only a request without a title can count as a repeat, and only the latest snapshot is
      // compared: reports A, B and A again give three snapshots, A twice in a row gives one.
      const isFiled = !name && last && isSame(last.report, filed);
      const { report: _report, ...snapshot } = isFiled
        ? last
        : examSnapshots.put({
            id: randomUUID(),
            exam_id: exam.id,
            owner: c.var.person.id,
            title: name || exam.title,
            report: filed,
            created_at: now(),
          });
      return c.json(snapshot);
    })
    .get('/:exam/proctor-report', (c) => c.json(proctorReport(platform, managed(c))))
    .patch('/:exam/proctor-events/:event', async (c) => {
      const { status, comment } = await bodyOf(c);
      const exam = managed(c);
      const event = proctorEvents.get(c.req.param('event'));
      // An event of another exam is answered like one that doesn't exist.
      if (event?.exam_id !== exam.id) return notFound(c);
      if (status !== 'reviewed' && status !== 'ignored') return incomplete(c);
      const resolution = { status, comment: requireShort(c, 'text', comment).trim() };
      return c.json(proctorEvents.change(event.id, { payload: { ...event.payload, resolution } }));
    })
    .post('/:exam/answers/:answer/review', async (c) => {
      const { score, comment, version } = await bodyOf(c);
      const exam = managed(c);
      // Only the first dot divides attempt from question: "a1.q.2" means attempt a1 and question
      // "q.2". Attempt ids are UUIDs and hold no dot.
      const [attemptId, ...rest] = c.req.param('answer').split('.');
      const attempt = examAttempts.get(attemptId);
      const mark = attempt?.marks.find(({ question_id }) => question_id === rest.join('.'));
      if (!attempt || attempt.exam_id !== exam.id || !mark) return notFound(c);
      const given = scoreGiven(Number(score), mark.max_score);
      // Written as a negation so that NaN is refused too, since both comparisons are false for it.
      if (!(given >= 0 && given <= mark.max_score)) {
        refuse(
          c,
          400,
          `得分要在 0 到 ${mark.max_score} 之间。`,
          `The score must be between 0 and ${mark.max_score}.`,
        );
      }
      const text = requireShort(c, 'text', comment).trim();
      // Confirming means leaving score and comment alone on a mark nobody has reviewed, or one
      // confirmed before. If such a mark is 3, sending 3 without a comment confirms it. Sending 4
      // doesn't, and sending 4 again later can't bring the confirmation back.
      const isByKey = mark.review_status !== 'reviewed' || mark.is_confirmed;
      const isUntouched = given === mark.score && (!text || text === mark.comment);
      const reviewed = {
        ...mark,
        score: given,
        comment: text,
        review_status: 'reviewed' as const,
        reviewed_by: c.var.person.id,
        // While a question counts for nothing, a comment leaves its mark as it was.
        by_hand: mark.max_score ? { score: given, of: mark.max_score } : mark.by_hand,
        is_confirmed: (isByKey && isUntouched) || undefined,
      };
      // The version stands for the mark the teacher was looking at; a request without one skips
      // this check.
      if (version !== undefined && version !== versionOf(mark)) {
        // Unless this is the same once more, because its answer was lost.
        if (versionOf(reviewed) !== versionOf(mark)) markedMeanwhile(c, mark);
      }
      const marks = attempt.marks.map((known) => (known === mark ? reviewed : known));
      store.together(() => {
        changeMarks(platform, exam, attempt, marks);
        // The same mark sent again tells nobody twice. tellMarked is handed the new marks because
        // attempt still holds the old ones.
        const isNew = versionOf(reviewed) !== versionOf(mark);
        if (isNew && showsMarks(exam, attempt)) tellMarked(platform, exam, { ...attempt, marks });
      });
      return c.json({ ...describedMark(reviewed, true), version: versionOf(reviewed) });
    });

  // Takes the stored mark, not the one just sent, so that the message can name the score that
  // stands and who gave it.
  function markedMeanwhile(
    c: Context,
    { score, review_status, reviewed_by = '' }: ExamMark,
  ): never {
    if (review_status !== 'reviewed') {
      refuse(
        c,
        409,
        '这道题或它的答案刚刚改过，请看过以后再评分。',
        'This question or its answer has changed meanwhile. Look at it again before you mark it.',
      );
    }
    const name = platform.people.get(reviewed_by)?.name;
    return refuse(
      c,
      409,
      `${name ?? '另一位老师'}刚刚给这道题评了 ${score} 分，你的评分没有保存。`,
      `${name ?? 'Another teacher'} has marked this answer meanwhile: ${score} points. Your mark was not saved.`,
    );
  }
}
