/*
 * Exercises mistake notebooks from two sides: over HTTP as two signed-in users, and by calling the
 * filing, key and spacing functions directly. Both sides meet in one platform, started once below,
 * so what a request changes can be checked in the store and the other way round. The tests share
 * its records and run in order, and later ones find notebook 29 as earlier ones left it. The
 * spacing functions take the time as an argument, so whole weeks of reviews pass without waiting.
 */
import { expect, test } from 'vitest';
import type { Json } from './base/http.ts';
import {
  collectMistakes,
  defaultNotebook,
  fileMistakes,
  questionKey,
  renewKeys,
} from './learning/mistakes.ts';
import { reviewed } from './learning/spacing.ts';
import { startService } from './testService.ts';

const { as, platform, signIn } = await startService();
const student = as(await signIn('student'));
const other = as(await signIn('renew'));
const BOOK = '/corrections/29';

interface Item {
  id: string;
  data: Json;
  /**
   * Answers carry the review inside `meta`, while the stored record keeps it in its own field
   * `review`.
   */
  meta: Json & { review_state?: { status: string; due_at: number } };
}

test('an edit keeps the review and the notes that were added meanwhile, and a part keeps the rest', async () => {
  const { items } = await student.read<{ items: Item[] }>('GET', `${BOOK}/items`);
  const noted = items.find(({ meta }) => meta.teacher_feedback)!;
  // This copy predates the review below and has lost the feedback, like a page that was loaded
  // early and saves late. Only `edited_manually` is news in it.
  const stale = { ...noted.meta, teacher_feedback: [], review_state: {}, edited_manually: true };
  await student.read('POST', `/learning/wrongbook/29/item/${noted.id}/review`, { result: 'good' });
  const data = { ...noted.data, question: '改过的题' };
  const saved = await student.read<Item>('PUT', `/corrections/item/${noted.id}`, {
    data,
    meta: stale,
  });
  expect(saved.meta.teacher_feedback).toEqual(noted.meta.teacher_feedback);
  // `due_at` counts seconds and `Date.now()` milliseconds. The emptied `review_state` that was
  // sent would leave no due time here.
  expect(saved.meta.review_state!.due_at).toBeGreaterThan(Date.now() / 1000);
  expect(saved.meta.edited_manually).toBe(true);
  // A body without `data` must leave the question as the edit before made it.
  expect(await student.read('PUT', `/corrections/item/${noted.id}`, { meta: {} })).toMatchObject({
    data,
  });
});

test('nobody reaches the notebook of somebody else', async () => {
  const [{ id }] = platform.mistakes.all({ notebook_id: '29' });
  const doors = [
    ['GET', BOOK],
    ['GET', `${BOOK}/items`],
    ['DELETE', BOOK],
    ['PUT', `/corrections/item/${id}`],
    ['DELETE', `/corrections/item/${id}`],
    ['GET', '/learning/wrongbook/29/review/queue'],
    ['POST', `/learning/wrongbook/29/item/${id}/review`],
    // A notebook of one's own opens no mistake of another.
    ['POST', `/learning/wrongbook/53/item/${id}/review`],
  ];
  for (const [method, path] of doors) {
    // The body is a valid rating, so a review route cannot refuse it for its content and hide a
    // missing check of the owner.
    const { status } = await other.send(
      method,
      path,
      method === 'GET' ? undefined : { result: 'good' },
    );
    // Method and path are compared along with the status only so that a failure shows which door
    // stood open.
    expect([method, path, status]).toEqual([method, path, 404]);
  }
});

