import { standardStatuses } from '../company/account.ts';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { startCompany, type Running } from '../start.ts';
import { ask, servlet } from '../strict-client.ts';

let company: Running;
let lines: string[];

beforeEach(async () => {
  lines = [];
  company = await startCompany({ clientVersion: '9.6.1', log: (line) => lines.push(line) });
});
afterEach(() => company.close());

test('a login and the first sync find all they ask for, in their order', async () => {
  const { port } = company;
  const asked = await ask(port, 'POST /kvt/v1/wzauthstatus?cacheoverride=0.1', { body: 'username=ann' });
  expect(asked.json).toEqual({ status: false, error_code: 0, auth_provider: 'ZAM' });

  const account = (await servlet(port, 'getAccountInfo')).result;
  expect(account).toMatchObject({
    contactID: 'c100',
    tenant: 't1',
    pbxType: 'VORLUND_8820',
    firstName: 'Ann',
  });
  const own = (await servlet(port, 'getDirectoryContacts', { contactIds: { contactId: ['c100', 'nobody'] } }))
    .result;
  expect(own.contact.map(({ id }: { id: string }) => id)).toEqual(['c100']);
  expect(own.contact[0].presences.presence[0]).toMatchObject({
    login: account.sipUserID,
    presenceType: 'VorlundRAD',
  });
  expect((await servlet(port, 'getVersion')).result.serverVersion).toBe('9.6.1.0');
  expect((await servlet(port, 'getServerInfo')).result).toEqual({});
  expect((await servlet(port, 'getFeaturesV2')).result.feature).toContain('Presence');
  const { destination } = (await servlet(port, 'getDestinations')).result;

  const zone = { accountInfo: { ...account, timeZone: 'Asia/Tokyo', pbxType: 'KOLBREK_Q770' } };
  await servlet(port, 'setAccountInfo', zone);
  const kept = (await servlet(port, 'getAccountInfo')).result;
  expect([kept.timeZone, kept.pbxType]).toEqual(['Asia/Tokyo', 'VORLUND_8820']);

  const calendar = 'com.vorlund.calstatus.client.model.GetCalstatusSettingsV2';
  expect((await servlet(port, 'getCalstatusSettingsV2', {}, 'ann:pw1', calendar)).result).toMatchObject({
    calstatusEnabled: '0',
  });
  const current = (await servlet(port, 'getCurrentStatus')).result;
  const ids = destination.map(({ id }: { id: string }) => Number(id));
  expect(ids).toContain(current.destinationIds.destinationId[0]);
  expect((await ask(port, 'GET /kvt/rest/api/v1/me/adminsettings', { as: 'ann:pw1' })).text).toBe('');
  const channels = await ask(port, 'GET /kvt/rest/api/v1/channels/deployment', { as: 'ann:pw1' });
  expect(channels.json._links.wssUrl.href).toMatch(/^ws:/);
  expect((await ask(port, 'GET /kvt/rest/api/v1/keystore', { as: 'bob:pw1' })).json).toEqual([]);

  for (const [method, member, req] of [
    ['getDialDigitRegex', 'regex', { regexType: 'JAVASCRIPT' }],
    ['getEnterprisePeerDialPrefixs', 'nameValues'],
    ['getStatuses', 'status'],
    ['getCorpContactGroups', 'corpContactGroup'],
    ['getCorpContactGroupMembers', 'corpContactGroupMember', { corpGroupId: 7 }],
    ['getCorporateLocations', 'corporateLocation'],
    ['getCallLogs', 'callLog', { type: 'MISSED' }],
  ] as const) {
    expect((await servlet(port, method, req)).result[member], method).toBeInstanceOf(Object);
  }
  expect(company.arrivals.all.map(({ name }) => name).slice(1, 4)).toEqual([
    'getAccountInfo',
    'getDirectoryContacts',
    'getVersion',
  ]);
  expect(lines).toEqual([]);
});

test.each([
  ['ann:wrong', 401],
  ['nobody:pw1', 401],
  [undefined, 401],
  ['ANN@uc.test:pw1', 200],
])('as %s a request ends with %i', async (as, status) => {
  const body = { class: 'com.vorlund.kvt.ws.model.GetVersion', method: 'getVersion', req: {} };
  for (const what of ['POST /kvt/json/JsonServlet', 'GET /kvt/rest/api/v1/keystore']) {
    expect((await ask(company.port, what, { as, body })).status).toBe(status);
  }
});

test('the servlet refuses what isn’t written as clients write it', async () => {
  const model = 'com.vorlund.kvt.ws.model';
  const good = `{"class":"${model}.SetCurrentStatusIMInlineText","method":"setCurrentStatusIMInlineText","req":{"imInlineText":"caf\\u00e9"}}`;
  for (const [body, isGood] of [
    [good, true],
    [good.replace('\\u00e9', 'é'), false],
    [good.replace(',"method"', ', "method"'), false],
    [good.replace('SetCurrent', 'GetCurrent'), false],
    ['<html>', false],
  ] as const) {
    const { json } = await ask(company.port, 'POST /kvt/json/JsonServlet', { as: 'ann:pw1', body });
    expect('servererror' in json, body).toBe(!isGood);
  }
  expect((await servlet(company.port, 'getCurrentStatus')).result.imInlineText).toBe('café');
});

test('an unknown operation is answered, and named in the output', async () => {
  expect(await servlet(company.port, 'getWeather')).toEqual({ result: {} });
  expect((await ask(company.port, 'GET /kvt/rest/api/v1/weather', { as: 'ann:pw1' })).status).toBe(404);
  expect(lines).toHaveLength(2);
  expect(lines[0]).toContain('getWeather');
});

