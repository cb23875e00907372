import { expect, test } from 'vitest';
import { describeBrowser } from './device.ts';

const windows = 'Mozilla/5.0 (Windows NT 10.0; Win64; x64)';
const mac = 'Mozilla/5.0 (Macintosh; Intel Mac OS X 10_15_7)';

test.each([
  [
    ['pt-BR', 'en'],
    'Win32',
    0,
    `${windows} AppleWebKit/537.36 (KHTML, like Gecko) Chrome/120.0.6099.71 Safari/537.36`,
    { LL: 'pt_BR', LO: 'BR', OS: 4, BF: 'chrome', majVer: 120, ver: '120.0.6099.71' },
  ],
  [
    ['zh-Hant-TW'],
    'Win32',
    0,
    `${windows} AppleWebKit/537.36 (KHTML, like Gecko) Chrome/120.0.0.0 Safari/537.36 Edg/120.0.2210.61`,
    { LL: 'zh_TW', LO: 'TW', OS: 4, BF: 'chrome', majVer: 120, ver: '120.0.0.0' },
  ],
  [
    ['C', 'de_DE.UTF-8', 'de'],
    'MacIntel',
    0,
    `${mac} AppleWebKit/605.1.15 (KHTML, like Gecko) Version/17.1 Safari/605.1.15`,
    { LL: 'de', OS: 5, BF: 'safari', majVer: 17, ver: '17.1' },
  ],
  [
    ['es-419'],
    'MacIntel',
    5,
    `${mac} AppleWebKit/605.1.15 (KHTML, like Gecko) CriOS/119.0.6045.109 Mobile/15E148 Safari/604.1`,
    { LL: 'es_419', LO: '419', BF: 'safari', majVer: 119, ver: '119.0.6045.109' },
  ],
  [
    ['en-GB'],
    'Linux x86_64',
    0,
    'Mozilla/5.0 (X11; Linux x86_64; rv:121.0) Gecko/20100101 Firefox/121.0',
    { LL: 'en_GB', LO: 'GB', BF: 'firefox', majVer: 121, ver: '121.0' },
  ],
  [
    ['C'],
    'Linux x86_64',
    0,
    'Mozilla/5.0 (X11; Linux x86_64) AppleWebKit/605.1.15 (KHTML, like Gecko) Version/60.5 Safari/605.1.15',
    { LL: 'en', BF: 'safari', majVer: 60, ver: '60.5' },
  ],
])('%s on %s', (languages, platform, maxTouchPoints, userAgent, data) => {
  expect(describeBrowser({ languages, platform, maxTouchPoints, userAgent })).toEqual({
    HM: platform,
    ...data,
  });
});
