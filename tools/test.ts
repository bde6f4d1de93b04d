/**
 * `npm test`: checks, tests of modules and components, and the build side by side; then journeys through
 * the built client, which have all cores to themselves.
 */
import { existsSync, mkdirSync, readFileSync, rmSync } from 'node:fs';
import { buildFormerWhenNeeded, buildWhenNeeded } from './build.ts';
import { checks, prepareTypes, runChecks } from './check.ts';
import { FORMER_VERSIONS, hasFormerBrowsers, installFormerBrowser } from './formerBrowsers.ts';
import { installBrowser } from './installBrowser.ts';
import { run } from './run.ts';

const RESULTS = 'test-results';
rmSync(RESULTS, { recursive: true, force: true });
mkdirSync(RESULTS, { recursive: true });

let passed = 0;
let failed = 0;

function count(file: string, read: (report: never) => { passed: number; failed: number }) {
  const report = `${RESULTS}/${file}`;
  // A run that broke off before its report counts as one failure below.
  if (!existsSync(report)) return { passed: 0, failed: 0 };
  const result = read(JSON.parse(readFileSync(report, 'utf8')) as never);
  passed += result.passed;
  failed += result.failed;
  return result;
}

process.env.TARNIS_BROWSER = await installBrowser();

// On a fresh clone nobody may read them half written.
await prepareTypes();
const runUnitTests = () =>
  run('vitest', [
    'run',
    '--reporter=dot',
    '--reporter=json',
    `--outputFile.json=${RESULTS}/unit.json`,
  ]);
// One that can't be had now is asked for again by the journeys in it.
if (hasFormerBrowsers) void Promise.allSettled(FORMER_VERSIONS.map(installFormerBrowser));
const [failedChecks, unitCode, isBuilt] = await Promise.all([
  runChecks(),
  runUnitTests(),
  buildWhenNeeded().then(
    // Without the client of old phones their journeys fail, and no others.
    () =>
      buildFormerWhenNeeded().then(
        () => true,
        () => true,
      ),
    () => false,
  ),
]);
failed += failedChecks.length;
passed += Object.keys(checks).length - failedChecks.length;

const unit = count('unit.json', (report: { numPassedTests: number; numFailedTests: number }) => ({
  passed: report.numPassedTests,
  failed: report.numFailedTests,
}));
if (unitCode && !unit.failed) failed += 1;

const runJourneys = () => run('playwright', ['test', '--config', 'tests/playwright.config.ts']);
const journeyCode = isBuilt ? await runJourneys() : 1;
const journeys = count(
  'journeys.json',
  (report: { stats: { expected: number; flaky: number; unexpected: number } }) => ({
    passed: report.stats.expected + report.stats.flaky,
    failed: report.stats.unexpected,
  }),
);
if (journeyCode && !journeys.failed) failed += 1;

if (failedChecks.length) console.error(`Failed checks: ${failedChecks.join(', ')}`);
console.log(`${passed} passed, ${failed} failed`);
process.exit(failed ? 1 : 0);
