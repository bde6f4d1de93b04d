/*
 * Drives the exam routes as students, teacher, parent and admin against one started service, and
 * checks what each may see at each stage of a paper. Where a state can't be reached quickly
 * through a route, such as a time that has run out, the tests write it into `platform` directly.
 * All tests share that service and run in the order they stand in, so later ones find the
 * attempts, releases and corrections of earlier ones. The last test deletes the class yunshan-8-3,
 * so whatever needs that class has to stand above it.
 */
import { expect, test } from 'vitest';
import type { Json } from './base/http.ts';
import { renewFullMarks } from './learning/examAttempts.ts';
import { markPaper } from './learning/exams.ts';
import type { ExamMark } from './records.ts';
import { fullMarksOf, totalOf } from './school/classwork.ts';
import { startService } from './testService.ts';

const { as, platform, signIn } = await startService();
const student = as(await signIn('student'));
const other = as(await signIn('renew'));
const teacher = as(await signIn('teacher'));
const parent = as(await signIn('parent'));
const EXAM = '/learning/exams/exam-buoyancy';

/**
 * Holds just the fields read here. `score` and `result` are optional because what a student gets
 * depends on the stage of the paper: `result` is missing while marks of single questions are held
 * back.
 */
interface Attempt {
  id: string;
  status: string;
  answers: Record<string, string>;
  score?: number;
  result?: { items: ExamMark[] };
}
/**
 * Questions stay loose `Json`, as their fields differ by who asks and when: a student sees neither
 * text nor key at first, then the text, then both.
 */
interface Detail {
  questions: Json[];
  attempts: Attempt[];
  can_manage: boolean;
}

test('a paper is read once its time has begun, its answers once it is handed in', async () => {
  const sealed = await student.read<Detail>('GET', EXAM);
  // The number of questions is known before the start, their text isn't. The teacher gets even the
  // answers at the same moment.
  expect(sealed.questions).toHaveLength(12);
  expect(sealed.questions[0]).not.toHaveProperty('question');
  expect((await teacher.read<Detail>('GET', EXAM)).questions[0]).toHaveProperty('answer');

  const { id } = await student.read<Attempt>('POST', `${EXAM}/attempts`);
  // A second window gets the same paper.
  expect(await student.read('POST', `${EXAM}/attempts`)).toMatchObject({ id });
  const [question] = (await student.read<Detail>('GET', EXAM)).questions;
  expect(question).toHaveProperty('options');
  expect(question).not.toHaveProperty('answer');

  // What another page wrote stays, and an old text that arrives late changes nothing.
  const path = `${EXAM}/attempts/${id}`;
  // Times are in seconds. The text for q1 that arrives second was written 60 seconds ago, the
  // stored one 2 seconds ago, so the stored one wins. q2 comes without a time but has no rival and
  // is taken. `stranger` is no question of this paper and is dropped.
  const at = Date.now() / 1000;
  const save = (answers: Json, written_at = {}) =>
    student.read<Attempt>('POST', `${path}/autosave`, { answers, written_at });
  await save({ 'buoyancy-q1': '底部与河床紧密结合的桥墩' }, { 'buoyancy-q1': at - 2 });
  const late = { 'buoyancy-q1': '在水中下沉的石块', 'buoyancy-q2': '$1:3$', stranger: 'x' };
  expect((await save(late, { 'buoyancy-q1': at - 60 })).answers).toEqual({
    'buoyancy-q1': '底部与河床紧密结合的桥墩',
    'buoyancy-q2': '$1:3$',
  });
  // To another student the attempt looks as if it didn't exist, hence 404 and not 403.
  expect((await other.send('POST', `${path}/autosave`, { answers: {} })).status).toBe(404);

  // Handing in sends no answers of its own, so the paper is marked from what the autosaves have
  // stored.
  const submit = () => student.read<Attempt>('POST', `${path}/submit`, { answers: {} });
  const paper = await submit();
  // q1 is right and brings the 8 points; q2 is wrong and q3 was left empty, as the comments below
  // tell in the same order.
  expect(paper).toMatchObject({ status: 'submitted', score: 8 });
  expect(paper.result!.items.slice(0, 3).map(({ comment }) => comment)).toEqual([
    '答案匹配',
    '选项不匹配',
    '未作答',
  ]);
  // Whoever didn't hear that it was taken asks again.
  expect(await submit()).toMatchObject({ id, score: 8 });
  // Once handed in, the paper takes no more answers, its key is open, and a second attempt is
  // refused.
  expect((await student.send('POST', `${path}/autosave`, { answers: {} })).status).toBe(409);
  expect((await student.read<Detail>('GET', EXAM)).questions[0]).toHaveProperty('answer');
  expect((await student.send('POST', `${EXAM}/attempts`)).status).toBe(409);

  // What went wrong has filed itself, once.
  const filed = platform.mistakes
    .all({ owner: 'student' })
    .filter(({ meta }) => meta.attempt_id === id);
  expect(filed.length).toBeGreaterThan(5);
  const [{ id: book }] = await student.read<{ id: string }[]>('GET', '/corrections');
  // Asking for the mistakes by hand goes through the same filing and finds them all there, so it
  // creates none.
  expect(await student.read('POST', `${path}/wrongbook`, { wrongbook_id: book })).toEqual({
    created_count: 0,
  });
});

