import { findProgram, install } from './programs.ts';

/** The programs for driving each browser besides Chromium, with the Debian packages that contain them. */
const browsers = {
  Firefox: { 'firefox-esr': 'firefox-esr' },
  // Safari's engine. It can't run without a window.
  WebKit: { WebKitWebDriver: 'webkit2gtk-driver', Xvfb: 'xvfb', 'dbus-run-session': 'dbus-daemon' },
};
export type OtherBrowser = keyof typeof browsers;

export const canDrive = (name: OtherBrowser): boolean =>
  Object.keys(browsers[name]).every((program) => findProgram(program));

/** Installs the missing programs, and gives the browsers that can be used. */
export async function ensureOtherBrowsers(): Promise<OtherBrowser[]> {
  const names = Object.keys(browsers) as OtherBrowser[];
  for (const name of names) if (!canDrive(name)) await install(...Object.values(browsers[name]));
  return names.filter((name) => !canDrive(name));
}
