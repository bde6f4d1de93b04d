/*
 * Searches the service's sources as text for refusals and checks that toErrorMessage hands each
 * text it finds back unchanged.
 */
import { globSync, readFileSync } from 'node:fs';
import { resolve } from 'node:path';
import { expect, test } from 'vitest';
import { toErrorMessage } from '#api/errorText.ts';

/** What the service says when it refuses: the two texts of each `refuse(c, status, '中文', 'English')`. */
const refusals = globSync('**/*.ts', { cwd: import.meta.dirname })
  .filter((file) => !file.endsWith('.test.ts'))
  .flatMap((file) => {
    const source = readFileSync(resolve(import.meta.dirname, file), 'utf8');
    // The back-references end a text at the quote mark that opened it, and the s flag lets it run
    // over lines.
    const calls = source.matchAll(
      /\brefuse\(\s*c,\s*\d+,\s*(['`])(.+?)\1,\s*(['`])(.+?)\3,?\s*\)/gs,
    );
    return [...calls].flatMap(([, , chinese, , english]) => [chinese, english]);
  });

test('no refusal is taken for a technical fault', () => {
  // A pattern that matched nothing would let the next check pass on an empty list.
  expect(refusals.length).toBeGreaterThan(50);
  expect(refusals.filter((text) => toErrorMessage(text) !== text)).toEqual([]);
});
