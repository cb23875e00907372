import { findProgram, install, isProgram } from './programs.ts';

const names = ['chromium', 'chromium-browser', 'google-chrome-stable', 'google-chrome', 'chrome'];
const SHELL = 'chromium-headless-shell';

/**
 * Switches off the pages for the address bar's suggestions and the spare process for the next site. No test needs
 * them, and for each window they cost as much as the app. Of two such lists only the last one counts, so this
 * also repeats the necessary ones of Playwright.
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
  // No optimised code, as the page of a test is gone before that would save time.
  '--js-flags=--no-opt,--no-maglev',
];

/** Arguments that lead all hosts and ports to the company on this port, and accept its certificate. */
export const everyHostAt = (port: number): string[] => [
  '--ignore-certificate-errors',
  `--host-resolver-rules=MAP * 127.0.0.1:${port}`,
];

/** The user agent by which the chat recognises a phone, for which it has another composer. */
export const phoneAgent =
  'Mozilla/5.0 (Linux; Android 14) AppleWebKit/537.36 (KHTML, like Gecko) Chrome/130.0.0.0 Mobile Safari/537.36';

/** That of an app on an iPhone. The chat has other ways there with the keyboard and with files. */
export const iphoneAgent =
  'Mozilla/5.0 (iPhone; CPU iPhone OS 17_4 like Mac OS X) AppleWebKit/605.1.15 (KHTML, like Gecko) Mobile/15E148';

/** The browser that DRAVIX_CHROMIUM names, or the first one on the PATH. */
export function findChromium(): string | undefined {
  if (process.env.DRAVIX_CHROMIUM) return process.env.DRAVIX_CHROMIUM;
  const onMac = [
    '/Applications/Google Chrome.app/Contents/MacOS/Google Chrome',
    '/Applications/Chromium.app/Contents/MacOS/Chromium',
  ];
  return findProgram(...names) ?? onMac.find(isProgram);
}

const findShell = () => findProgram(SHELL);

/** For journeys: Chromium's engine without windows, which saves a third of their time. */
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

/** If it can't be installed, the tests only take longer. */
export async function tryForLightChromium(): Promise<void> {
  if (!process.env.DRAVIX_CHROMIUM && !findShell()) await install(SHELL);
}
