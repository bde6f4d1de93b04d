/*
 * Takes practice sessions from start to submission as one student, and compares the answers with
 * the records that the service holds. All tests share that student's notebook, so mistakes added
 * by one are still there for the next; most tests name a knowledge point to choose their
 * questions. The module that asks a model is wrapped in spies, which one test uses to stand in for
 * the marking.
 */
import { expect, test, vi } from 'vitest';
import type { Json } from './base/http.ts';
import { askForJson, modelFor } from './learning/asking.ts';
import type { PracticeQuestion } from './records.ts';
import { startService } from './testService.ts';

// With `spy` the real functions still run until a test replaces them. Vitest lifts this call above
// the imports, so the service gets the wrapped module, too.
vi.mock('./learning/asking.ts', { spy: true });

const { as, platform, signIn } = await startService();
const student = as(await signIn('student'));
const other = as(await signIn('renew'));

interface Session {
  id: string;
  items: { stem: string; options: { label: string; text: string }[] }[];
}
interface Result {
  total_score: number;
  answers: { correct: boolean; expected?: string }[];
  filed_count: number;
}
/**
 * `form` comes last, so a test can ask for another size than 5.
 */
const start = (form: Json = {}) =>
  student.read<Session>('POST', '/learning/practice/sessions', { size: 5, ...form });
const submit = (id: string, responses: string[]) =>
  student.read<Result>('POST', `/learning/practice/sessions/${id}/submit`, { responses });

/** What a student who knows everything answers, by the label where there are options. */
const rightAnswer = ({ options = [], answer }: PracticeQuestion) =>
  options.length && !/^[A-H]$/.test(answer) ? 'ABCDEFGH'[options.indexOf(answer)] : answer;

test('a wrong answer is in the notebook once, however often it is submitted', async () => {
  const { id, items } = await start({ knowledge_point: '现在完成时' });
  expect(items).toHaveLength(5);
  expect(JSON.stringify(items)).not.toContain('answer');
  const known = platform.practices.get(id)!.items;
  // The stored items have the answers that the client's items lack. An answer written as the text
  // of the third option becomes `C`; one that is a letter already stays.
  const right = known.map(rightAnswer);
  // An item with a `mistake_id` belongs to a mistake that exists already. Only one without it can
  // show that a new mistake is filed.
  const prepared = known.findIndex(({ mistake_id }) => !mistake_id);
  // `with` copies the list, so `right` stays intact for the later submission. The wrong choice is
  // the first letter left: `B` when `A` is right, else `A`.
  const wrong = right.with(
    prepared,
    known[prepared].options ? 'ABCD'.replace(right[prepared], '')[0] : '?',
  );

  const before = platform.mistakes.count({ owner: 'student' });
  for (const _ of [1, 2])
    expect(await submit(id, wrong)).toMatchObject({ total_score: 4, filed_count: 1 });
  // Both submissions reported one filed mistake, yet the notebook has grown by one, not two.
  expect(platform.mistakes.count({ owner: 'student' })).toBe(before + 1);
  expect(await submit(id, right)).toMatchObject({ total_score: 5, filed_count: 0 });
  // Questions left empty score nothing, but they are not filed as mistakes.
  expect(await submit(id, [])).toMatchObject({ total_score: 0, filed_count: 0 });

  await expect(other.read('POST', `/learning/practice/sessions/${id}/submit`, {})).rejects.toThrow(
    '404',
  );
});

