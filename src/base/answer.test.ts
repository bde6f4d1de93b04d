/*
 * Drives an `Answer` through overlapping, failing and unasked questions, each held open until the
 * test settles it. `open` collects the questions in the order they were asked, so a test decides
 * which of them ends first. Value, failure and loading are mostly compared together, because they
 * have to change in step.
 */
import { expect, test } from 'vitest';
import { Answer } from '#base/answer.svelte.ts';

/** A service that answers each question when it is told to. */
function open() {
  const asked: PromiseWithResolvers<string>[] = [];
  const answer = new Answer(() => {
    const question = Promise.withResolvers<string>();
    asked.push(question);
    return question.promise;
  });
  return { answer, asked };
}

test('only the newest question counts, whatever comes of the others', async () => {
  const { answer, asked } = open();
  const loads = [answer.load(), answer.load(), answer.load()];
  // One overtaken question fails and the other answers late. Neither may leave a trace, so both
  // loads give false and only the third gives true.
  asked[0].reject('Offline');
  asked[2].resolve('new');
  asked[1].resolve('old');
  expect(await Promise.all(loads)).toEqual([false, false, true]);
  expect([answer.value, answer.failure, answer.loading]).toEqual(['new', undefined, false]);
});

test('what was there stays when it cannot be read again, and goes when another thing is meant', async () => {
  const { answer, asked } = open();
  answer.value = 'here';
  const again = answer.load();
  // Even a rejection without a reason has to count: `load` puts a text in its place, or `failure`
  // would look like none.
  asked[0].reject(undefined);
  expect(await again).toBe(false);
  expect(answer.value).toBe('here');
  expect(answer.failure).toBeTruthy();

  // Not awaited, so that the check sees the state while the new question is still open.
  void answer.reset();
  expect([answer.value, answer.failure, answer.loading]).toEqual([undefined, undefined, true]);
});

test('what is read again unasked replaces what is here, and otherwise says nothing', async () => {
  const { answer, asked } = open();
  expect([await answer.renew(), asked.length]).toEqual([false, 0]);
  answer.value = 'here';
  // The array is evaluated from left to right: `renew` has to ask synchronously, or `asked[0]`
  // would not be there to reject.
  const [failing] = [answer.renew(), asked[0].reject('Offline')];
  expect([await failing, answer.value, answer.failure]).toEqual([false, 'here', undefined]);
  const [renewing] = [answer.renew(), asked[1].resolve('new')];
  expect([await renewing, answer.value]).toEqual([true, 'new']);
});

test('a change made here outlives an answer that was on its way', async () => {
  const { answer, asked } = open();
  const load = answer.load();
  answer.value = 'changed';
  asked[0].resolve('before');
  await load;
  expect([answer.value, answer.loading]).toEqual(['changed', false]);
});