test('the same question is filed once, however it is written, and only where that is wanted', () => {
  const notebook = platform.notebooks.get('29')!;
  const asked = { question: '下列说法正确的是（　　）', options: ['A. 水是混合物', 'B. 铁是单质'] };
  // Differs from `asked` in field names, spaces and the width of the brackets, and its options
  // carry their letters apart from the text.
  const again = {
    title: ' 下列说法 正确的是( )',
    choices: [
      { label: 'A', text: '水是混合物' },
      { key: 'B', content: '铁是单质' },
    ],
  };
  // Only option A differs, which proves that the options count towards the key and not the
  // question alone.
  const unlike = { ...asked, options: ['A. 水是单质', 'B. 铁是单质'] };
  const { created, duplicates } = fileMistakes(platform, notebook, [
    { data: asked },
    { data: again },
    { data: unlike },
  ]);
  // `asked` and `unlike` are created and `again` is the duplicate, so entries of one call are
  // compared with each other, too.
  expect([created.length, duplicates.length]).toEqual([2, 1]);
  expect(questionKey({ question: { text: asked.question }, options: asked.options })).toBe(
    questionKey(asked),
  );

  const person = platform.people.find({ email: 'new@tarnis.local' })!;
  expect(
    collectMistakes(platform, { ...person, collects_mistakes: false }, [{ data: asked }]).created,
  ).toEqual([]);
  // One is created although notebook 29 holds the same question already: another person's copy is
  // no duplicate. It also shows that the refused call before stored nothing.
  expect(collectMistakes(platform, person, [{ data: asked }]).created).toHaveLength(1);
});

// In the first seven pairs the differing mark carries meaning: a bracket after a minus, a decimal
// point, a ratio, a prime, a comma between coordinates, the space of a mixed number, a factorial.
// The last four differ only in punctuation, width, spacing or the length of a blank. A key that
// drops more marks merges different questions, and one that keeps more files the same question
// twice.
test.each([
  ['化简 -(a-b)+c', '化简 -a-b+c', false],
  ['3.7×4', '37×4', false],
  ['3 : 4 的比值', '34 的比值', false],
  ['求 f′(x)', '求 f(x)', false],
  ['A(1,2) 在哪', 'A(12) 在哪', false],
  ['1 2/3 + 1', '12/3 + 1', false],
  ['计算 5!', '计算 5', false],
  ['已知：x=3，求 y。', '已知 x = 3, 求 y', true],
  ['He is good ___ math.', 'He is good ____ math', true],
  ['“浮力”是什么？', '浮力是什么', true],
  ['f’(3 . 7)', "f'(3.7)", true],
])('%s and %s ask the same: %s', (one, other, isSame) => {
  const [key, otherKey] = [one, other].map((question) => questionKey({ question }));
  expect(key === otherKey).toBe(isSame);
});

test('mistakes of an earlier release are known again', () => {
  const notebook = platform.notebooks.get('29')!;
  const [mistake] = platform.mistakes.all({ notebook_id: '29' });
  const old = { ...mistake, known_by: undefined, question_key: 'old' };
  // The round trip through JSON drops `known_by` altogether, since a property that is undefined is
  // not written.
  platform.mistakes.put(JSON.parse(JSON.stringify(old)));
  renewKeys(platform);
  expect(platform.mistakes.get(mistake.id)).toEqual(mistake);
  // Filing the mistake once more finds it only if the renewed key equals the one that filing
  // computes today.
  expect(fileMistakes(platform, notebook, [mistake]).duplicates).toEqual([mistake]);
});