test('each role sees and does its own', async () => {
  const exams = async (who: typeof student) =>
    (await who.read<{ id: string }[]>('GET', '/learning/exams')).map(({ id }) => id);
  // True as long as exam-linear isn't published, which a test further down does.
  expect(await exams(student)).not.toContain('exam-linear');
  expect(await exams(teacher)).toContain('exam-linear');
  expect(await exams(parent)).toEqual([]);

  const doors = [
    ['GET', `${EXAM}/class-report`],
    ['PATCH', EXAM, { title: 'x' }],
    ['DELETE', EXAM],
    ['POST', `${EXAM}/publish/yunshan-8-3`],
    ['PATCH', `${EXAM}/proctor-events/proctor-1`, { status: 'ignored' }],
  ] as const;
  for (const [method, path, body] of doors) {
    // The path stands on both sides of the comparison so that a failure names the door that was
    // open.
    expect([path, (await student.send(method, path, body)).status]).toEqual([path, 404]);
  }
  const paper = { title: '小测', questions: [], duration_minutes: 10 };
  // A teacher may run exams but not make them; the tests below that need a new one sign in as
  // admin.
  expect((await teacher.send('POST', '/learning/exams', paper)).status).toBe(403);
});

test('a teacher who tries an exam out is nobody to watch', async () => {
  // Begins a paper or goes on with an open one, reports one event on it, and returns the total
  // that the teacher's report then shows.
  const count = async (who: typeof student) => {
    const { id } = await who.read<Attempt>('POST', `${EXAM}/attempts`);
    const events = [{ type: 'fullscreen_exit', severity: 'high' }];
    await who.send('POST', `${EXAM}/attempts/${id}/proctor-events`, { events });
    const report = await teacher.read<{ summary: Json }>('GET', `${EXAM}/proctor-report`);
    return Number(report.summary.event_count);
  };
  // This first call reports an event as well, so the next line shows that a further one by the
  // teacher adds nothing. The student's call after it shows that events are counted at all.
  const before = await count(teacher);
  expect(await count(teacher)).toBe(before);
  expect(await count(other)).toBe(before + 1);
});

test('a paper whose page sleeps through the end is handed in, and goes on when there is more time', async () => {
  // The test above began this paper and left it open, so the same attempt comes back.
  const { id } = await other.read<Attempt>('POST', `${EXAM}/attempts`);
  const path = `${EXAM}/attempts/${id}`;
  const save = (answers: Json) => other.send('POST', `${path}/autosave`, { answers });
  await save({ 'buoyancy-q1': '在水中下沉的石块', 'buoyancy-q8': '6' });
  const { settings } = platform.exams.get('exam-buoyancy')!;
  // Moves the end of the exam into the past by the given seconds. `settings` was read once before,
  // so each call replaces the end and leaves the rest as it was at first.
  const end = (seconds: number) => {
    const ends_at = Math.floor(Date.now() / 1000) - seconds;
    platform.exams.change('exam-buoyancy', { settings: { ...settings, ends_at } });
    return ends_at;
  };
  // Once the time is up, nobody can make an answer shorter.
  const long = { 'buoyancy-q12': '5'.repeat(20_001) };
  // While there is time, a text over 20 000 characters is refused so that its writer can shorten
  // it. After the end it is cut to 20 000 instead of being lost.
  expect((await save(long)).status).toBe(413);
  // A second after the end, saves are still taken; 300 seconds after it, further down, they are
  // not. Both values have to stay on their own side of that allowance.
  end(1);
  expect((await save(long)).status).toBe(200);
  expect(platform.examAttempts.get(id)!.answers['buoyancy-q12']).toHaveLength(20_000);
  const ends_at = end(300);
  const filed = () =>
    platform.mistakes.all({ owner: 'renew' }).some(({ meta }) => meta.attempt_id === id);

  // Nobody has sent a submit. The paper counts as handed in by the service, at the moment the exam
  // ended and not when it was read.
  const [paper] = (await other.read<Detail>('GET', EXAM)).attempts;
  expect(paper).toMatchObject({
    status: 'submitted',
    submitted_by: 'service',
    score: 8,
    submitted_at: ends_at,
  });
  // Whoever may still be given more time learns nothing of the answers.
  expect(paper).toMatchObject({ marks_at: ends_at + 86_400 });
  // Until `marks_at`, a day of 86 400 seconds after the end, the total is shown but not the marks
  // of single questions, the key or the entries in the notebook.
  expect(paper).not.toHaveProperty('result');
  expect((await other.read<Detail>('GET', EXAM)).questions[0]).not.toHaveProperty('answer');
  expect(filed()).toBe(false);
  expect((await save({ 'buoyancy-q9': '5' })).status).toBe(409);
  // Too late comes before too long: the same text that got 413 in time gets 409 now.
  expect((await save({ 'buoyancy-q9': '5'.repeat(20_001) })).status).toBe(409);
  // The refused answer is kept apart in `late_answers` and earns nothing yet, so the score stays
  // 8. The overlong text sent after it hasn't taken its place.
  const late = { status: 'submitted', score: 8, late_answers: { 'buoyancy-q9': '5' } };
  expect(await other.read('POST', `${path}/submit`, { answers: {} })).toMatchObject(late);

  // Publishing without a new end would release an exam that is already over, so it is refused.
  expect((await teacher.send('POST', `${EXAM}/publish/yunshan-8-3`)).status).toBe(409);
  // The old end is 300 seconds ago, so 900 seconds more leave the class about 600 from now. The
  // paper opens again and its late answer moves in among the others.
  await teacher.read('POST', `${EXAM}/publish`, {
    classroom_id: 'yunshan-8-3',
    ends_at: ends_at + 900,
  });
  const [reopened] = (await other.read<Detail>('GET', EXAM)).attempts;
  expect(reopened).toMatchObject({ status: 'in_progress', answers: { 'buoyancy-q9': '5' } });
  // q8 brought 8 points before; the late answer to q9 now counts and brings 8 more. With the paper
  // handed in by its writer, the mistakes are filed.
  expect(await other.read('POST', `${path}/submit`, { answers: {} })).toMatchObject({ score: 16 });
  expect(filed()).toBe(true);

  // Whoever has seen the marks of a paper doesn't go on with it.
  platform.examAttempts.change(id, { submitted_by: 'service', submitted_at: ends_at - 90_000 });
  // The paper now looks handed in 90 000 seconds before the old end, which is past the 86 400 for
  // which marks are held back. This read therefore shows them, and the later end set next must not
  // reopen the paper.
  await other.read('GET', EXAM);
  await teacher.read('POST', `${EXAM}/publish`, {
    classroom_id: 'yunshan-8-3',
    ends_at: ends_at + 1800,
  });
  expect(platform.examAttempts.get(id)!.status).toBe('submitted');
});

