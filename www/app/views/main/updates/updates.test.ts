import { expect, test } from 'vitest';
import { build } from '../../../core/build.ts';
import { compareWithClientVersion, installerAddress } from './updates.ts';

const server = 'https://uc.test:8443';

test.each([
  ['/updates/client.msi', server, `${server}/updates/client.msi`],
  ['client.msi', 'https://downloads.test/desktop/', 'https://downloads.test/desktop/client.msi'],
  // As plain text behind the host, this would be another host with a user's name.
  ['@elsewhere.test/client.msi', server, `${server}/@elsewhere.test/client.msi`],
  ['//elsewhere.test/client.msi', server, undefined],
  ['https://elsewhere.test/client.msi', server, undefined],
  ['https://uc.test/client.msi', server, undefined],
  ['client.msi', 'http://staging.test/', undefined],
  ['javascript:alert(1)', server, undefined],
  ['client.msi', 'undefined/', undefined],
  [undefined, server, undefined],
])('the installer %s from %s', (file, from, expected) => {
  expect(installerAddress(file, from)).toBe(expected);
});

test('three parts of a version count', () => {
  Object.assign(build, { appVersionMajor: 9, appVersionMinor: 6, appVersionPoint: 1 });
  const newer = ['9.6.2', '9.10', '10.0.0.1', '9.6.1.999', '9.6', '8.99.99'].filter(compareWithClientVersion);
  expect(newer).toEqual(['9.6.2', '9.10', '10.0.0.1']);
  expect(() => compareWithClientVersion('latest')).toThrow('latest');
});
