/*
 * Runs a sitting: it opens an attempt, keeps what is written, hands the paper in, and records
 * proctor events and wrong answers beside it. Autosave and submit both go through save, which
 * writes to answers while the attempt is in progress and to late_answers afterwards, so a paper
 * that is in keeps the answers it was handed in with. Routes that name an attempt get it from
 * attemptIn, which lets through the person's own only. Times are compared in seconds, hence the
 * division of Date.now() by 1000.
 */
import { randomUUID } from 'node:crypto';
import { type Context, Hono } from 'hono';
import {
  active,
  bodyOf,
  incomplete,
  isRecord,
  isShort,
  type Json,
  notFound,
  now,
  recordOf,
  refuse,
  requireShort,
  requireShortRecord,
  shortened,
  textOf,
  type Visit,
} from '../base/http.ts';
import { currentOption, handIn } from '../learning/examAttempts.ts';
import { describedAttempt, examDoors } from '../learning/examDoors.ts';
import { endOf, mistakesIn, showsMarks } from '../learning/exams.ts';
import { fileMistakes } from '../learning/mistakes.ts';
import { mine } from '../people/access.ts';
import type { Platform } from '../platform.ts';
import type { Exam, ExamAttempt, ProctorEvent } from '../records.ts';

const SEVERITIES = ['high', 'warning', 'info'];
/**
 * Counted per attempt. What goes beyond it is dropped without an error: with 1990 events stored, a
 * batch of 30 keeps its first 10 and the reply says 10.
 */
const MOST_EVENTS = 2000;

