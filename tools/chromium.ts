import { accessSync, constants } from 'node:fs';
import { delimiter, join } from 'node:path';
import { run } from './process.ts';

const names = ['chromium', 'chromium-browser', 'google-chrome-stable', 'google-chrome', 'chrome'];

/**
 * Without the pages in which Chromium keeps its address bar's suggestions: no test sees them, and each window
 * pays for them as much as for the app. Of two such lists the last one counts, so those of Playwright's that
 * matter here stand in it too.
 */
export const lean = [
  `--disable-features=${[
    'WebUIOmniboxPopup',
    'WebUIOmniboxAimPopup',
    'HttpsUpgrades',
    'HttpsFirstBalancedModeAutoEnable',
    'AvoidUnnecessaryBeforeUnloadCheckSync',
    'DestroyProfileOnBrowserClose',
    'OptimizationHints',
    'PaintHolding',
    'ThirdPartyStoragePartitioning',
  ].join()}`,
];

/** Leads every host and port to the company on this port, and takes its own certificate. */
export const everyHostAt = (port: number): string[] => [
  '--ignore-certificate-errors',
  `--host-resolver-rules=MAP * 127.0.0.1:${port}`,
];

/** The browser of the tests: the one that DRAVIX_CHROMIUM names, else the first on the PATH. */
export function findChromium(): string | undefined {
  if (process.env.DRAVIX_CHROMIUM) return process.env.DRAVIX_CHROMIUM;
  const folders = (process.env.PATH ?? '').split(delimiter);
  const candidates = [
    ...folders.flatMap((folder) => names.map((name) => join(folder, name))),
    '/Applications/Google Chrome.app/Contents/MacOS/Google Chrome',
    '/Applications/Chromium.app/Contents/MacOS/Chromium',
  ];
  return candidates.find(isProgram);
}

/** Finds the browser, or installs it where that needs no question (Debian, as root). */
export async function ensureChromium(): Promise<string> {
  const found = findChromium();
  if (found) return found;
  if (process.getuid?.() === 0 && isProgram('/usr/bin/apt-get')) {
    console.log('Installing Chromium …');
    const quiet = { DEBIAN_FRONTEND: 'noninteractive' };
    await run('apt-get', ['update', '-qq'], quiet);
    await run('apt-get', ['install', '-y', '-qq', 'chromium'], quiet);
    const installed = findChromium();
    if (installed) return installed;
  }
  throw new Error('The browser tests need Chromium: install it, or name it in DRAVIX_CHROMIUM.');
}

function isProgram(path: string): boolean {
  try {
    accessSync(path, constants.X_OK);
    return true;
  } catch {
    return false;
  }
}
