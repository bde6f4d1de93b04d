/** Everything that is checked without running the client: types, rules, layout of the code, texts. */
import { run } from './run.ts';
import { checkTexts } from './texts.ts';

async function texts() {
  const problems = checkTexts();
  for (const problem of problems) console.error(problem);
  return problems.length ? 1 : 0;
}

export const checks: Record<string, () => Promise<number>> = {
  texts,
  rules: () => run('oxlint', ['--quiet'], { held: true }),
  // Only files that changed since the last time are looked at.
  layout: () =>
    run(
      'prettier',
      [
        '--check',
        '--log-level=warn',
        '--cache',
        '--cache-strategy=content',
        '--cache-location=node_modules/.cache/prettier-check',
        '.',
      ],
      { held: true },
    ),
  types: async () =>
    (await prepareTypes()) ||
    (await run(
      'svelte-check',
      ['--tsgo', '--incremental', '--fail-on-warnings', '--output=human'],
      { held: true },
    )),
};

/** Writes the types of the routes, which the tests and the build need, too. */
export const prepareTypes = () => run('svelte-kit', ['sync'], { held: true });

/** Runs all checks side by side and gives the names of those that failed. */
export async function runChecks() {
  const names = Object.keys(checks);
  const codes = await Promise.all(names.map((name) => checks[name]()));
  return names.filter((_, index) => codes[index]);
}

if (import.meta.main) {
  const failed = await runChecks();
  console.log(failed.length ? `Failed: ${failed.join(', ')}` : 'All checks passed');
  process.exit(failed.length ? 1 : 0);
}
