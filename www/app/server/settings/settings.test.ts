import { expect, test } from 'vitest';
import { decryptText, encryptText } from '../../core/text/openssl-aes.ts';
import { Device } from './device.fixture.ts';

const passphrase = 'Wq3ZtRv8Nc2HyJx6Fm9KdPs4Gu7LbTa5';

async function deviceWith(tree: unknown): Promise<Device> {
  const device = new Device();
  device.files.set('settings.txt', `encrypted:${await encryptText(JSON.stringify(tree), passphrase)}`);
  return device;
}

function onDisk(device: Device): any {
  const text = device.files.get('settings.txt')!;
  expect(text).toMatch(/^encrypted:/);
  return JSON.parse(decryptText(text.slice('encrypted:'.length), passphrase));
}

const leaf = <Value>(value: Value) => ({ value, access: 28 });

/** A configured tree: the account on the server, and the softphone's. */
const annas = (password = 'her password') => ({
  accounts: {
    name_of_account: {
      zam: { server_ip: leaf('css.example'), user_name: leaf('anna'), password: leaf(password) },
      pbx: { sip_user_name: leaf('201') },
    },
  },
  general: { log_level: leaf(28), use_softphone: leaf(true) },
  provisioned: { accounts: { name_of_account: { zam: { password: leaf(password) } } } },
});

test('what was set is there at the next start', async () => {
  const device = new Device();
  const first = await device.start();
  await first.SETTINGS.load();
  first.SETTINGS.set('notify.chat', false);
  first.settings.licenseAccepted = true;
  await first.SETTINGS.save();

  const next = await device.start();
  await next.SETTINGS.load();
  expect(next.SETTINGS.get('notify.chat')).toBe(false);
  expect(next.SETTINGS.get('notify.fax')).toBe(true);
  expect(next.settings.licenseAccepted).toBe(true);
});

test.each([
  ['plain JSON', '{"general":{"log_level":{"value":28}}}'],
  ['broken into lines', 'encrypted:U2FsdGVkX18BAgMEBQYHCNYK\nveTVe2w+s3GsWU2MaGw=\n'],
])('reads a file that is %s', async (_, text) => {
  const device = new Device();
  device.files.set('settings.txt', text);
  const app = await device.start();
  await app.SETTINGS.load();
  expect(app.settings.logLevel).toBe(31);
  await app.SETTINGS.save();
  expect(device.written).toEqual(['settings.txt']);
});

test.each([
  ['damaged', 'encrypted:U2FsdGVkX18BAgMEBQYHCNYKveTVe3w+s3GsWU2MaGw='],
  ['cut short', 'encrypted:U2FsdGVkX18BAgMEBQYHCNYKveTVe2w+s3G'],
  ['wrongly keyed', `encrypted:${await encryptText('{"logLevel":31}', 'another')}`],
  ['no JSON', `encrypted:${await encryptText('sip_password: 4711', passphrase)}`],
  ['plain text', 'sip_password: 4711'],
  ['no record', '["sip_password: 4711"]'],
])('a file that is %s is kept beside the new one', async (_, text) => {
  const device = new Device();
  device.files.set('settings.txt', text);
  const { SETTINGS } = await device.start();
  await expect(SETTINGS.load()).rejects.toThrow('settings.txt');
  await SETTINGS.save();
  expect(device.files.get('settings.txt.bad')).toBe(text);
  expect(device.written).toEqual(['settings.txt.bad', 'settings.txt']);
  expect(onDisk(device).notify.chat.value).toBe(true);
  expect(device.logged.join()).not.toContain('4711');
});

test('the changes of one turn are written once, and the newest last', async () => {
  const device = new Device();
  const { SETTINGS } = await device.start();
  await SETTINGS.load();
  for (let count = 1; count <= 50; count++) SETTINGS.set('general.config_version', count);
  const first = SETTINGS.save();
  await new Promise((resolve) => setTimeout(resolve));

  // The first write is under way; all that follows shares the next.
  for (let count = 51; count <= 100; count++) SETTINGS.set('general.config_version', count);
  const second = SETTINGS.save();
  await first;
  expect(onDisk(device).general.config_version.value).toBe(50);
  await second;
  expect(onDisk(device).general.config_version.value).toBe(100);
  expect(device.written).toEqual(['settings.txt', 'settings.txt']);
});