test('a question put right changes the marks of papers, but not those given by hand', async () => {
  const admin = as(await signIn('admin'));
  // All three keys are wrong: $2(x+1)$ is 2x+2, 3+1 is 4 and 3-1 is 2. A student who answers
  // rightly therefore gets 0 until the keys are corrected.
  const questions = [
    {
      type: 'choice',
      question: '$2(x+1)=$',
      options: ['2x+1', '2x+2', '2x'],
      answer: '2x+1',
      points: 5,
    },
    { type: 'blank', question: '$3+1=$', answer: '5', points: 5 },
    { type: 'blank', question: '$3-1=$', answer: '3', points: 5 },
  ];
  const form = { title: '改正', duration_minutes: 30, classroom_id: 'yunshan-8-3', questions };
  const { id: exam } = await admin.read<{ id: string }>('POST', '/learning/exams', form);
  const path = `/learning/exams/${exam}`;
  await teacher.read('POST', `${path}/publish/yunshan-8-3`);
  const [choice, sum, difference] = (await teacher.read<Detail>('GET', path)).questions.map(
    ({ id }) => String(id),
  );
  const correct = (id: string, changes: Json) =>
    teacher.read('PATCH', `${path}/questions/${id}`, changes);

  const { id } = await student.read<Attempt>('POST', `${path}/attempts`);
  const answer = (answers: Json, step = 'autosave') =>
    student.read<Attempt>('POST', `${path}/attempts/${id}/${step}`, { answers });
  await answer({ [choice]: '2x+2' });
  // The typo is mended while the class writes, and a page that is still open sends the old text.
  await correct(choice, { options: ['1+2x', '2+2x', '2x'] });
  // The stored answer follows its option by place: '2x+2' was the second option, which now reads
  // '2+2x'. Without that, a mended typo would leave an answer that matches no option.
  expect((await answer({ [sum]: '4' })).answers[choice]).toBe('2+2x');
  // The choice goes in with its old wording once more and has to be translated again on submit.
  const written = { [choice]: '2x+2', [sum]: '4', [difference]: '2' };
  expect(await answer(written, 'submit')).toMatchObject({
    score: 0,
    answers: { [choice]: '2+2x' },
  });

  // `version` names the state of the mark that the reviewer has looked at. It can be left out, as
  // it is for `sum` below.
  const review = (question: string, score: number, version?: string, who = teacher) =>
    who.send('POST', `${path}/answers/${id}.${question}/review`, { score, comment: '', version });
  const queue = async () =>
    (
      await teacher.read<{
        review_queue: { answer_id: string; version: string; status: string }[];
      }>('GET', `${path}/class-report`)
    ).review_queue;
  // Read before any review, so this version stands for the mark given by the key. It is used three
  // times below, by then out of date.
  const row = (await queue()).find(({ answer_id }) => answer_id === `${id}.${difference}`)!;
  expect(row.status).toBe('marked');
  expect((await review(difference, 3, row.version)).status).toBe(200);
  // Sent again, it is the same; from a colleague who has seen none of it, it isn't.
  expect((await review(difference, 3, row.version)).status).toBe(200);
  // Whoever only confirms what the key says is still right once that is corrected.
  expect((await review(sum, 0)).status).toBe(200);
  // The admin's page still shows the mark from before the teacher's 3 points. Its 1 point would
  // overwrite them unseen, so it is refused, and the message names the 3 that are there.
  const refused = await review(difference, 1, row.version, admin);
  expect([refused.status, await refused.text()]).toEqual([409, expect.stringMatching(/3 分/)]);

  // Titles of the notices that lead to this exam; others the student may have are left out.
  const told = async () => {
    const { items } = await student.read<{ items: Json[] }>('GET', '/engagement/notifications');
    return items.flatMap(({ link, title }) => (link === `/exam?exam=${exam}` ? [title] : []));
  };
  // Three reviews were accepted so far, and they make one notice between them.
  expect(await told()).toEqual(['试卷批改好了：改正']);
  // Nobody is led to what they can't open.
  await teacher.read('PATCH', path, { title: '订正', status: 'draft' });
  expect(await told()).toEqual([]);
  await teacher.read('POST', `${path}/publish/yunshan-8-3`);
  // The notice is back with the release, and under the title the exam has now, not the one it had
  // when the marks were given.
  expect(await told()).toEqual(['试卷批改好了：订正']);
  // Nor does a notice of an earlier release go missing.
  platform.notices.change(`marked-${id}`, { exam_id: undefined });
  expect(await told()).toEqual(['试卷批改好了：订正']);

  const filed = () =>
    platform.mistakes.all({ owner: 'student' }).filter(({ meta }) => meta.attempt_id === id);
  const mistakes = () => filed().length;
  // The answer with 3 of 5 points is filed like the two with none: anything short of full marks is
  // a mistake.
  expect(mistakes()).toBe(3);
  // The student adds a remark to this entry, so that the corrections below have something of the
  // owner's to preserve.
  const own = filed().find(({ meta }) => meta.question_id === difference)!;
  const data = { ...own.data, analysis: '我看错了符号' };
  await student.read('PUT', `/corrections/item/${own.id}`, { data });
  await correct(choice, { answer: '2+2x' });
  await correct(sum, { answer: '4' });
  await correct(difference, { answer: '2' });
  const [paper] = (await student.read<Detail>('GET', path)).attempts;
  // The first two follow the corrected keys to 5 points. `sum` does so although a teacher had
  // confirmed its 0, since that agreed with the key. The 3 given by hand differed from the key's
  // mark and stays.
  expect(paper.result!.items.map(({ score }) => score)).toEqual([5, 5, 3]);
  // The two answers that turned out right are taken out of the notebook again; the one with 3 of 5
  // points remains.
  expect(mistakes()).toBe(1);
  // The notebook follows what was corrected, and keeps what its owner has written.
  await correct(difference, { question: '$3-1=?$' });
  expect(filed()[0].data).toMatchObject({
    question: '$3-1=?$',
    correct_answer: '2',
    analysis: '我看错了符号',
  });

  // What was mastered since has not gone wrong again when its question counts once more.
  const reviewed_at = Date.now() / 1000 + 1;
  // `reviewed_at` lies a second ahead, so the mastering is later than the filing whatever the
  // clock's rounding.
  platform.mistakes.change(own.id, { review: { status: 'mastered', due_at: null, reviewed_at } });
  // Worth 0 points, the question is cancelled; the next line lets it count again. A mistake simply
  // filed anew at that point would lose its status.
  await correct(difference, { points: 0 });
  await correct(difference, { points: 3.33 });
  expect(filed()[0].review!.status).toBe('mastered');
  // Teachers read that as "3.3".
  await review(difference, 3.3);
  const [marked] = (await student.read<Detail>('GET', path)).attempts;
  // 3.3 is 3.33 rounded to one decimal, so it is taken as full marks. Kept as typed, it would
  // leave the answer 0.03 short and still a mistake.
  expect(marked.result!.items.at(-1)).toMatchObject({ score: 3.33, max_score: 3.33 });
});

