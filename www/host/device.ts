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

/** A browser may name its system's own setting, such as "C" or "en_US.UTF-8", which isn't a language's tag. */
function localeOf(languages: readonly string[]): Intl.Locale {
  for (const tag of languages) {
    try {
      return new Intl.Locale(tag);
    } catch {
      // The next one may be.
    }
  }
  return new Intl.Locale('en');
}

/**
 * The engine decides what works, so today's Edge is a Chrome: under its own name the app would take it for the
 * old one and leave out the softphone.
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
  // A tablet that passes for a Mac has a touch screen.
  if (platform.startsWith('Mac') && !maxTouchPoints) return { OS: 5 };
  return {};
}

/** A browser has no identifier of its own, so it keeps a made one. */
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