test('a failed write rejects, and the next one writes everything', async () => {
  const device = new Device();
  const { SETTINGS } = await device.start();
  await SETTINGS.load();
  device.full = true;
  SETTINGS.set('general.config_version', 1);
  await expect(SETTINGS.save()).rejects.toThrow();
  device.full = false;
  await SETTINGS.save();
  expect(onDisk(device).general.config_version.value).toBe(1);
});

test('a save during the load does not overwrite what is being read', async () => {
  const device = await deviceWith(annas());
  const { SETTINGS } = await device.start();
  void SETTINGS.load();
  await SETTINGS.save();
  expect(onDisk(device).accounts.name_of_account.zam.user_name.value).toBe('anna');
});

test('what does not fit the defaults stays out', async () => {
  const device = new Device();
  const refused = (invalidAt: number) => ({ user: 'anna', invalidAt, type: 1 });
  const text = JSON.stringify({
    notify: { incoming: { value: false, audibleRinging: { value: 'yes' } }, chat: 'off' },
    vmNumber: { value: 4 },
    general: { own: { value: 'kept' } },
    invalidCredsCache: { 'her password': refused(Date.now()), ahead: refused(Date.now() + 360_000) },
  });
  device.files.set('settings.txt', text.replaceAll('{"value"', '{"__proto__":{"polluted":1},"value"'));
  const app = await device.start('win10');
  await app.SETTINGS.load();

  const { notify, vmNumber, general, invalidCredsCache } = app.settings;
  expect(notify?.incoming).toMatchObject({ value: false, audibleRinging: { value: true } });
  expect(notify?.chat?.value).toBe(true);
  expect(vmNumber).toBe(-1);
  expect(general?.own).toEqual({ value: 'kept' });
  for (const record of [notify?.incoming, general?.own, {}]) expect(record).not.toHaveProperty('polluted');
  expect(Object.keys(invalidCredsCache!)).toEqual([expect.stringMatching(/^sha256:/)]);
});

test('a user marks what he changes, where the access mask lets anyone change it', async () => {
  const app = await new Device().start();
  await app.SETTINGS.load();
  const { SETTINGS } = app;
  SETTINGS.set('general.show_dialpad', { value: true, access: 28 });
  SETTINGS.set('general.config_version', { value: 1, access: 28 });
  SETTINGS.set('general.is_acd', true, 5);
  SETTINGS.getSettingsFromDottedString('general.config_version').access = '28';
  const general = app.settings.general!;
  for (const record of Object.values(general)) delete record.userChanged;

  SETTINGS.set('general.config_version', '1');
  expect(general.config_version).toEqual({ value: '1', access: '28' });
  SETTINGS.set('general.config_version', 2);
  SETTINGS.set('general.show_dialpad', false, 1);
  SETTINGS.set('general.is_acd', false);
  expect(general).toMatchObject({
    config_version: { value: 2, userChanged: true },
    show_dialpad: { value: false, access: 28, userChanged: true },
    is_acd: { value: false, access: 5 },
  });
  expect(general.is_acd).not.toHaveProperty('userChanged');
  expect(SETTINGS.getIsConfigurableFromSetting('general.show_dialpad')).toBe(8);
  expect(SETTINGS.getIsConfigurableFromSetting('general.show_dialpad', true)).toBe(0);
  await SETTINGS.save();
});

test('a secret that is set stays out of the log', async () => {
  const device = new Device();
  const { SETTINGS } = await device.start();
  SETTINGS.set('accounts.name_of_account.pbx.sip_password', 'topsecret');
  SETTINGS.set('voicemailPIN', 'topsecret');
  SETTINGS.set('general.call_mode', 'audio');
  SETTINGS.printSettingsToLog();
  await SETTINGS.save();
  expect(device.logged.join('\n')).toContain('general.call_mode set to audio');
  expect(device.logged.join('\n')).toContain('pbx.sip_password set to Hash: ');
  expect(device.logged.join('\n')).not.toContain('topsecret');
});