// `given` is out of the first of `points`; the others are what the question is worth afterwards. 7
// of 10 becomes 3.5 of 5, and 7 again once it is worth 10. The row with 0 is the hard one: 0 of 0
// no longer tells the share, so the marks must carry along what was given. 2.25 shows that an
// unchanged worth rounds nothing.
test.each([
  { given: 2.25, points: [4.5, 4.5], left: 2.25 },
  { given: 7, points: [10, 5], left: 3.5 },
  { given: 7, points: [10, 5, 10], left: 7 },
  { given: 7, points: [10, 0, 10], left: 7 },
  { given: 10, points: [10, 3.33], left: 3.33 },
])('of points $points, $given given by hand are $left in the end', ({ given, points, left }) => {
  const exam = platform.exams.get('exam-buoyancy')!;
  const [question] = exam.questions;
  const { id: question_id } = question;
  const stored: ExamMark = {
    question_id,
    answer: '浮力',
    score: given,
    max_score: points[0],
    comment: '',
    review_status: 'reviewed',
  };
  // Each round gets the marks of the round before, as a series of corrections would. The answer
  // stays the same, so any change in the score comes from the points.
  const marks = points.reduce(
    (known, worth) =>
      markPaper(
        { ...exam, questions: [{ ...question, points: worth }] },
        { [question_id]: '浮力' },
        known,
      ),
    [stored],
  );
  expect(marks).toMatchObject([{ score: left, max_score: points.at(-1) }]);
});

