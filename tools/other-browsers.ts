import { findProgram, install } from './programs.ts';

/** What each browser besides Chromium needs to be driven, and the Debian packages that bring it. */
const browsers = {
  Firefox: { 'firefox-esr': 'firefox-esr' },
  // Safari's engine. It has no mode without a window.
  WebKit: { WebKitWebDriver: 'webkit2gtk-driver', Xvfb: 'xvfb', 'dbus-run-session': 'dbus-daemon' },
};
export type OtherBrowser = keyof typeof browsers;

export const canDrive = (name: OtherBrowser): boolean =>
  Object.keys(browsers[name]).every((program) => findProgram(program));

/** Installs what lacks, and names the browsers that can't be had. */
export async function ensureOtherBrowsers(): Promise<OtherBrowser[]> {
  const names = Object.keys(browsers) as OtherBrowser[];
  for (const name of names) if (!canDrive(name)) await install(...Object.values(browsers[name]));
  return names.filter((name) => !canDrive(name));
}
