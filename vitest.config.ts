import { playwright } from '@vitest/browser-playwright';
import { defineConfig } from 'vitest/config';
import { constants } from './tools/build.ts';
import { findChromium } from './tools/chromium.ts';
import { generate } from './tools/generate.ts';

await generate();
const define = await constants();
const setupFiles = ['test/setup.ts'];

// Three kinds of test, told apart by where they live and how they end:
//   x.test.ts       beside its source: pure code, in Node
//   x.page.test.ts  beside its source: code that needs a document, in a real page
//   test/*.test.ts  journeys: the built app in Chromium, against real servers
export default defineConfig({
  test: {
    projects: [
      {
        define: { ...define },
        test: {
          name: 'unit',
          setupFiles,
          include: ['{www,dev,tools}/**/*.test.ts'],
          exclude: ['**/*.page.test.ts'],
        },
      },
      {
        define: { ...define },
        // The app's page enforces the same.
        server: { headers: { 'Content-Security-Policy': "require-trusted-types-for 'script'" } },
        test: {
          name: 'page',
          setupFiles,
          include: ['www/**/*.page.test.ts'],
          browser: {
            enabled: true,
            headless: true,
            screenshotFailures: false,
            provider: playwright({ launchOptions: { executablePath: findChromium() } }),
            instances: [{ browser: 'chromium', viewport: { width: 1024, height: 768 } }],
          },
        },
      },
      {
        test: { name: 'journey', include: ['test/**/*.test.ts'], testTimeout: 30_000, hookTimeout: 30_000 },
      },
    ],
  },
});
