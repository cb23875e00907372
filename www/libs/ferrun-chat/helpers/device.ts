/**
 * Reads from the user agent which browser and which system show the page. Both tables are searched
 * from the top, so a narrow pattern must stand above a wider one that also fits. The iOS version
 * is found separately, from the navigator's platform and appVersion.
 */
interface Browser {
  name: string;
  version: string;
  os: string;
}

/** The first pattern that fits counts: most browsers also name those that they grew out of. */
const browsers: [name: string, pattern: RegExp][] = [
  ['edge-ios', /EdgiOS\/([\d.]+)/],
  ['edge-chromium', /EdgA?\/([\d.]+)/],
  ['opera', /OPR\/([\d.]+)/],
  ['crios', /CriOS\/([\d.]+)/],
  ['fxios', /FxiOS\/([\d.]+)/],
  ['firefox', /Firefox\/([\d.]+)/],
  ['chromium-webview', /wv\).*Chrome\/([\d.]+)/],
  ['chrome', /Chrom(?:e|ium)\/([\d.]+)/],
  ['ios', /Version\/([\d.]+).*Mobile.*Safari/],
  ['safari', /Version\/([\d.]+).*Safari/],
  ['ios-webview', /AppleWebKit\/([\d.]+)/],
];

/**
 * Android must stay above Linux, as its agents usually name both.
 */
const systems: [name: string, pattern: RegExp][] = [
  ['iOS', /iP(?:hone|od|ad)/],
  ['Android OS', /Android/],
  ['Windows', /Windows/],
  ['Chrome OS', /CrOS/],
  ['Mac OS', /Macintosh/],
  ['Linux', /Linux|X11/],
];

export function detectBrowser(agent = navigator.userAgent): Browser | null {
  const [name, pattern] = browsers.find(([, each]) => each.test(agent)) ?? [];
  if (!name) return null;
  const os = systems.find(([, each]) => each.test(agent))?.[0] ?? 'unknown';
  // The same pattern has just matched, and without a global flag it keeps no position, so the
  // result and its group exist.
  return { name, version: pattern!.exec(agent)![1]!, os };
}

export function getIosVersion({ platform, appVersion } = navigator): number[] | null {
  // The third number may be absent: "OS 15_4" gives [15, 4, 0], as the default below fills the
  // gap.
  const found = /iP(hone|od|ad)/.test(platform) && /OS (\d+)_(\d+)_?(\d+)?/.exec(appVersion);
  return found ? found.slice(1).map((part = '0') => Number(part)) : null;
}

export const isMobile = (): boolean =>
  /Android|webOS|iPhone|iPad|iPod|BlackBerry|IEMobile|Opera Mini/i.test(navigator.userAgent);