test('right answers get all of 1.67 points, together no more than there are, and those of earlier releases, too', () => {
  const exam = platform.exams.get('exam-buoyancy')!;
  const [first] = exam.questions;
  // Sixty copies of one question under the ids '0' to '59', worth 60 × 1.67 = 100.2 together.
  const questions = Array.from({ length: 60 }, (_, id) => ({
    ...first,
    id: String(id),
    points: 1.67,
  }));
  const answers = Object.fromEntries(questions.map(({ id }) => [id, first.answer]));
  const marks = markPaper({ ...exam, questions }, answers);
  // `toEqual` is exact, and adding 1.67 sixty times in floating point can leave a tiny remainder,
  // so both sums have to come out rounded.
  expect([totalOf(marks), fullMarksOf(marks)]).toEqual([100.2, 100.2]);

  const id = 'uneven';
  platform.exams.put({ ...exam, id, questions });
  // Borrowed for the fields an attempt needs; its id, exam and marks are replaced before it is
  // stored.
  const [paper] = platform.examAttempts.all({ exam_id: 'exam-pythagoras' });
  // 1.7 is 1.67 rounded to one decimal and more than the question is worth: sixty of them make 102
  // out of 100.2. `renewFullMarks` has to bring each back to exactly 1.67.
  const cut = marks.map((mark) => ({ ...mark, score: 1.7 }));
  platform.examAttempts.put({ ...paper, id, exam_id: id, marks: cut });
  renewFullMarks(platform);
  expect(platform.examAttempts.get(id)!.marks).toEqual(marks);
  // Removed so that the tests below don't meet a second exam with this title.
  platform.exams.delete(id);
});

test('where answers are hidden, so are the marks of single questions until the exam has ended', async () => {
  const path = '/learning/exams/exam-linear';
  // `fields` is spread last and so wins over the two values above it. Answers stay hidden in every
  // release made here.
  const publish = (fields: Json) =>
    teacher.read<{ id: string }>('POST', `${path}/publish`, {
      classroom_id: 'yunshan-8-3',
      show_answer_after_submit: false,
      ...fields,
    });
  // What nobody could sit any more isn't given to a class.
  await expect(publish({ starts_at: null, ends_at: 1 })).rejects.toThrow();
  // With no end set, the exam stays open, and so the details stay hidden until an end is named
  // further down.
  await publish({ starts_at: null, ends_at: null });
  const { questions } = platform.exams.get('exam-linear')!;
  const weakPoints = async () =>
    (await student.read<{ dashboard: Json }>('GET', '/learning/classrooms/yunshan-8-3')).dashboard
      .top_weak_points;
  const before = await weakPoints();
  const sit = async (answers: Json) => {
    const { id } = await student.read<Attempt>('POST', `${path}/attempts`);
    return student.read<Attempt>('POST', `${path}/attempts/${id}/submit`, { answers });
  };
  const paper = await sit({ [questions[0].id]: questions[0].answer });
  expect(paper.score).toBe(questions[0].points);
  // The total may be seen at once, since it doesn't say which questions went wrong.
  expect(paper).not.toHaveProperty('result');
  expect(await student.read('GET', `${path}/report`)).toMatchObject({
    question_stats: [],
    weak_points: [],
  });
  // If the list for the class moved after this paper, the student could read from it what went
  // wrong.
  expect(await weakPoints()).toEqual(before);
  const wrongbook = `${path}/attempts/${paper.id}/wrongbook`;
  const [{ id: wrongbook_id }] = await student.read<{ id: string }[]>('GET', '/corrections');
  // Filing the mistakes would give them away just as well, so the student's own request for it is
  // refused, too.
  expect((await student.send('POST', wrongbook, { wrongbook_id })).status).toBe(403);

  // No second paper takes the first one's place that is blank, or that nobody has handed in.
  await sit({});
  const { id: second } = await student.read<Attempt>('POST', `${path}/attempts`);
  // Stands for a page that hands the paper in when its time runs out, without anyone pressing the
  // button.
  const byItself = () =>
    student.read<Attempt>('POST', `${path}/attempts/${second}/submit`, {
      answers: { [questions[0].id]: '?' },
      is_automatic: true,
    });
  // The paper has just begun, so its time can't be up and the automatic submit leaves it open.
  // With a start moved far into the past, the same request is accepted.
  expect(await byItself()).toMatchObject({ status: 'in_progress' });
  platform.examAttempts.change(second, { started_at: 1 });
  expect(await byItself()).toMatchObject({ status: 'submitted', score: 0 });
  // Now this paper has the latest start of the three. The first one, with its points, must still
  // lead the list and count in the class report.
  platform.examAttempts.change(second, { started_at: Date.now() });
  expect((await student.read<Detail>('GET', path)).attempts[0].id).toBe(paper.id);
  const report = await teacher.read<{ students: Json[] }>('GET', `${path}/class-report`);
  expect(report.students).toContainEqual(
    expect.objectContaining({ id: 'student', score: paper.score }),
  );

  // What came of it is told when it is over, and the mistakes are in the notebook whoever looks at the exam.
  const known = async () => {
    const { items } = await student.read<{ items: Json[] }>('GET', '/engagement/notifications');
    const filed = platform.mistakes.all({ owner: 'student' });
    return [
      items.some(({ link }) => link === '/exam?exam=exam-linear'),
      filed.some(({ meta }) => meta.attempt_id === paper.id),
    ];
  };
  const review = `${path}/answers/${paper.id}.${questions[1].id}/review`;
  await teacher.read('POST', review, { score: 0, comment: '再想想' });
  // Even a review by the teacher gives no notice while the exam is open.
  expect(await known()).toEqual([false, false]);
  // The class has had the exam for a while, and an end in the past is accepted here, unlike before
  // the first release.
  await publish({ ends_at: Date.now() / 1000 - 60 });
  expect(await known()).toEqual([true, true]);
  const ended = await student.read<Detail & { start_refusal: string }>('GET', path);
  expect(ended.start_refusal).toBe('closed');
  expect(ended.attempts[0].result!.items).toHaveLength(questions.length);
  // The end opens the marks of each question, but not the key: that was switched off with the
  // release.
  expect(ended.questions[0]).not.toHaveProperty('answer');
});