test('an answer in other words is neither wrong nor a reason to review its mistake sooner', async () => {
  const [{ id: book }] = await student.read<{ id: string }[]>('GET', '/corrections');
  const data = { question: '铁块放进水里会怎样？', answer: '下沉', knowledge_points: ['沉与浮'] };
  const { id: mistake } = await student.read<{ id: string }>('POST', `/corrections/${book}/items`, {
    data,
  });
  // Looks the record up at each call, so that it shows the state after the latest submission.
  const review = () => platform.mistakes.get(mistake)!.review;
  const { id } = await start({ knowledge_point: '沉与浮' });
  // The answer means the same in other words. It earns no point, but the expected text is shown
  // and nothing is filed.
  expect(await submit(id, ['会沉下去'])).toMatchObject({
    filed_count: 0,
    answers: [{ correct: false, expected: '下沉' }],
  });
  expect(review()).toBe(null);

  const { id: next } = await start({ knowledge_point: '沉与浮' });
  const { answers } = await submit(next, ['下沉']);
  // A right answer comes without `expected`, and only now does the review of the mistake begin.
  expect(answers).toEqual([{ index: 0, correct: true }]);
  expect(review()).toMatchObject({ status: 'learning' });
});

test('an essay is marked by its end, too, or by nobody', async () => {
  const [{ id: book }] = await student.read<{ id: string }[]>('GET', '/corrections');
  // Each repeated piece has three characters and `repeat` drops the fraction, so the essays have
  // 5006 and 19,007 characters with their ending. Only the last sentence tells whether an essay
  // was read to its end.
  const essays = [5000, 19_000].map((length) => `${'"水"'.repeat(length / 3)}\n所以铁船会浮。`);
  for (const [at] of essays.entries()) {
    const data = { question: `铁船 ${at}`, answer: '见解析', knowledge_points: ['铁船'] };
    await student.read('POST', `/corrections/${book}/items`, { data });
  }
  const { id } = await start({ knowledge_point: '铁船', size: 3 });
  // Set after the start, so that this single value is left for the submission.
  vi.mocked(modelFor).mockResolvedValueOnce('connected');
  // Gives both indexes the full share once the text holds the closing sentence. The longer essay
  // must still come back as not correct, with the expected answer beside it.
  vi.mocked(askForJson).mockImplementation(async (_platform, _c, _model, text) => ({
    marks: [0, 1].map((index) => ({ index, share: text.includes('所以铁船会浮') ? 1 : 0 })),
  }));
  const { answers } = await submit(id, essays);
  expect(answers).toMatchObject([{ correct: true }, { correct: false, expected: '见解析' }]);
  // Later tests must not get these made-up marks.
  vi.mocked(askForJson).mockRestore();
});

test('weak points follow from mistakes and answers, the weakest first', async () => {
  const weak = async () =>
    (
      await student.read<{ points: { knowledge_point: string; mastery: number }[] }>(
        'GET',
        '/learning/practice/recommendation',
      )
    ).points;
  const [{ id: book }] = await student.read<{ id: string }[]>('GET', '/corrections');
  // What stands where nobody has named a point is none.
  const data = { question: '1+1=?', answer: '2', knowledge_points: ['手动录入'] };
  await student.read('POST', `/corrections/${book}/items`, { data });
  const points = await weak();
  expect(points.map(({ knowledge_point }) => knowledge_point)).not.toContain('手动录入');
  // `toSorted` sorts a copy, so the order that was sent is compared with the rising one.
  expect(points.map(({ mastery }) => mastery)).toEqual(
    points.map(({ mastery }) => mastery).toSorted((one, other) => one - other),
  );
  const [{ knowledge_point, mastery }] = points;
  const { id } = await start({ knowledge_point });
  await submit(id, platform.practices.get(id)!.items.map(rightAnswer));
  const after = (await weak()).find((point) => point.knowledge_point === knowledge_point);
  // A point that has left the list counts as fully mastered, with 1.
  expect(after?.mastery ?? 1).toBeGreaterThan(mastery);
});

test.each(['浮力', '阿基米德原理的应用'])(
  '%s is practised with what is known close to it',
  async (point) => {
    const { id } = await start({ knowledge_point: point });
    const names = platform.practices.get(id)!.items.map(({ knowledge_point }) => knowledge_point);
    // `every` would hold for an empty list, too, but a start that finds no questions is rejected.
    expect(names.every((name) => name.includes('浮力') || name === '阿基米德原理')).toBe(true);
  },
);

test('without any question there is a reason and no empty practice', async () => {
  await expect(start({ knowledge_point: '弦论' })).rejects.toThrow('422');
});
