import { randomUUID } from 'node:crypto';
import { type Context, Hono } from 'hono';
import { isSame } from '#base/records.ts';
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
import {
  changeMarks,
  currentOption,
  fileHeldMistakes,
  handIn,
  handInLatePapers,
  reopenPapers,
  tellMarked,
} from '../learning/examAttempts.ts';
import { correctQuestion, examForClass } from '../learning/examCopies.ts';
import {
  questionsFromNotebook,
  readPolicy,
  readExamQuestion,
  readSettings,
  writePaper,
} from '../learning/examPapers.ts';
import { classReport, examReport, proctorReport, versionOf } from '../learning/examReports.ts';
import {
  endOf,
  examsFor,
  isAnswered,
  mayAuthor,
  mayManageExam,
  isInClass,
  maySeeExam,
  mistakesIn,
  marksShownAt,
  offeredOptions,
  showsAnswers,
  showsMarks,
} from '../learning/exams.ts';
import { fileMistakes } from '../learning/mistakes.ts';
import { mine, permitted } from '../people/access.ts';
import type { Platform } from '../platform.ts';
import type { Exam, ExamAttempt, ExamMark, ExamQuestion, ProctorEvent } from '../records.ts';
import { mayManage, whileOpen } from '../school/classrooms.ts';
import { examTask, inOrder, isPending, totalOf, withdrawExam } from '../school/classwork.ts';

const SEVERITIES = ['high', 'warning', 'info'];
const MOST_EVENTS = 2000;

const rowOf = ({ questions: _questions, owner: _owner, copy_of: _original, ...exam }: Exam) => exam;

const sealed = ({ id, type, points }: Pick<ExamQuestion, 'id' | 'type' | 'points'>) => ({
  id,
  type,
  points,
});
const describedQuestion = (stored: ExamQuestion) => {
  const { renamed_options: _texts, updated_at: _time, ...question } = stored;
  return { ...question, options: offeredOptions(stored) };
};

/** What is only guessed so far is for the teacher. */
const describedMark = (
  { reviewed_by: _teacher, is_confirmed: _rule, ...mark }: ExamMark,
  isTeacher: boolean,
) => {
  const { score: _guess, comment: _reason, ...waiting } = mark;
  return isPending(mark) && !isTeacher ? waiting : mark;
};

/** Countdowns run on this time, whatever the clock of a school computer says. */
function describedAttempt(exam: Exam, attempt: ExamAttempt, isTeacher = false) {
  const { marks, is_trial, written_at: _times, holds_mistakes: _held, ...shown } = attempt;
  const hasMarks = isTeacher || is_trial || showsMarks(exam, attempt);
  const marks_at = marksShownAt(exam, attempt);
  return {
    ...shown,
    server_time: Date.now() / 1000,
    // Pages that are older read the questions again.
    exam_updated_at: exam.updated_at,
    ...(attempt.status === 'submitted' && {
      score: totalOf(marks),
      max_score: marks.reduce((sum, { max_score }) => sum + max_score, 0),
      pending_count: marks.filter(isPending).length,
      ...(hasMarks
        ? { result: { items: marks.map((mark) => describedMark(mark, isTeacher)) } }
        : Number.isFinite(marks_at) && { marks_at }),
    }),
  };
}

