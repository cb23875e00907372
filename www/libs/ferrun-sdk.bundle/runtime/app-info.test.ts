import { afterEach, expect, test, vi } from 'vitest';
import { AppInfo, Platform } from './app-info.ts';

afterEach(() => vi.unstubAllGlobals());

test.each([
  ['Windows NT 10.0; Win64; x64; Xbox; Xbox One', { name: 'xbox' }],
  ['Windows NT 10.0; Win64; x64', { name: 'windows', version: '10.0' }],
  ['Linux; Android 10; SM-G973F', { name: 'android', version: '10' }],
  ['Macintosh; Intel Mac OS X 10_15_7', { name: 'mac', version: '10.15.7' }],
  ['iPhone; CPU iPhone OS 14_4 like Mac OS X', { name: 'ios', version: '14.4' }],
  ['X11; Linux x86_64', { name: 'linux' }],
  ['compatible', undefined],
])('the user agent "(%s)" is %j', (system, platform) => {
  vi.stubGlobal('navigator', { userAgent: `Mozilla/5.0 (${system}) AppleWebKit/537.36 (KHTML, like Gecko)` });
  expect(Platform.detectPlatform()).toEqual(platform);
});

test('each request has an identifier of its own, the page load one for all', () => {
  let count = 0;
  const info = new AppInfo({
    idGenerator: () => `Id${++count}`,
    correlationIdPrefix: 'Dravix_Web',
    enableAppHeader: true,
    app: { name: 'Dravix', version: '9.6' },
    platform: { name: 'Android' },
  });
  const app = 'app=dravix/9.6;platform=android;session=id1;';
  expect(info.getAppHeaders()).toEqual({
    'x-vorlund-correlation-id': 'dravix_web-Id2',
    'x-vorlund-app': app,
  });
  expect(info.getAppHeaders()).toEqual({
    'x-vorlund-correlation-id': 'dravix_web-Id3',
    'x-vorlund-app': app,
  });
});

test('without parameters only a bare identifier goes out', () => {
  expect(new AppInfo().getAppHeaders()).toEqual({
    'x-vorlund-correlation-id': expect.stringMatching(
      /^[\da-f]{8}-[\da-f]{4}-4[\da-f]{3}-[89ab][\da-f]{3}-[\da-f]{12}$/,
    ),
  });
});
