import { expect, test } from 'vitest';
import { emptyWizardQuestion, questionChanges, questionEditPayload } from '#exams/record/forms.ts';
import { startRefusal, verdictOf } from '#exams/record/rules.ts';

test.each([
  [undefined, { settings: {} }],
  ['not_begun', { settings: { starts_at: 101 } }],
  // Read before it began, and the page has waited.
  [undefined, { settings: { starts_at: 100 }, start_refusal: 'not_begun' }],
  ['closed', { settings: { ends_at: 100 } }],
  ['answers_known', { settings: { ends_at: 101 }, start_refusal: 'answers_known' }],
  [undefined, { settings: { ends_at: 100 }, can_manage: true }],
])('an attempt is refused as %s for %j', (expected, { settings, ...detail }) => {
  const exam = { id: 'e', title: 'Test', settings };
  expect(startRefusal({ exam, ...detail }, 100)).toBe(expected);
});

test.each([
  ['right', { answer: 'x', score: 5 }],
  ['partial', { answer: 'x', score: 1 }],
  ['wrong', { answer: 'x', score: 0 }],
  ['missing', { answer: ' ', score: 0 }],
  ['waiting', { answer: 'x', score: 0, review_status: 'pending_review' }],
  ['wrong', { answer: 'x', score: 0, review_status: 'reviewed' }],
] as const)('a mark is %s for %j', (expected, mark) => {
  expect(verdictOf({ question_id: 'q', max_score: 5, ...mark })).toBe(expected);
});

test.each([
  ['A. 水\nB．铁\nC、铜', ['水', '铁', '铜']],
  ['A、B 两点\nB、C 两点', ['A、B 两点', 'B、C 两点']],
  ['A. 水\n铁', ['A. 水', '铁']],
])('options typed as %j are %j', (options, expected) => {
  const form = { ...emptyWizardQuestion('choice'), options };
  expect(questionEditPayload(form).options).toEqual(expected);
});

test('a correction sends what was corrected, and leaves the rest to colleagues', () => {
  const before = {
    ...emptyWizardQuestion('choice'),
    question: '1+1',
    options: '2\n3',
    answer: '3',
  };
  expect(questionChanges(before, { ...before, options: '2\n4 \n', points: null })).toEqual({
    options: ['2', '4'],
    points: 0,
  });
  expect(questionChanges(before, { ...before, question: '1+1 ' })).toEqual({});
});
