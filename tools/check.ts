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
  rules: () => run('oxlint', []),
  layout: () => run('prettier', ['--check', '--log-level', 'warn', '.']),
  types: async () =>
    (await run('svelte-kit', ['sync'])) ||
    (await run('svelte-check', [
      '--tsgo',
      '--incremental',
      '--fail-on-warnings',
      '--output',
      'human',
    ])),
};

/** Runs all checks and gives the names of those that failed. */
export async function runChecks() {
  const failed: string[] = [];
  for (const [name, check] of Object.entries(checks)) if (await check()) failed.push(name);
  return failed;
}

if (import.meta.main) {
  const failed = await runChecks();
  console.log(failed.length ? `Failed: ${failed.join(', ')}` : 'All checks passed');
  process.exit(failed.length ? 1 : 0);
}