test('a question that is cancelled makes nobody weak at what it was about', async () => {
  const mistakes = async () => {
    const { points } = await teacher.read<{
      points: { name: string; negative_evidence_count: number }[];
    }>('GET', '/learning/classrooms/yunshan-8-3/mastery');
    // A point that nothing speaks of any more may be missing from the list, which counts as 0.
    return points.find(({ name }) => name === '分类讨论')?.negative_evidence_count ?? 0;
  };
  const before = await mistakes();
  const question = '/learning/exams/exam-pythagoras/questions/pythagoras-q3';
  await teacher.read('PATCH', question, { points: 0 });
  // Less, not 0, because other questions or papers may still speak of the same weakness.
  expect(await mistakes()).toBeLessThan(before);
});

test('publishing again changes what is named, also once the exam is over', async () => {
  const exam = '/learning/exams/exam-pythagoras';
  const { classroom_id, settings } = platform.exams.get('exam-pythagoras')!;
  const policy = { max_warning_events: 2 };
  // `settings` was read before this change, so the comparison below has to add `policy` to it by
  // hand.
  await teacher.read('PATCH', `${exam}/security-policy`, policy);
  const change = { allow_late_submit: true, security_policy: { fullscreen_required: true } };
  await teacher.read('POST', `${exam}/publish`, { classroom_id, ...change });
  const known = settings.security_policy as Json;
  // Exact equality shows that publishing merges on both levels: settings that weren't named keep
  // their values, and the security policy gains a field without losing `max_warning_events`.
  expect(platform.exams.get('exam-pythagoras')!.settings).toEqual({
    ...settings,
    allow_late_submit: true,
    security_policy: { ...known, ...policy, fullscreen_required: true },
  });
});