/** Papers, who sits them, and what came of it. */
export function exams(platform: Platform) {
  const {
    classrooms,
    classroomTasks,
    examAttempts,
    examSnapshots,
    notebooks,
    proctorEvents,
    store,
  } = platform;
  const papers = platform.exams;

  /** Whoever has a paper in an exam that was withdrawn reads why it isn't there. */
  const seen = (c: Context<Visit>) => {
    const exam = papers.get(c.req.param('exam') ?? '');
    if (exam?.status === 'draft' && !manages(c, exam) && ownAttempts(c, exam).length) {
      refuse(
        c,
        410,
        '老师下架了这场考试。你的作答还在，再次发布后可以接着做或查看。',
        'Your teacher has withdrawn this exam. Your answers are kept: go on or look at them once it is published again.',
      );
    }
    return permitted(
      c,
      papers,
      (person, known) => maySeeExam(platform, person, known),
      c.req.param('exam'),
    );
  };
  const managed = (c: Context<Visit>) =>
    permitted(
      c,
      papers,
      (person, exam) => mayManageExam(platform, person, exam),
      c.req.param('exam'),
    );
  const manages = (c: Context<Visit>, exam: Exam) => mayManageExam(platform, c.var.person, exam);
  /** The person's own attempt that the address names. */
  const attemptIn = (c: Context<Visit>, exam: Exam) => {
    const attempt = examAttempts.get(c.req.param('attempt') ?? '');
    return attempt?.exam_id === exam.id && attempt.user_id === c.var.person.id
      ? attempt
      : notFound(c);
  };
  const ownAttempts = (c: Context<Visit>, exam: Exam) =>
    inOrder(examAttempts.all({ exam_id: exam.id, user_id: c.var.person.id }));
  /** What was saved of papers whose time is up counts before anybody reads them. */
  const closed = (exam: Exam, which: Partial<ExamAttempt> = {}) => {
    handInLatePapers(platform, { exam_id: exam.id, ...which });
    return exam;
  };

  const sat = (c: Context<Visit>) => closed(seen(c), { user_id: c.var.person.id });

  /** One exam may be given to several classes. */
  const classOf = ({ classroom_id }: Exam): { classroom_name?: string } => {
    const room = classroom_id && classrooms.get(classroom_id);
    return room ? { classroom_name: room.name } : {};
  };
  const change = (exam: Exam, fields: Partial<Exam>) =>
    papers.change(exam.id, { ...fields, updated_at: now() });
  const create = (c: Context<Visit>, form: Json, questions: Exam['questions']) => {
    const title = requireShort(c, 'title', form.title).trim();
    const classroom_id = textOf(form.classroom_id) || null;
    const created_at = now();
    return papers.put({
      id: randomUUID(),
      owner: c.var.person.id,
      title: title || refuse(c, 400, '请输入考试标题。', 'Please enter an exam title.'),
      description: requireShort(c, 'text', form.description).trim(),
      status: 'draft',
      classroom_id: classroom_id && classFor(c, classroom_id),
      duration_minutes: Math.max(0, Number(form.duration_minutes) || 0),
      settings: readSettings(form),
      questions,
      created_at,
      updated_at: created_at,
    });
  };
  /** A class that the person may set exams for. */
  const classFor = (c: Context<Visit>, id: string) =>
    whileOpen(
      c,
      permitted(c, classrooms, (person, room) => mayManage(platform, person, room), id),
    ).id;
  const author = (c: Context<Visit>) => {
    if (mayAuthor(platform, c.var.person)) return;
    refuse(
      c,
      403,
      '只有管理员和校长可以创建考试。',
      'Only administrators and principals can create exams.',
    );
  };

  function publish(c: Context<Visit>, classroom: string, form: Json) {
    const given = managed(c);
    const classroom_id = classFor(c, classroom);
    if (!given.questions.length) {
      refuse(
        c,
        400,
        '试卷里还没有题目，请先添加题目。',
        'This exam has no questions yet. Add some first.',
      );
    }
    return store.together(() => {
      const exam = examForClass(platform, c.var.person, given, classroom_id);
      const settings = readSettings(form, exam.settings);
      const [from, until] = [Number(settings.starts_at), Number(settings.ends_at)];
      if (from && until && until <= from) {
        refuse(c, 400, '结束时间要晚于开始时间。', 'The end time must be after the start time.');
      }
      // A class must not be given what nobody can sit any more. What it has may end early, or be changed afterwards.
      const isChanged = exam.status === 'published' && form.classroom_id !== undefined;
      if (until && until <= now() && !isChanged) {
        refuse(
          c,
          409,
          '结束时间已经过了，请先改成以后的时间。',
          'The end time has passed. Choose a later one first.',
        );
      }
      const minutes = Number(form.duration_minutes ?? exam.duration_minutes);
      const published = change(exam, {
        status: 'published',
        classroom_id,
        settings,
        ...(minutes >= 0 && { duration_minutes: minutes }),
      });
      reopenPapers(platform, published);
      examTask(platform, c.var.person, published);
      return published;
    });
  }

  return (
    new Hono<Visit>()
      .use(active)
      .get('/', (c) => {
        const all = examsFor(platform, c.var.person);
        const byTitle = Map.groupBy(all, ({ title }) => title);
        return c.json(
          all
            .toSorted((one, other) => other.updated_at - one.updated_at)
            .map((exam) => ({
              ...rowOf(exam),
              ...(byTitle.get(exam.title)!.length > 1 && classOf(exam)),
            })),
        );
      })
      .post('/', async (c) => {
        author(c);
        const form = await bodyOf(c);
        const questions = Array.isArray(form.questions) ? form.questions.filter(isRecord) : [];
        return c.json(
          rowOf(
            create(
              c,
              form,
              questions.map((question) => readExamQuestion(requireShortRecord(c, question))),
            ),
          ),
        );
      })
      .post('/generate', async (c) => {
        author(c);
        const form = await bodyOf(c);
        if (!textOf(form.title).trim()) return incomplete(c);
        return c.json(rowOf(create(c, form, await writePaper(platform, c, form))));
      })

      .get('/:exam', (c) => {
        const exam = closed(seen(c));
        const can_manage = manages(c, exam);
        const own = ownAttempts(c, exam).map((paper) => fileHeldMistakes(platform, exam, paper));
        const isWriting = own.some(({ status }) => status === 'in_progress');
        const hasMarks = own.some(
          (paper) => paper.status === 'submitted' && showsMarks(exam, paper),
        );
        const knows = can_manage || (showsAnswers(exam) && hasMarks && !isWriting);
        const attempts = can_manage ? inOrder(examAttempts.all({ exam_id: exam.id })) : own;
        const start_refusal = can_manage || isWriting ? undefined : whyNoStart(c, exam, own);
        return c.json({
          id: exam.id,
          exam: { ...rowOf(exam), ...(can_manage && classOf(exam)) },
          questions: exam.questions
            .map(describedQuestion)
            .map(({ answer, analysis, ...question }) => {
              // Time begins with the attempt, and so does reading.
              if (!can_manage && !own.length) return sealed(question);
              return knows ? { ...question, answer, analysis } : question;
            }),
          attempts: attempts.map((attempt) => describedAttempt(exam, attempt, can_manage)),
          ...(start_refusal && { start_refusal }),
          security_policy: exam.settings.security_policy,
          can_manage,
          server_time: Date.now() / 1000,
        });
      })
      .patch('/:exam', async (c) => {
        const { title, description, status } = await bodyOf(c);
        const exam = managed(c);
        const name =
          title === undefined ? exam.title : requireShort(c, 'title', title, exam.title).trim();
        if (!name) refuse(c, 400, '请输入考试标题。', 'Please enter an exam title.');
        if (status === 'draft') withdrawExam(platform, exam.id);
        // Unless its class calls the task something else.
        for (const { id } of classroomTasks.all({ resource_id: exam.id, title: exam.title })) {
          classroomTasks.change(id, { title: name });
        }
        return c.json(
          rowOf(
            change(exam, {
              title: name,
              ...(description !== undefined && {
                description: requireShort(c, 'text', description, exam.description).trim(),
              }),
              ...(status === 'draft' && { status }),
            }),
          ),
        );
      })
      .delete('/:exam', (c) => {
        return c.json(papers.delete(managed(c).id));
      })

      .post('/:exam/questions/from-wrongbook', async (c) => {
        const { wrongbook_id, question_count } = await bodyOf(c);
        const exam = managed(c);
        const notebook = mine(c, notebooks, textOf(wrongbook_id));
        const added = questionsFromNotebook(
          platform,
          notebook,
          Number(question_count),
          exam.questions,
        );
        if (!added.length) {
          refuse(
            c,
            422,
            '这个错题本里没有可以导入的新题目。',
            'This wrongbook has no new questions to import.',
          );
        }
        change(exam, { questions: [...exam.questions, ...added] });
        return c.json({ added_count: added.length });
      })
      .patch('/:exam/questions/:question', async (c) => {
        const form = await bodyOf(c);
        const exam = managed(c);
        const known = exam.questions.find(({ id }) => id === c.req.param('question'));
        if (!known) return notFound(c);
        const edited = readExamQuestion(requireShortRecord(c, form, { ...known }), known);
        if (!edited.question) return incomplete(c);
        const others = correctQuestion(platform, c.var.person, exam, known, edited);
        const also_in = others.flatMap((other) => classOf(other).classroom_name ?? []);
        return c.json({ ...describedQuestion(edited), also_in });
      })
      .delete('/:exam/questions/:question', (c) => {
        const exam = managed(c);
        const question = exam.questions.find(({ id }) => id === c.req.param('question'));
        if (!question) return notFound(c);
        if (isAnswered(platform, exam, question)) {
          refuse(
            c,
            409,
            '已经有学生作答这道题，不能删除。',
            'Students have answered this question, so it cannot be deleted.',
          );
        }
        store.together(() => {
          change(exam, { questions: exam.questions.filter((known) => known !== question) });
          for (const { id, marks } of examAttempts.all({ exam_id: exam.id })) {
            const others = marks.filter(({ question_id }) => question_id !== question.id);
            if (others.length < marks.length) examAttempts.change(id, { marks: others });
          }
        });
        return c.json(true);
      })
      .patch('/:exam/security-policy', async (c) => {
        const form = await bodyOf(c);
        const exam = managed(c);
        const security_policy = readPolicy(form, recordOf(exam.settings.security_policy));
        change(exam, { settings: { ...exam.settings, security_policy } });
        return c.json({ settings: security_policy });
      })
      .post('/:exam/publish/:classroom', (c) =>
        c.json(rowOf(publish(c, c.req.param('classroom'), {}))),
      )
      .post('/:exam/publish', async (c) => {
        const form = await bodyOf(c);
        return c.json(rowOf(publish(c, textOf(form.classroom_id), form)));
      })

      .post('/:exam/attempts', (c) => {
        const exam = sat(c);
        const own = ownAttempts(c, exam);
        // Two windows that start at once sit the same paper.
        const running = own.find(({ status }) => status === 'in_progress');
        if (running) return c.json(describedAttempt(exam, running));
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

      .get('/:exam/report', (c) => {
        const exam = closed(seen(c));
        const own = ownAttempts(c, exam).filter(({ status }) => status === 'submitted');
        if (!own.length && !manages(c, exam)) {
          refuse(c, 403, '交卷以后才能看报告。', 'You can see the report once you have submitted.');
        }
        const report = examReport(platform, exam);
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
        if (event?.exam_id !== exam.id) return notFound(c);
        if (status !== 'reviewed' && status !== 'ignored') return incomplete(c);
        const resolution = { status, comment: requireShort(c, 'text', comment).trim() };
        return c.json(
          proctorEvents.change(event.id, { payload: { ...event.payload, resolution } }),
        );
      })
      .post('/:exam/answers/:answer/review', async (c) => {
        const { score, comment, version } = await bodyOf(c);
        const exam = managed(c);
        const [attemptId, ...rest] = c.req.param('answer').split('.');
        const attempt = examAttempts.get(attemptId);
        const mark = attempt?.marks.find(({ question_id }) => question_id === rest.join('.'));
        if (!attempt || attempt.exam_id !== exam.id || !mark) return notFound(c);
        const given = Number(score);
        if (!(given >= 0 && given <= mark.max_score)) {
          refuse(
            c,
            400,
            `得分要在 0 到 ${mark.max_score} 之间。`,
            `The score must be between 0 and ${mark.max_score}.`,
          );
        }
        const text = requireShort(c, 'text', comment).trim();
        const isByKey = mark.review_status !== 'reviewed' || mark.is_confirmed;
        const isUntouched = given === mark.score && (!text || text === mark.comment);
        const reviewed = {
          ...mark,
          score: given,
          comment: text,
          review_status: 'reviewed' as const,
          reviewed_by: c.var.person.id,
          is_confirmed: (isByKey && isUntouched) || undefined,
        };
        if (version !== undefined && version !== versionOf(mark)) {
          // Unless this is the same once more, because its answer was lost.
          if (versionOf(reviewed) !== versionOf(mark)) markedMeanwhile(c, mark);
        }
        const marks = attempt.marks.map((known) => (known === mark ? reviewed : known));
        store.together(() => {
          changeMarks(platform, exam, attempt, marks);
          const isNew = versionOf(reviewed) !== versionOf(mark);
          if (isNew && showsMarks(exam, attempt)) tellMarked(platform, exam, { ...attempt, marks });
        });
        return c.json({ ...describedMark(reviewed, true), version: versionOf(reviewed) });
      })
  );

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

  /** Why somebody can't begin an exam now, if they can't. Who has left the class only reads what they have written. */
  function whyNoStart(c: Context<Visit>, exam: Exam, own: ExamAttempt[]) {
    const { starts_at, ends_at } = exam.settings;
    if (Number(starts_at) > now()) return 'not_begun';
    const isArchived = classrooms.get(exam.classroom_id ?? '')?.archived;
    const isOver = isArchived || (Number(ends_at) && Number(ends_at) <= now());
    if (isOver || !isInClass(platform, c.var.person, exam)) return 'closed';
    return showsAnswers(exam) && own.length ? 'answers_known' : undefined;
  }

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
    const isLocked = status !== 'in_progress' || at >= endOf(exam, attempt);
    const cut = (text: string) => (isLocked ? shortened('text', text) : text);
    const texts = exam.questions.flatMap((question) => {
      const text = changes[question.id];
      const time = Math.min(at, Number(times[question.id]) || at);
      const isNewer = typeof text === 'string' && time >= (written_at[question.id] ?? 0);
      return isNewer ? [{ id: question.id, text: cut(currentOption(question, text)), time }] : [];
    });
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
      const late = Object.entries(written).filter(
        ([question, text]) =>
          text.trim() && text !== answers[question] && !late_answers?.[question],
      );
      if (late.length) {
        const all = { ...late_answers, ...Object.fromEntries(late) };
        saved = examAttempts.change(id, { late_answers: all });
      }
    }
    for (const { text } of texts) requireShort(c, 'text', text);
    return saved;
  }
}
