import { expect, test } from 'vitest';
import { readAccount, writeAccount } from './account-record.ts';

test.each([
  { jzvczyjIzsayu: 's', zuvServerIp: '10.0.0.1', zuvPort: 5060 },
  { raybaumSecret: 's', qvxServerIp: '10.0.0.1', qvxPort: 5060 },
])('an account with the fields %j is read in one form, and written as it came', (spelt) => {
  const received = JSON.parse(`{"__proto__":{"tenant":"x"},"toString":1,"contactID":"c100"}`);
  const account = readAccount({ ...received, ...spelt });
  expect(account).toMatchObject({ raybaumSecret: 's', qvxServerIp: '10.0.0.1', qvxPort: 5060, toString: 1 });
  expect(account.tenant).toBeUndefined();
  expect(writeAccount({ ...account, raybaumSecret: 'new' })).toEqual({
    toString: 1,
    contactID: 'c100',
    ...spelt,
    [Object.keys(spelt)[0]!]: 'new',
  });
});

test('flags that come as texts are flags', () => {
  const settings = { resetPasswordOnLogin: 'false', ferrunEnabledOnServer: 'true', upgradeFromCloud: 'true' };
  expect(readAccount({ ...settings, channelsSettings: { channelsServiceFlag: 'false' } })).toEqual({
    resetPasswordOnLogin: false,
    ferrunEnabledOnServer: true,
    upgradeFromCloud: 'true',
    channelsSettings: { channelsServiceFlag: false },
  });
});

test('codes that come as numbers are read as texts', () => {
  expect(readAccount({ heldOrdId: 40213, raybaumSecret: 7 })).toEqual({
    heldOrdId: '40213',
    raybaumSecret: '7',
  });
});