test('a class hears of a new title, and whoever is writing why an exam takes no more answers', async () => {
  const admin = as(await signIn('admin'));
  const { id } = await admin.read<{ id: string }>('POST', '/learning/exams', {
    title: '影子',
    questions: [
      { type: 'short', question: '为什么有影子？', answer: '光沿直线传播' },
      { type: 'true_false', question: '影子总是一样长。', answer: '错' },
      { type: 'true_false', question: '判断并改正：光沿曲线传播。', answer: '错，沿直线传播' },
    ],
  });
  const path = `/learning/exams/${id}`;
  await admin.read('POST', `${path}/publish/yunshan-8-3`);
  const attempt = await student.read<{ id: string }>('POST', `${path}/attempts`);
  const { questions } = await student.read<Detail>('GET', path);
  // A short answer has no options, and a plain true or false gets its two. The third has the same
  // type but also asks for a correction, which two options couldn't hold, so it is written freely.
  expect(questions.map(({ options }) => options)).toEqual([[], ['正确', '错误'], []]);
  await admin.read('PATCH', path, { title: '光和影' });
  // The task of the class holds a title of its own, which has to follow that of the exam.
  expect(platform.classroomTasks.find({ resource_id: id })).toMatchObject({ title: '光和影' });
  await admin.read('PATCH', path, { status: 'draft' });
  const save = (person: typeof student) =>
    person.send('POST', `${path}/attempts/${attempt.id}/autosave`, { answers: {} });
  // The student has begun this paper, so 410 tells that it was withdrawn.
  expect((await save(student)).status).toBe(410);
  // So does whoever comes back later.
  expect((await student.send('GET', path)).status).toBe(410);
  // This student has no paper here and learns nothing, not even that the exam existed.
  expect((await other.send('GET', path)).status).toBe(404);
  expect((await save(other)).status).toBe(404);
  await admin.read('POST', `${path}/publish/yunshan-8-3`);
  // The attempt outlived the time as a draft and goes on where it was.
  expect((await save(student)).status).toBe(200);
});

test('two classes have the same exam, and neither notices the other', async () => {
  const admin = as(await signIn('admin'));
  const { id: other_class } = await admin.read<{ id: string }>('POST', '/learning/classrooms', {
    name: '另一个班',
  });
  const original = '/learning/exams/exam-pythagoras';
  const before = (await student.read<Detail>('GET', original)).attempts;
  const publish = () => admin.read<{ id: string }>('POST', `${original}/publish/${other_class}`);
  // The exam already belongs to a class, so giving it to another makes a copy with an id, and thus
  // papers, of its own.
  const { id: copy } = await publish();
  expect(copy).not.toBe('exam-pythagoras');
  expect((await student.read<Detail>('GET', original)).attempts).toMatchObject(
    before.map(({ id, score }) => ({ id, score })),
  );
  const names = (
    await admin.read<{ title: string; classroom_name?: string }[]>('GET', '/learning/exams')
  )
    .filter(({ title }) => title === '勾股定理单元测验')
    .map(({ classroom_name }) => classroom_name);
  expect(new Set(names)).toEqual(new Set(['八年级（3）班', '另一个班']));
  const report = await admin.read<Json>('GET', `/learning/exams/${copy}/class-report`);
  expect(report.summary).toMatchObject({ submitted_count: 0 });

  // Given once more after a correction, it is the same copy with the text of today.
  await admin.read('PATCH', `/learning/exams/${copy}`, { status: 'draft' });
  const [{ id: question }] = platform.exams.get('exam-pythagoras')!.questions;
  await admin.read('PATCH', `${original}/questions/${question}`, { question: '改正了的题目' });
  // Publishing to the same class finds its copy again and refreshes the text, which was corrected
  // in the original while the copy was a draft.
  expect(await publish()).toMatchObject({ id: copy, status: 'published' });
  expect(platform.exams.get(copy)!.questions[0].question).toBe('改正了的题目');

  // A correction reaches every class that has the question as it was, from whichever it is made.
  const textIn = (exam: string) => platform.exams.get(exam)!.questions[0].question;
  const correct = (exam: string, text: string) =>
    admin.read<Json>('PATCH', `/learning/exams/${exam}/questions/${question}`, { question: text });
  // `also_in` names the other classes that the correction reached.
  expect(await correct(copy, '再改一次')).toMatchObject({ also_in: ['八年级（3）班'] });
  expect(textIn('exam-pythagoras')).toBe('再改一次');
  // The teacher's correction stays in the teacher's class. From here on the two texts differ, so
  // the admin's next one, made in the copy, no longer finds the same question elsewhere and
  // `also_in` is empty.
  await teacher.read('PATCH', `${original}/questions/${question}`, { question: '只给自己班' });
  expect(textIn(copy)).toBe('再改一次');
  expect(await correct(copy, '另一道题')).toMatchObject({ also_in: [] });
  expect(textIn('exam-pythagoras')).toBe('只给自己班');
});

test('a mark given by hand reaches the student, and answered questions stay', async () => {
  const exam = '/learning/exams/exam-pythagoras';
  const report = await teacher.read<{
    review_queue: { answer_id: string; max_score: number; review: unknown }[];
    students: { score: number | null }[];
  }>('GET', `${exam}/class-report`);
  const [waiting] = report.review_queue;
  expect(waiting.review).toBe(null);
  const review = (score: number) =>
    teacher.send('POST', `${exam}/answers/${waiting.answer_id}/review`, { score, comment: '好' });
  // One point above the maximum is refused; the maximum itself is the highest mark that is taken.
  expect((await review(waiting.max_score + 1)).status).toBe(400);
  expect((await review(waiting.max_score)).status).toBe(200);
  // An answer is named by its attempt and its question with a dot between them, so neither id may
  // contain one here.
  const [attemptId, questionId] = waiting.answer_id.split('.');
  expect(platform.examAttempts.get(attemptId)!.marks).toContainEqual(
    expect.objectContaining({ question_id: questionId, score: waiting.max_score, comment: '好' }),
  );
  // Deleting the question would take answers and marks from papers already written.
  expect((await teacher.send('DELETE', `${exam}/questions/${questionId}`)).status).toBe(409);

  // A report is filed once, however often the button is pressed.
  const file = (title?: string) =>
    teacher.read<Json>('POST', `${exam}/class-report/snapshots`, { title });
  const filed = await file('期中');
  // Without a title the call means the report as it was filed and gets that one back; a new title
  // files another.
  expect(await file()).toEqual(filed);
  expect((await file('期末')).id).not.toBe(filed.id);
});