test('looking up a missing setting creates it only when asked to', async () => {
  const app = await new Device().start();
  expect(app.SETTINGS.get('general.is_acd')).toBeUndefined();
  expect(app.SETTINGS.get('constructor.name' as 'upn')).toBeUndefined();
  expect(app.settings).toEqual({});
  Object.assign(app.settings, { general: 'a plain value' });
  app.SETTINGS.getSettingsFromDottedString('general.is_acd');
  expect(app.settings).toEqual({ general: { is_acd: { access: 15 } } });
});

test('a browser has the whole file only after its login, with what changed before on top', async () => {
  const device = await deviceWith({
    ...annas(''),
    callFloaterEnabled: false,
    contactsToPull: [['1'], ['2'], ['3']],
  });
  const app = await device.start('browser');
  await app.SETTINGS.load();
  expect(app.settings.accounts?.name_of_account).not.toHaveProperty('pbx');

  app.SETTINGS.set('general.use_softphone', false);
  app.SETTINGS.setAccountValue('password', 'typed');
  app.settings.contactsToPull = [['3']];
  await app.SETTINGS.save();
  expect(device.written).toEqual([]);

  app.SETTINGS.setLoggedIn();
  // Changed while the rest of the file is being read.
  app.SETTINGS.setCallFloaterEnabled(true);
  await app.SETTINGS.loaded();
  expect(app.SETTINGS.get('general.use_softphone')).toBe(false);
  expect(app.SETTINGS.get('accounts.name_of_account.pbx.sip_user_name')).toBe('201');
  expect(app.settings.callFloaterEnabled).toBe(true);
  expect(app.settings.contactsToPull).toEqual([['3']]);
  Object.assign(app.settings, { newPassword: 'waits', corpSearchString: '2800,,4711#' });
  await app.SETTINGS.save();

  // The tree has the passwords. The file has neither them nor the configuration's copy.
  expect(app.SETTINGS.get('accounts.name_of_account.zam.password')).toBe('typed');
  const saved = onDisk(device);
  expect(saved).not.toHaveProperty('newPassword');
  expect(saved).not.toHaveProperty('corpSearchString');
  expect(saved.accounts.name_of_account.zam.password).toEqual(leaf(''));
  expect(saved.provisioned.accounts.name_of_account.zam.password).toEqual(leaf(''));
  expect(saved.accounts.name_of_account.pbx.sip_user_name.value).toBe('201');
});

test.each([
  ['before the login', true],
  ['while the rest of the file is being read', false],
])('after a reset %s nothing of the old file comes back', async (_, before) => {
  const device = await deviceWith(annas(''));
  const app = await device.start('browser');
  await app.SETTINGS.load();
  if (!before) app.SETTINGS.setLoggedIn();
  app.SETTINGS.reset(app.settings);
  app.SETTINGS.set('accounts.name_of_account.zam.user_name', 'berta');
  app.SETTINGS.setLoggedIn();
  await app.SETTINGS.save();
  expect(onDisk(device).accounts.name_of_account.zam.user_name.value).toBe('berta');
  expect(app.settings.accounts?.name_of_account).not.toHaveProperty('pbx');
  expect(onDisk(device).accounts.name_of_account).not.toHaveProperty('pbx');
});

test('a reset keeps what belongs to the device, and cloud tokens with all that goes with them', async () => {
  const app = await new Device().start('win10');
  const kept = { licenseAccepted: true, sipInstanceIdUuid: leaf('uuid'), defaultCameraId: 'cam' };
  app.SETTINGS.reset({ ...kept, upn: leaf('anna@example'), vmNumber: 7 });
  expect(app.settings).toMatchObject({ ...kept, vmNumber: -1, defaultCameraName: '' });
  expect(app.settings).not.toHaveProperty('upn');
  app.SETTINGS.reset({ refresh_token: leaf('r'), upn: leaf('anna@example'), ferrunTenant: leaf('dev') });
  expect(app.settings).toMatchObject({ upn: leaf('anna@example'), ferrunTenant: leaf('dev') });
});