test('what was known comes back ever later, what was not within minutes, mastered never', async () => {
  // Reviews fall due at 04:00, so a start at that hour makes the first gap exactly one day.
  const begun = Date.parse('2026-12-24T04:00+08:00') / 1000;
  const days = (['good', 'good', 'hard', 'easy', 'again', 'good'] as const).reduce(
    ({ review, gaps }, rating) => {
      // Each review happens at the very moment the one before fell due, so a gap is the full
      // interval in days.
      const at = review?.due_at ?? begun;
      const next = reviewed(review, rating, at);
      return { review: next, gaps: [...gaps, (next.due_at! - at) / 86_400] };
    },
    { review: null as ReturnType<typeof reviewed> | null, gaps: [] as number[] },
  );
  const [first, second, hard, easy, again, good] = days.gaps;
  expect(first).toBe(1);
  expect(second).toBeGreaterThan(first);
  expect(hard).toBeGreaterThan(second);
  expect(easy).toBeGreaterThan(hard * 2);
  // A hundredth of a day is 864 seconds, a little over 14 minutes.
  expect(again).toBeLessThan(0.01);
  // After a lapse the gaps start over at about a day. The review no longer happens at 04:00 sharp,
  // so the check allows 0.05 days, or 72 minutes, either way.
  expect(good).toBeCloseTo(1, 1);

  // The high limit keeps the list from being cut short, which could hide the mastered item from
  // the last check.
  const queue = () =>
    student.read<{ items: { item: Item }[]; due_count: number }>(
      'GET',
      '/learning/wrongbook/7/review/queue?limit=100',
    );
  const { items, due_count } = await queue();
  expect(due_count).toBe(9);
  const { id } = items[0].item;
  await student.read('POST', `/learning/wrongbook/7/item/${id}/review`, { result: 'mastered' });
  const after = await queue();
  expect(after.due_count).toBe(8);
  expect(after.items.map(({ item }) => item.id)).not.toContain(id);

  // Until it goes wrong again. Nobody has reviewed it by that.
  const person = platform.people.get('student')!;
  const { owner, data, review } = platform.mistakes.get(id)!;
  const { id: book } = defaultNotebook(platform, person);
  expect(owner).toBe(person.id);
  // `collectMistakes` has to meet the old mistake as a duplicate, so it is moved to where
  // collected ones go.
  platform.mistakes.change(id, { notebook_id: book });
  collectMistakes(platform, person, [{ data }]);
  // Going wrong makes it due again but is no review, so `reviewed_at` stays what it was.
  expect(platform.mistakes.get(id)!.review).toMatchObject({
    status: 'learning',
    due_at: expect.any(Number),
    reviewed_at: review!.reviewed_at,
  });
});

test('whoever reviews a card again and again before an exam still sees it every few days', () => {
  const evening = Date.parse('2026-12-24T20:00+08:00') / 1000;
  const first = reviewed(null, 'easy', evening);
  const often = ['good', 'easy', 'easy', 'hard', 'good'] as const;
  // The third argument is the index: five reviews ten minutes apart, from 20:00 to 20:40, all
  // before the card is due.
  const last = often.reduce<typeof first>(
    (review, rating, turn) => reviewed(review, rating, evening + 600 * turn),
    first,
  );
  // Early reviews don't push the date back. If each of them did, an evening of practice would hide
  // the card for weeks.
  expect(last.due_at).toBe(first.due_at);
  // Once the date has come, the same rating lengthens the interval as usual.
  expect(reviewed(last, 'good', last.due_at!).interval).toBeGreaterThan(last.interval!);
});

// The day turns at 04:00, not at midnight. At 00:20 on the 25th it is still the evening of the
// 24th, so the card is due under four hours later, while 07:00 belongs to the 25th and leads to
// the 26th.
test.each([
  ['in the evening', '2026-12-24T21:00', '2026-12-25T04:00'],
  ['after midnight', '2026-12-25T00:20', '2026-12-25T04:00'],
  ['in the morning', '2026-12-25T07:00', '2026-12-26T04:00'],
])('what is known %s is there all of the next day', (_, time, due) => {
  // New York is five hours behind UTC in December, so the fixed offset matches the zone passed
  // below.
  const at = (local: string) => Date.parse(`${local}-05:00`) / 1000;
  const { due_at } = reviewed(null, 'good', at(time), 'America/New_York');
  expect(due_at).toBe(at(due));
});

test('a notebook goes with its mistakes, and the chats of its folder stay', async () => {
  const book = await student.read<Json>('POST', '/corrections/', { name: '临时' });
  await student.read('POST', `/corrections/${book.id}/items`, { data: { question: '1 + 1' } });
  // The folder has to exist before the chat, which is created inside it.
  const { folder_id } = await student.read<Json>('POST', `/corrections/${book.id}/ensure-folder`);
  const chat = await student.read<Json>('POST', '/conversations/new', { chat: {}, folder_id });
  await student.read('DELETE', `/corrections/${book.id}`);
  expect(platform.mistakes.count({ notebook_id: String(book.id) })).toBe(0);
  expect(platform.folders.get(String(folder_id))).toBeUndefined();
  // The chat is detached rather than left with the id of a folder that is gone.
  expect(platform.chats.get(String(chat.id))).toMatchObject({ folder_id: null });
});