test('questions come from a notebook once, and from a text', async () => {
  const admin = as(await signIn('admin'));
  // The filler has 12 characters, 10 000 times over, so 120 000 stand before the first fact. A
  // generator that looked at the beginning alone would have nothing to ask.
  const form = {
    title: '浮力小测',
    source_type: 'text',
    // What can be asked stands at the end of a long text.
    source_text:
      '我们沿着河边慢慢走。\n\n'.repeat(10_000) +
      '浮力是液体对浸在其中的物体向上托的力。阿基米德原理指出，浮力的大小等于物体排开的液体所受的重力。物体漂浮时，浮力等于重力。',
    question_types: ['blank', 'short'],
    question_count: 3,
    duration_minutes: 0.5,
  };
  const { id, status } = await admin.read<{ id: string; status: string }>(
    'POST',
    '/learning/exams/generate',
    form,
  );
  // Generated questions reach no class until someone publishes them.
  expect(status).toBe('draft');
  const { questions } = await admin.read<Detail>('GET', `/learning/exams/${id}`);
  // The form asks for 3, but how many come out depends on the text, so just one is required.
  expect(questions.length).toBeGreaterThan(0);
  const { id: book } = await teacher.read<{ id: string }>('POST', '/corrections', { name: '讲评' });
  // The photo had a stain on C.
  const choices = 'A. 6\nB. 9\nD. 8';
  // The key is the letter D, while the options are three. It has to be looked up by its letter and
  // gives '8'; counted from A, it would be a fourth option that isn't there.
  const data = { question: '$2^3=$', choices, correct_answer: 'D', type: 'choice' };
  await teacher.read('POST', `/corrections/${book}/items`, { data });
  const add = () =>
    teacher.send('POST', '/learning/exams/exam-linear/questions/from-wrongbook', {
      wrongbook_id: book,
      question_count: 5,
    });
  expect((await add()).status).toBe(200);
  expect(platform.exams.get('exam-linear')!.questions.at(-1)).toMatchObject({
    question: '$2^3=$',
    options: ['6', '9', '8'],
    answer: '8',
  });
  // The notebook's one question is in the exam by now, so nothing is left to add.
  expect((await add()).status).toBe(422);
});

test('who has sat a paper reads it after leaving the class, also when that is archived or gone, and nobody begins it any more', async () => {
  const ROOM = '/learning/classrooms/yunshan-8-3';
  const exam = '/learning/exams/exam-pressure';
  const papers = async () => (await student.read<Detail>('GET', exam)).attempts;
  await teacher.read('PATCH', ROOM, { archived: true });
  // An archived class keeps its papers, but 410 says that no new one can be begun.
  expect((await student.send('POST', `${exam}/attempts`)).status).toBe(410);
  await teacher.read('PATCH', ROOM, { archived: false });
  await student.read('POST', `${ROOM}/leave`);
  expect(await papers()).toMatchObject([{ status: 'submitted' }]);
  expect((await student.send('POST', `${exam}/attempts`)).status).toBe(410);
  // From here the class is gone for good. The exam stays with `classroom_id` null, because a paper
  // hangs on it.
  await teacher.read('DELETE', ROOM);
  expect(await papers()).toMatchObject([{ status: 'submitted' }]);
  expect(await student.read('GET', '/learning/exams')).toContainEqual(
    expect.objectContaining({ id: 'exam-pressure', classroom_id: null }),
  );
  expect((await student.send('POST', `${exam}/attempts`)).status).toBe(410);
  // The student's paper is what keeps this exam readable; without one it is simply not found.
  expect((await other.send('GET', exam)).status).toBe(404);

  // Another class begins afresh.
  const admin = as(await signIn('admin'));
  const room = await admin.read<{ id: string }>('POST', '/learning/classrooms', { name: '新的班' });
  // Though the exam has no class now, it isn't reused: the new class gets a copy without attempts,
  // and the old paper stays where it was.
  const { id } = await admin.read<{ id: string }>('POST', `${exam}/publish/${room.id}`);
  expect(id).not.toBe('exam-pressure');
  expect(await admin.read('GET', `/learning/exams/${id}`)).toMatchObject({ attempts: [] });
  expect(await papers()).toHaveLength(1);
});
