import { findProgram, install, isProgram } from './programs.ts';

const names = ['chromium', 'chromium-browser', 'google-chrome-stable', 'google-chrome', 'chrome'];
const SHELL = 'chromium-headless-shell';

/**
 * Without the pages in which Chromium keeps its address bar's suggestions, and the process that it keeps ready
 * for the next site: no test sees them, and each window pays for them as much as for the app. Of two such lists
 * the last one counts, so those of Playwright's that matter here stand in it too.
 */
export const lean = [
  `--disable-features=${[
    'WebUIOmniboxPopup',
    'WebUIOmniboxAimPopup',
    'SpareRendererForSitePerProcess',
    'HttpsUpgrades',
    'HttpsFirstBalancedModeAutoEnable',
    'AvoidUnnecessaryBeforeUnloadCheckSync',
    'DestroyProfileOnBrowserClose',
    'OptimizationHints',
    'PaintHolding',
    'ThirdPartyStoragePartitioning',
  ].join()}`,
  // A test's page is gone before optimised code would have paid for itself.
  '--js-flags=--no-opt,--no-maglev',
];

/** Leads every host and port to the company on this port, and takes its own certificate. */
export const everyHostAt = (port: number): string[] => [
  '--ignore-certificate-errors',
  `--host-resolver-rules=MAP * 127.0.0.1:${port}`,
];

/** By it the chat knows a phone, and gives it another composer. */
export const phoneAgent =
  'Mozilla/5.0 (Linux; Android 14) AppleWebKit/537.36 (KHTML, like Gecko) Chrome/130.0.0.0 Mobile Safari/537.36';

/** The browser that DRAVIX_CHROMIUM names, else the first on the PATH. */
export function findChromium(): string | undefined {
  if (process.env.DRAVIX_CHROMIUM) return process.env.DRAVIX_CHROMIUM;
  const onMac = [
    '/Applications/Google Chrome.app/Contents/MacOS/Google Chrome',
    '/Applications/Chromium.app/Contents/MacOS/Chromium',
  ];
  return findProgram(...names) ?? onMac.find(isProgram);
}

const findShell = () => findProgram(SHELL);

/** For journeys: Chromium's engine without the windows around it saves a third of their time. */
export function findLightChromium(): string | undefined {
  return process.env.DRAVIX_CHROMIUM || findShell() || findChromium();
}

/** Finds the browser, or installs it. */
export async function ensureChromium(): Promise<string> {
  if (!findChromium()) await install('chromium');
  const found = findChromium();
  if (found) return found;
  throw new Error('The browser tests need Chromium: install it, or name it in DRAVIX_CHROMIUM.');
}

/** Where it can't be had, the tests only take longer. */
export async function tryForLightChromium(): Promise<void> {
  if (!process.env.DRAVIX_CHROMIUM && !findShell()) await install(SHELL);
}
