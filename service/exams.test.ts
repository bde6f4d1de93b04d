import { expect, test } from 'vitest';
import type { Json } from './base/http.ts';
import type { ExamMark } from './records.ts';
import { startService } from './testService.ts';

const { as, platform, signIn } = await startService();
const student = as(await signIn('student'));
const other = as(await signIn('renew'));
const teacher = as(await signIn('teacher'));
const parent = as(await signIn('parent'));
const EXAM = '/learning/exams/exam-buoyancy';

interface Attempt {
  id: string;
  status: string;
  answers: Record<string, string>;
  score?: number;
  result?: { items: ExamMark[] };
}
interface Detail {
  questions: Json[];
  attempts: Attempt[];
  can_manage: boolean;
}

test('a paper is read once its time has begun, its answers once it is handed in', async () => {
  const sealed = await student.read<Detail>('GET', EXAM);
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
  const at = Date.now() / 1000;
  const save = (answers: Json, written_at = {}) =>
    student.read<Attempt>('POST', `${path}/autosave`, { answers, written_at });
  await save({ 'buoyancy-q1': '底部与河床紧密结合的桥墩' }, { 'buoyancy-q1': at - 2 });
  const late = { 'buoyancy-q1': '在水中下沉的石块', 'buoyancy-q2': '$1:3$', stranger: 'x' };
  expect((await save(late, { 'buoyancy-q1': at - 60 })).answers).toEqual({
    'buoyancy-q1': '底部与河床紧密结合的桥墩',
    'buoyancy-q2': '$1:3$',
  });
  expect((await other.send('POST', `${path}/autosave`, { answers: {} })).status).toBe(404);

  const submit = () => student.read<Attempt>('POST', `${path}/submit`, { answers: {} });
  const paper = await submit();
  expect(paper).toMatchObject({ status: 'submitted', score: 8 });
  expect(paper.result!.items.slice(0, 3).map(({ comment }) => comment)).toEqual([
    '答案匹配',
    '选项不匹配',
    '未作答',
  ]);
  // Whoever didn't hear that it was taken asks again.
  expect(await submit()).toMatchObject({ id, score: 8 });
  expect((await student.send('POST', `${path}/autosave`, { answers: {} })).status).toBe(409);
  expect((await student.read<Detail>('GET', EXAM)).questions[0]).toHaveProperty('answer');
  expect((await student.send('POST', `${EXAM}/attempts`)).status).toBe(409);

  // What went wrong has filed itself, once.
  const filed = platform.mistakes
    .all({ owner: 'student' })
    .filter(({ meta }) => meta.attempt_id === id);
  expect(filed.length).toBeGreaterThan(5);
  const [{ id: book }] = await student.read<{ id: string }[]>('GET', '/corrections');
  expect(await student.read('POST', `${path}/wrongbook`, { wrongbook_id: book })).toEqual({
    created_count: 0,
  });
});

test('a paper that comes too late is refused, and taken when its teacher gives more time', async () => {
  const path = `${EXAM}/attempts/${(await other.read<Attempt>('POST', `${EXAM}/attempts`)).id}`;
  const { settings } = platform.exams.get('exam-buoyancy')!;
  const endsIn = (seconds: number) =>
    platform.exams.change('exam-buoyancy', {
      settings: { ...settings, ends_at: Date.now() / 1000 + seconds },
    });
  endsIn(-300);
  const submit = () => other.send('POST', `${path}/submit`, { answers: {} });
  expect((await submit()).status).toBe(410);
  const saved = await other.send('POST', `${path}/autosave`, { answers: { 'buoyancy-q8': '6' } });
  expect(saved.status).toBe(200);
  endsIn(600);
  expect(await (await submit()).json()).toMatchObject({ answers: { 'buoyancy-q8': '6' } });
});

test('each role sees and does its own', async () => {
  const exams = async (who: typeof student) =>
    (await who.read<{ id: string }[]>('GET', '/learning/exams')).map(({ id }) => id);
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
    expect([path, (await student.send(method, path, body)).status]).toEqual([path, 404]);
  }
  const paper = { title: '小测', questions: [], duration_minutes: 10 };
  expect((await teacher.send('POST', '/learning/exams', paper)).status).toBe(403);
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
  expect((await review(waiting.max_score + 1)).status).toBe(400);
  expect((await review(waiting.max_score)).status).toBe(200);
  const [attemptId, questionId] = waiting.answer_id.split('.');
  expect(platform.examAttempts.get(attemptId)!.marks).toContainEqual(
    expect.objectContaining({ question_id: questionId, score: waiting.max_score, comment: '好' }),
  );
  expect((await teacher.send('DELETE', `${exam}/questions/${questionId}`)).status).toBe(409);
});

test('questions come from a notebook once, and from a text', async () => {
  const admin = as(await signIn('admin'));
  const form = {
    title: '浮力小测',
    source_type: 'text',
    source_text:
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
  expect(status).toBe('draft');
  const { questions } = await admin.read<Detail>('GET', `/learning/exams/${id}`);
  expect(questions.length).toBeGreaterThan(0);
  const { id: book } = await teacher.read<{ id: string }>('POST', '/corrections', { name: '讲评' });
  const data = { question: '$2^3=$', choices: 'A. 6\nB. 8', correct_answer: 'B', type: 'choice' };
  await teacher.read('POST', `/corrections/${book}/items`, { data });
  const add = () =>
    teacher.send('POST', '/learning/exams/exam-linear/questions/from-wrongbook', {
      wrongbook_id: book,
      question_count: 5,
    });
  expect((await add()).status).toBe(200);
  expect(platform.exams.get('exam-linear')!.questions.at(-1)).toMatchObject({
    question: '$2^3=$',
    options: ['6', '8'],
  });
  expect((await add()).status).toBe(422);
});

test('a paper outlives its classroom: who has sat it reads it, and nobody begins it any more', async () => {
  await teacher.read('DELETE', '/learning/classrooms/yunshan-8-3');
  const exam = '/learning/exams/exam-pressure';
  expect((await student.read<Detail>('GET', exam)).attempts).toMatchObject([
    { status: 'submitted' },
  ]);
  expect(await student.read('GET', '/learning/exams')).toContainEqual(
    expect.objectContaining({ id: 'exam-pressure', classroom_id: null }),
  );
  expect((await student.send('POST', `${exam}/attempts`)).status).toBe(410);
  expect((await other.send('GET', exam)).status).toBe(404);
});
