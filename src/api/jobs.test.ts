/*
 * Checks how titles and completions are dug out of what a model wrote, with its answer faked.
 */
import { expect, test } from 'vitest';
import { fakeService } from '#api/fakeService.ts';
import { generateAutoCompletion, generateTitle } from '#api/jobs.ts';

const answer = (content: string) => ({ choices: [{ message: { content } }] });

// Curly and single quotes are repaired only after plain parsing has failed, which keeps the
// apostrophe in "Newton's laws".
test.each([
  ['Here it is: {"title": "Newton\'s laws"}.', "Newton's laws"],
  ["{'title': 'Fractions'}", 'Fractions'],
  ['{‘title’: ‘分数’}', '分数'],
  ['{"name": "Fractions"}', null],
  ['Fractions', null],
])('the title in %s', async (content, title) => {
  fakeService(answer(content));
  expect(await generateTitle('t', 'm1', [])).toBe(title);
});

// An empty `text` stays empty, while braces without valid JSON leave the whole content as the
// completion.
test.each([
  ['and then', 'and then'],
  ['{"text": "and then"}', 'and then'],
  ['{"text": ""}', ''],
  ['{and then}', '{and then}'],
])('the completion in %s', async (content, text) => {
  fakeService(answer(content));
  expect(await generateAutoCompletion('t', 'm1', 'First')).toBe(text);
});

test('an answer without any completion fails with its own words', async () => {
  fakeService({ error: { message: 'Quota used up' } });
  await expect(generateAutoCompletion('t', 'm1', 'First')).rejects.toBe('Quota used up');
});
