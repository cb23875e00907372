import type { PlatformData } from '../app/core/bridge/shell.ts';
import { inStorage } from './storage.ts';

type Navigator = Pick<globalThis.Navigator, 'languages' | 'platform' | 'userAgent' | 'maxTouchPoints'>;

/** The browser as a device: its language, system and family. */
export function describeBrowser({ languages, platform, userAgent, maxTouchPoints }: Navigator): PlatformData {
  const { language, region } = localeOf(languages);
  const [family, version] = browserVersion(userAgent);
  return {
    LL: region ? `${language}_${region}` : language,
    ...(region && { LO: region }),
    HM: platform,
    ...systemCode(platform, maxTouchPoints),
    BF: family,
    ver: version,
    majVer: parseInt(version) || 0,
  };
}

/**
 * The first language that is a valid tag. A browser may also name its system's own setting, such as "C" or
 * "en_US.UTF-8".
 */
function localeOf(languages: readonly string[]): Intl.Locale {
  for (const tag of languages) {
    try {
      return new Intl.Locale(tag);
    } catch {
      // No valid tag: the next one may be.
    }
  }
  return new Intl.Locale('en');
}

/**
 * The browser's family, by its engine, as that decides what works. Today's Edge counts as Chrome: the app would
 * take it for the old Edge and leave out the softphone.
 */
const families = [
  ['firefox', /Firefox\/([\d.]+)/],
  ['chrome', /Chrome\/([\d.]+)/],
  ['safari', /(?:Version|CriOS|FxiOS|EdgiOS)\/([\d.]+)/],
] as const;

function browserVersion(userAgent: string): [family: string, version: string] {
  for (const [family, pattern] of families) {
    const [, version] = pattern.exec(userAgent) ?? [];
    if (version) return [family, version];
  }
  return ['', ''];
}

function systemCode(platform: string, maxTouchPoints: number): Pick<PlatformData, 'OS'> {
  if (platform.startsWith('Win')) return { OS: 4 };
  // An iPad pretends to be a Mac, but has a touch screen.
  if (platform.startsWith('Mac') && !maxTouchPoints) return { OS: 5 };
  return {};
}

/** The browser's identifier. It has none of its own, so one is made and stored. */
export function deviceId(): string {
  const key = 'host.device';
  const kept = inStorage(() => localStorage.getItem(key));
  if (kept) return kept;
  const made = [...crypto.getRandomValues(new Uint32Array(4))].map((part) => part.toString(36)).join('');
  inStorage(() => localStorage.setItem(key, made));
  return made;
}

/** The way in which the user's system writes times. */
export const clock = {
  is24HourFormat: (): boolean =>
    new Intl.DateTimeFormat(undefined, { hour: 'numeric' }).resolvedOptions().hourCycle?.startsWith('h2') ??
    false,
  currentTimeZone: (): string => Intl.DateTimeFormat().resolvedOptions().timeZone,
};
