/*
 * Makes exams, edits their questions, gives them to classes and decides how much of a paper a
 * reader gets to see. An exam begins as a draft from create; publish then finds the exam for the
 * class, sets its times and status, and passes the changed record on to the papers and the class
 * task. Edits go through change, which stamps updated_at, and the list is sorted by that. The
 * routes for sittings and reports are mounted at the end under the same paths.
 */
import { randomUUID } from 'node:crypto';
import { type Context, Hono } from 'hono';
import {
  active,
  bodyOf,
  incomplete,
  isRecord,
  type Json,
  notFound,
  now,
  recordOf,
  refuse,
  requireShort,
  requireShortRecord,
  textOf,
  type Visit,
} from '../base/http.ts';
import { fileHeldMistakes, reopenPapers } from '../learning/examAttempts.ts';
import { correctQuestion, examForClass } from '../learning/examCopies.ts';
import { describedAttempt, examDoors } from '../learning/examDoors.ts';
import {
  questionsFromNotebook,
  readPolicy,
  readExamQuestion,
  readSettings,
  writePaper,
} from '../learning/examPapers.ts';
import {
  examsFor,
  isAnswered,
  mayAuthor,
  offeredOptions,
  showsAnswers,
  showsMarks,
} from '../learning/exams.ts';
import { mine, permitted } from '../people/access.ts';
import type { Platform } from '../platform.ts';
import type { Exam, ExamQuestion } from '../records.ts';
import { mayManage, whileOpen } from '../school/classrooms.ts';
import { examTask, inOrder, withdrawExam } from '../school/classwork.ts';
import { examReports } from './examReports.ts';
import { examSittings } from './examSittings.ts';

/**
 * Questions carry their answers, and rows also go to people who may not know them, so an exam must
 * not be sent without passing through here.
 */
const rowOf = ({ questions: _questions, owner: _owner, copy_of: _original, ...exam }: Exam) => exam;

/**
 * Picks fields instead of removing them, so that a field added to questions later doesn't show
 * before the start.
 */
const sealed = ({ id, type, points }: Pick<ExamQuestion, 'id' | 'type' | 'points'>) => ({
  id,
  type,
  points,
});
/**
 * The answer and analysis are still in the result; whoever sends it to a pupil has to take them
 * out. offeredOptions needs the stored question, with the fields that are dropped here.
 */
const describedQuestion = (stored: ExamQuestion) => {
  const { renamed_options: _texts, updated_at: _time, ...question } = stored;
  return { ...question, options: offeredOptions(stored) };
};

/** Papers: who makes them, and which class has them. */
export function exams(platform: Platform) {
  const { classrooms, classroomTasks, examAttempts, notebooks, store } = platform;
  const papers = platform.exams;
  const { seen, managed, manages, ownAttempts, closed, whyNoStart } = examDoors(platform);

  /** One exam may be given to several classes. */
  const classOf = ({ classroom_id }: Exam): { classroom_name?: string } => {
    // Gives an empty object when the exam has no class or the class can't be found, so the result
    // can be spread into a reply.
    const room = classroom_id && classrooms.get(classroom_id);
    return room ? { classroom_name: room.name } : {};
  };
  const change = (exam: Exam, fields: Partial<Exam>) =>
    papers.change(exam.id, { ...fields, updated_at: now() });
  // Naming a class here doesn't give it the exam: the status is draft until publish. A duration
  // that is negative or no number becomes 0, so "45" gives 45, while "-5" and "abc" give 0. The
  // title is checked after trimming, so blanks alone don't pass.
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
  // Guards the making of new exams. Routes for an existing exam ask managed instead.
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
    // The exam in the address is not necessarily the one that gets published: examForClass decides
    // which exam the class receives, and from there on the code works with that one.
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
      // A bound that isn't set comes out as 0 or NaN, and both skip the checks below. With both
      // set, an end equal to the start is refused as well.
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
      // Without a duration in the form the exam keeps its own. A negative one or NaN fails the
      // comparison below and changes nothing, while 0 is accepted.
      const minutes = Number(form.duration_minutes ?? exam.duration_minutes);
      const published = change(exam, {
        status: 'published',
        classroom_id,
        settings,
        ...(minutes >= 0 && { duration_minutes: minutes }),
      });
      // Both calls need the record as changed, with its new times and class, so they follow the
      // change and don't get exam.
      reopenPapers(platform, published);
      examTask(platform, c.var.person, published);
      return published;
    });
  }

  return new Hono<Visit>()
    .use(active)
    .get('/', (c) => {
      const all = examsFor(platform, c.var.person);
      // The class is named only where this person's list has the same title more than once, as
      // when one exam went to two classes.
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
      // Entries that aren't records are dropped. A draft may have no questions, as publish checks
      // for them.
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
      // create would refuse an empty title too, but only after writePaper had done its work.
      if (!textOf(form.title).trim()) return incomplete(c);
      return c.json(rowOf(create(c, form, await writePaper(platform, c, form))));
    })

    .get('/:exam', (c) => {
      const exam = closed(seen(c));
      const can_manage = manages(c, exam);
      // The papers that fileHeldMistakes hands back are used from here on, not the ones that went
      // in.
      const own = ownAttempts(c, exam).map((paper) => fileHeldMistakes(platform, exam, paper));
      const isWriting = own.some(({ status }) => status === 'in_progress');
      const hasMarks = own.some((paper) => paper.status === 'submitted' && showsMarks(exam, paper));
      // A pupil needs three things: the exam shows its answers, a submitted paper has its marks
      // out, and no attempt is running. Without the last, somebody on a second try could read the
      // answers while writing.
      const knows = can_manage || (showsAnswers(exam) && hasMarks && !isWriting);
      const attempts = can_manage ? inOrder(examAttempts.all({ exam_id: exam.id })) : own;
      // Left out for managers and for a running attempt, as neither has to pass mayStart to get a
      // paper.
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
      // A missing title keeps the old one, while an empty one is refused.
      const name =
        title === undefined ? exam.title : requireShort(c, 'title', title, exam.title).trim();
      if (!name) refuse(c, 400, '请输入考试标题。', 'Please enter an exam title.');
      // Draft is the one status taken here; any other is ignored, as publishing has checks of its
      // own.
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
      // Nothing has been changed yet at this point, so the exam stays as it was.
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
      // The correction may reach other exams too. Their class names go into also_in, and an exam
      // without a class adds nothing there.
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
        // A question that nobody answered can still have marks on papers. They go along with it,
        // or they would point to a question that is gone; papers without such a mark aren't
        // written.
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
      // The stored policy is the base for reading the form, and the result replaces
      // security_policy alone, so times and other settings stay.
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
    .route('/', examSittings(platform))
    .route('/', examReports(platform));
}
