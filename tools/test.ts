import { readFile, rm } from 'node:fs/promises';
import { buildChatPage, buildPage, buildShell } from './build.ts';
import { ensureChromium, tryForLightChromium } from './chromium.ts';
import { ensureKamailio } from './kamailio.ts';
import { ensureOtherBrowsers } from './other-browsers.ts';
import { run } from './process.ts';

interface Report {
  numPassedTests: number;
  numFailedTests: number;
  testResults: { status: string; assertionResults: { status: string }[] }[];
}

const bin = (name: string) => `node_modules/.bin/${name}`;

// Without colours, unless the output is a terminal.
if (!process.stdout.isTTY) process.env.NO_COLOR = '1';

/** Runs all checks for a change. Each static check counts as one test. */
await buildPage();
await Promise.all([buildShell(), buildChatPage()]);
const checks = await Promise.all([
  check('Types', 'tsc', []),
  check('Lint', 'oxlint', ['--deny-warnings']),
  check('Format', 'prettier', ['--check', '--log-level', 'warn', '.']),
]);
await ensureChromium();
await tryForLightChromium();
const absent: string[] = await ensureOtherBrowsers();
if (!(await ensureKamailio())) absent.push('Kamailio');

const reportFile = 'dist/test-report.json';
await rm(reportFile, { force: true });
const exitCode = await run(bin('vitest'), [
  'run',
  // Prints a dot for each test, then the failures. Passing tests print nothing.
  '--reporter=dot',
  '--silent=passed-only',
  '--reporter=json',
  `--outputFile.json=${reportFile}`,
  ...process.argv.slice(2),
]);
const report = JSON.parse(await readFile(reportFile, 'utf8').catch(() => 'null')) as Report | null;

// Files that could not be loaded or prepared: they have no failed test.
const broken = report?.testResults.filter(
  (file) => file.status === 'failed' && !file.assertionResults.some(({ status }) => status === 'failed'),
);
let failed = (report?.numFailedTests ?? 0) + (broken?.length ?? 0) + checks.filter((ok) => !ok).length;
if (exitCode !== 0 && failed === 0) failed = 1;
const passed = (report?.numPassedTests ?? 0) + checks.filter((ok) => ok).length;

const skipped = absent.length
  ? `; skipped what needs ${new Intl.ListFormat('en').format(absent)}: not installed, and could not be fetched`
  : '';
console.log(`\n${passed} passed, ${failed} failed${skipped}`);
process.exit(failed ? 1 : 0);

async function check(name: string, program: string, args: string[]): Promise<boolean> {
  const ok = (await run(bin(program), args)) === 0;
  console.log(`${name}: ${ok ? 'ok' : 'failed'}`);
  return ok;
}