test('a page of another origin may send requests, and can read the date', async () => {
  const headers = { origin: 'https://app.test', 'access-control-request-method': 'PUT' };
  const before = await ask(company.port, 'OPTIONS /kvt/rest/api/v1/keystore', { headers });
  expect(before.status).toBe(204);
  expect(before.headers['access-control-allow-methods']).toContain('PUT');
  expect(before.headers['access-control-allow-headers']).toContain('x-vorlund-tenant');
  const refused = await ask(company.port, 'GET /kvt/rest/api/v1/keystore', { headers });
  expect(refused.headers).toMatchObject({ 'access-control-allow-origin': 'https://app.test' });
  expect(refused.headers['access-control-expose-headers']).toBe('Date, x-vorlund-correlation-id');
});

test('a status that was set is the current one', async () => {
  const status = { ...standardStatuses()[0], id: 0, name: 'Lunch' };
  const added = (await servlet(company.port, 'addStatus', { status })).result;
  expect(added).toMatchObject({ name: 'Lunch', isEditable: true });
  await servlet(company.port, 'setCurrentStatusId', { statusId: added.id });
  expect((await servlet(company.port, 'getCurrentStatus')).result.name).toBe('Lunch');
  const { apperror } = await servlet(company.port, 'setCurrentStatusId', { statusId: 99 });
  expect(apperror.code).toBe('OBJECT_NOT_FOUND');
});

test('a new password needs the old one, and a mailed token works once', async () => {
  const { port } = company;
  const change = (password: string, currentPassword: string) =>
    servlet(port, 'editAccountCredential', {
      accountCredential: { password, username: 'ann', currentPassword },
    });
  expect((await change('Summer!1', 'wrong')).apperror).toBeDefined();
  expect((await change('abc', 'pw1')).apperror.code).toBe('PASSWORD_TOO_SHORT');
  expect((await change('Summer!1', 'pw1')).result).toEqual({ password: 'Summer!1' });
  expect((await ask(port, 'GET /kvt/rest/api/v1/keystore', { as: 'ann:pw1' })).status).toBe(401);

  expect((await ask(port, 'POST /kvt/unauth/api/v1/users/ann%40uc.test/password/token?ent=t1')).status).toBe(
    202,
  );
  const token = new URL(company.company.mails[0]!.text).searchParams.get('token')!;
  const reset = (user: string) =>
    ask(port, `POST /kvt/unauth/api/v1/users/${user}/password?ent=t1`, {
      body: { newPassword: 'Winter!2', authToken: token },
    });
  expect((await reset('bob')).status).toBe(401);
  expect((await reset('ann')).status).toBe(200);
  expect((await reset('ann')).status).toBe(401);
  expect((await ask(port, 'GET /kvt/rest/api/v1/keystore', { as: 'ann:Winter!2' })).status).toBe(200);
});

test('a picture is sent again only when it changed', async () => {
  const picture = (id: string, headers = {}) =>
    ask(company.port, `GET /kvt/fs/contact/${id}/image`, { as: 'ann:pw1', headers });
  const first = await picture('c100');
  expect([...first.bytes.subarray(0, 3)]).toEqual([0xff, 0xd8, 0xff]);
  const seen = { 'if-modified-since': first.headers['last-modified']! };
  expect((await picture('c100', seen)).status).toBe(304);
  await servlet(company.port, 'setAccountPicture', { accountPicture: { picture: { val: 'FFD8FFE0' } } });
  expect((await picture('c100', seen)).bytes.toString('hex')).toBe('ffd8ffe0');
  expect((await picture('c107')).status).toBe(404);
});

test('voicemail opens with its PIN, and its sound can be fetched', async () => {
  const voicemail = (method: string, name: string, req: object) =>
    servlet(company.port, method, req, 'ann:pw1', `qxviewservice.${name}`);
  const wrong = await voicemail('getQxmMessages', 'StartSessionRequest', { mailbox: '2001', pin: '0000' });
  expect(wrong.apperror.message.parameters.parameter).toEqual(['Invalid passcode']);
  const { messages } = (
    await voicemail('getQxmMessages', 'StartSessionRequest', { mailbox: '2001', pin: '1234' })
  ).result;
  const [{ recordingID }] = messages;
  const { messageUrl } = (
    await voicemail('getQxmMessageUrl', 'GetMessageUrlRequest', { recordingID, sessionHandle: '2001::1234' })
  ).result;
  const sound = await ask(
    company.port,
    `GET ${new URL(messageUrl).pathname.replace('.wav', '.mp3')}${new URL(messageUrl).search}`,
  );
  expect(sound.headers['content-type']).toBe('audio/mpeg;charset=UTF-8');
  expect(sound.bytes.length).toBeGreaterThan(4000 * messages[0].length * 0.9);
});

test('the keystore keeps entries until they are deleted', async () => {
  const keystore = (what: string, body?: object) => {
    const [method, path] = what.split(' ');
    return ask(company.port, `${method} /kvt/rest/api/v1/keystore${path}`, { as: 'ann:pw1', body });
  };
  const entry = { key: '17.5_shortcut', value: '{"type":1}' };
  expect((await keystore('POST /', entry)).status).toBe(200);
  await keystore('PUT /list', [{ ...entry, value: '{"type":2}' }]);
  await keystore('PUT ', { ...entry, value: '{"type":3}', index: 0, editable: false });
  const [locked, last] = (await keystore('GET ')).json.slice(-2);
  expect(last).toEqual({ key: entry.key, value: '{"type":3}' });
  expect((await keystore(`DELETE /${locked.key}`)).status).toBe(403);
  expect((await keystore('PUT ', { ...entry, key: 'unknown' })).status).toBe(404);
  expect((await keystore('DELETE /17.5_shortcut')).json).toEqual({ deleted: true });
  expect((await keystore('DELETE /17.5_shortcut')).status).toBe(404);
});