/** Somebody sits an exam, from the first answer until the paper is in. */
export function examSittings(platform: Platform) {
  const { examAttempts, notebooks, proctorEvents, store } = platform;
  const { seen, manages, ownAttempts, closed, whyNoStart } = examDoors(platform);
  const sat = (c: Context<Visit>) => closed(seen(c), { user_id: c.var.person.id });
  /** The person's own attempt that the address names. */
  const attemptIn = (c: Context<Visit>, exam: Exam) => {
    // Somebody else's attempt, or one of another exam, is answered just like a missing one.
    // notFound doesn't return, so callers can count on having an attempt.
    const attempt = examAttempts.get(c.req.param('attempt') ?? '');
    return attempt?.exam_id === exam.id && attempt.user_id === c.var.person.id
      ? attempt
      : notFound(c);
  };

  return (
    new Hono<Visit>()
      .use(active)
      .post('/:exam/attempts', (c) => {
        const exam = sat(c);
        const own = ownAttempts(c, exam);
        // Two windows that start at once sit the same paper.
        const running = own.find(({ status }) => status === 'in_progress');
        // Comes before mayStart, so that a reloaded page gets its paper back even when a new start
        // would be refused.
        if (running) return c.json(describedAttempt(exam, running));
        // Whoever manages the exam may try it at any time, past the checks of mayStart. The flag
        // stays on the attempt and later switches off its proctor events.
        const is_trial = manages(c, exam);
        if (!is_trial) mayStart(c, exam, own);
        const started_at = now();
        return c.json(
          describedAttempt(
            exam,
            examAttempts.put({
              id: randomUUID(),
              exam_id: exam.id,
              user_id: c.var.person.id,
              is_trial,
              status: 'in_progress',
              answers: {},
              marks: [],
              started_at,
              submitted_at: null,
              updated_at: started_at,
            }),
          ),
        );
      })
      // Also once the paper is in: what comes too late isn't lost.
      .post('/:exam/attempts/:attempt/autosave', async (c) => {
        const sent = await bodyOf(c);
        const exam = sat(c);
        const attempt = attemptIn(c, exam);
        if (!isRecord(sent.answers)) return incomplete(c);
        // Saving comes before the look at the status: a late text has to be stored before the page
        // is told that the paper is in.
        const saved = save(c, exam, attempt, sent);
        if (saved.status === 'submitted') {
          refuse(c, 409, '这份试卷已经交了。', 'This exam has been submitted.');
        }
        return c.json(describedAttempt(exam, saved));
      })
      .post('/:exam/attempts/:attempt/submit', async (c) => {
        const sent = await bodyOf(c);
        const exam = sat(c);
        const attempt = attemptIn(c, exam);
        if (!isRecord(sent.answers)) return incomplete(c);
        const saved = save(c, exam, attempt, sent);
        // The answer to the first try was lost on the way, or the service was first.
        if (saved.status === 'submitted') return c.json(describedAttempt(exam, saved));
        // A page that hands in by itself may not know yet that there is more time.
        const isByPage = sent.is_automatic === true;
        // If the end was moved from 12:00 to 12:10, a page that still hands in at 12:00 gets the
        // running attempt back, with its answers saved. Somebody who hands in by choice isn't held
        // back.
        if (isByPage && Date.now() / 1000 < endOf(exam, saved)) {
          return c.json(describedAttempt(exam, saved));
        }
        const how = { submitted_at: now(), ...(isByPage && { submitted_by: 'page' as const }) };
        return c.json(
          describedAttempt(
            exam,
            store.together(() => handIn(platform, exam, saved, how)),
          ),
        );
      })
      .post('/:exam/attempts/:attempt/proctor-events', async (c) => {
        const { events } = await bodyOf(c);
        const exam = seen(c);
        const { id: attempt_id, user_id, is_trial } = attemptIn(c, exam);
        // Whoever tries out their own exam is not watched.
        const room = is_trial ? 0 : MOST_EVENTS - proctorEvents.count({ attempt_id });
        const list = (Array.isArray(events) ? events : []).filter(isRecord).slice(0, room);
        store.together(() => {
          for (const event of list) {
            // An unknown severity is filed as info, and a long type or message is cut, so neither
            // makes the request fail.
            const severity = textOf(event.severity);
            // How an event was settled is the teacher's to say.
            const { resolution: _resolution, ...payload } = recordOf(event.payload);
            proctorEvents.put({
              id: randomUUID(),
              exam_id: exam.id,
              attempt_id,
              user_id,
              type: textOf(event.type).slice(0, 80),
              severity: (SEVERITIES.includes(severity)
                ? severity
                : 'info') as ProctorEvent['severity'],
              message: textOf(event.message).slice(0, 500),
              payload: requireShortRecord(c, payload),
              created_at: now(),
            });
          }
        });
        return c.json({ created_count: list.length });
      })
      .post('/:exam/attempts/:attempt/wrongbook', async (c) => {
        const { wrongbook_id } = await bodyOf(c);
        const exam = seen(c);
        const attempt = attemptIn(c, exam);
        const notebook = mine(c, notebooks, textOf(wrongbook_id));
        // Filing mistakes would reveal which answers were wrong, so it has to wait until the marks
        // may be seen.
        if (!showsMarks(exam, attempt)) {
          refuse(
            c,
            403,
            '每道题的得分还没有公布，暂时不能保存错题。',
            'The marks of single questions are not out yet, so wrong answers cannot be saved.',
          );
        }
        const { created } = fileMistakes(platform, notebook, mistakesIn(exam, attempt));
        return c.json({ created_count: created.length });
      })
  );

  // Turns the reasons of whyNoStart into answers. The exam page sends the same reason as
  // start_refusal, so a new reason concerns both places.
  function mayStart(c: Context<Visit>, exam: Exam, own: ExamAttempt[]) {
    const reason = whyNoStart(c, exam, own);
    if (reason === 'not_begun') {
      refuse(c, 403, '考试还没有开始。', 'This exam has not started yet.');
    }
    if (reason === 'closed') refuse(c, 410, '考试时间已经结束。', 'This exam is closed.');
    if (reason === 'answers_known') {
      refuse(
        c,
        409,
        '你已经交卷，答案也已公布，不能再考一次。',
        'You have submitted this exam and can see its answers, so you cannot take it again.',
      );
    }
  }

  /**
   * Each page sends what was written there. Of two texts for one question the newer one stays. One that is too long
   * is refused once the others are kept, or cut where nobody can write on. What comes after the paper is in lies
   * beside it.
   */
  function save(c: Context, exam: Exam, attempt: ExamAttempt, sent: Json) {
    const { id, answers, late_answers, status, written_at = {} } = attempt;
    const changes = recordOf(sent.answers);
    const times = recordOf(sent.written_at);
    const at = Date.now() / 1000;
    // From here on nobody can shorten a text any more, so it is cut instead of refused.
    const isLocked = status !== 'in_progress' || at >= endOf(exam, attempt);
    const cut = (text: string) => (isLocked ? shortened('text', text) : text);
    // Goes by the exam's questions and not by what was sent, so texts for unknown ids fall away.
    const texts = exam.questions.flatMap((question) => {
      const text = changes[question.id];
      // A missing or unreadable time counts as now, and one in the future is pulled back to now,
      // or a clock that runs fast would block later texts. With the server at 1000 and a stored
      // text from 950, a claim of 1300 counts as 1000 and wins, while 900 loses. Equal times let
      // the new text in.
      const time = Math.min(at, Number(times[question.id]) || at);
      const isNewer = typeof text === 'string' && time >= (written_at[question.id] ?? 0);
      return isNewer ? [{ id: question.id, text: cut(currentOption(question, text)), time }] : [];
    });
    // A text that is too long leaves its time unrecorded as well, so the stored answer isn't taken
    // for newer than it is.
    const short = texts.filter(({ text }) => isShort('text', text));
    const written = Object.fromEntries(short.map((entry) => [entry.id, entry.text]));
    let saved = attempt;
    if (status === 'in_progress') {
      saved = examAttempts.change(id, {
        answers: { ...answers, ...written },
        written_at: {
          ...written_at,
          ...Object.fromEntries(short.map((entry) => [entry.id, entry.time])),
        },
        updated_at: now(),
      });
    } else {
      // The first late text for a question stays. If "12" was handed in, a late "12" or a blank is
      // ignored, "13" is kept, and "14" after that is ignored.
      const late = Object.entries(written).filter(
        ([question, text]) =>
          text.trim() && text !== answers[question] && !late_answers?.[question],
      );
      if (late.length) {
        const all = { ...late_answers, ...Object.fromEntries(late) };
        saved = examAttempts.change(id, { late_answers: all });
      }
    }
    // Has to stay last: it refuses the request at a text that is too long, and by now the other
    // texts are stored.
    for (const { text } of texts) requireShort(c, 'text', text);
    return saved;
  }
}
