import { readdirSync, readFileSync } from 'node:fs';
import { playwright } from '@vitest/browser-playwright';
import { defineConfig } from 'vitest/config';
import { constants, SQLITE } from './tools/build.ts';
import { findChromium, lean } from './tools/chromium.ts';
import { generate } from './tools/generate.ts';

await generate();
const define = await constants();
const setupFiles = ['test/setup.ts'];

/** Only what hangs runs into them: on a busy machine everything takes longer, and is right all the same. */
const patience = {
  testTimeout: 30_000,
  hookTimeout: 30_000,
  expect: { poll: { timeout: process.env.DRAVIX_LATE ? 60_000 : 20_000 } },
};
/** A journey is many waits, and each of them has its own limit. */
const journeyPatience = { ...patience, testTimeout: 300_000, hookTimeout: 120_000 };

const unit = { sequence: { groupOrder: 0 }, ...patience, setupFiles };

const sources = readdirSync('www', { recursive: true, encoding: 'utf8' })
  .filter((file) => file.endsWith('.ts'))
  .map((file) => ({ path: `www/${file}`, text: readFileSync(`www/${file}`, 'utf8') }));

/** Unit tests that set the time zone. It belongs to a process: these get one each, as all others are faster without. */
const zoned = sources.filter(({ text }) => text.includes("stubEnv('TZ'")).map(({ path }) => path);

/** The packages that the page imports. One that the bundler found only during a test would reload the test. */
const packages = sources
  .filter(({ path }) => !/(?<!\.page)\.test\.ts$/.test(path))
  .flatMap(({ text }) => [
    ...text.matchAll(/(?:^(?:import|export|\}) (?!type ).*from |\bimport\()'([@a-z][^':?]*)'/gm),
  ])
  .map(([, name]) => name!)
  .filter((name) => !/^vitest|\.css$/.test(name));

// Three kinds of test, told apart by where they live and how they end. One kind runs after the other, so that
// browsers have the machine to themselves.
//   x.test.ts       beside its source: pure code, in Node
//   x.page.test.ts  beside its source: code that needs a document, in a real page
//   test/*.test.ts  journeys: the built app in Chromium, against real servers
export default defineConfig({
  test: {
    // For all projects; a project's own is not read. On a busy machine the first page waits long for the bundler.
    browser: { connectTimeout: 300_000 },
    projects: [
      {
        define: { ...define },
        test: {
          name: 'unit',
          ...unit,
          pool: 'threads',
          include: ['{www,dev,tools}/**/*.test.ts'],
          exclude: ['**/*.page.test.ts', ...zoned],
        },
      },
      { define: { ...define }, test: { name: 'unit, in a time zone', ...unit, include: zoned } },
      {
        define: { ...define },
        // SQLite finds its other files by its own address.
        optimizeDeps: { include: [...new Set(packages)].sort(), exclude: [SQLITE] },
        server: {
          headers: {
            // The app's page enforces the same.
            'Content-Security-Policy': "require-trusted-types-for 'script'",
            // Each test loads some 800 modules. In a single run they stay as they are.
            ...(process.argv.includes('run') && { 'Cache-Control': 'max-age=3600' }),
          },
        },
        test: {
          name: 'page',
          sequence: { groupOrder: 1 },
          ...patience,
          setupFiles,
          include: ['{www,dev}/**/*.page.test.ts'],
          browser: {
            enabled: true,
            headless: true,
            screenshotFailures: false,
            provider: playwright({ launchOptions: { executablePath: findChromium(), args: lean } }),
            instances: [{ browser: 'chromium', viewport: { width: 1024, height: 768 } }],
          },
        },
      },
      {
        test: {
          name: 'journey',
          sequence: { groupOrder: 2 },
          ...journeyPatience,
          // All their state is in a company and a browser of their own: a worker loads the servers' code once.
          isolate: false,
          include: ['test/**/*.test.ts'],
          globalSetup: 'tools/fresh-build.ts',
        },
      },
    ],
  },
});
