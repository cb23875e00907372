import type { Page } from 'playwright-core';
import { beforeEach, expect, test } from 'vitest';
import { referenceOf } from '../dev/servers/company/calls/index.ts';
import type { globals } from '../www/app/globals.ts';
import { useBrowser } from './browser.ts';
import { useCompany } from './company.ts';

type Services = (typeof globals)['SERVICES'];
type Calls = { [Name in keyof Services]?: Parameters<Services[Name]> };

const unanswered: string[] = [];
const company = useCompany({
  log: (line) => void unanswered.push(...(/^Not answered: (.*)/.exec(line) ?? []).slice(1)),
});
const browser = useBrowser(company.browserArgs);
let page: Page;

beforeEach(async () => {
  page = await browser.newPage();
  await page.goto(company.address);
  // When this button is there, the start has read the settings.
  await page.getByRole('button', { name: 'Accept' }).waitFor();
  const { password } = company.servers.company.names.get('ann')!;
  await page.evaluate((given) => {
    const { COMMS, SETTINGS } = globalThis as unknown as typeof globals;
    SETTINGS.set('currentServerVersion', '9.6.1.0');
    COMMS.setServer('uc.test', 'ann', given);
  }, password);
});

/** Calls the operations one after another, and gives the failures. */
function failuresOf(calls: Calls): Promise<Record<string, unknown>> {
  return page.evaluate(async (given) => {
    const { SERVICES } = globalThis as unknown as typeof globals;
    const failures: Record<string, unknown> = {};
    for (const [name, values] of Object.entries(given)) {
      const operation = SERVICES[name as keyof Services] as (...values: unknown[]) => Promise<unknown>;
      await operation(...values).catch((error) => (failures[name] = error ?? 'refused'));
    }
    return failures;
  }, calls);
}

const audit = { addressUuid: 'c100', clientType: 'browser', requestTime: 1, vnhInfo: 'Build - 1' };

test('the server takes every operation', async () => {
  const failures = await failuresOf({
    getServerVersion: [true],
    getServerInfo: ['uc.test', 'ann', 'pw1', true],
    getAccountInfo: [],
    setAccountInfo: [{ timeZone: 'Europe/Paris' }],
    setAccountPicture: ['FFD8FFE0'],
    setAccountIsVideoCapable: ['ann', true],
    getFeatures: [],
    getFeaturesV2: [],
    fetchFeaturesV2: ['uc.test', 'bob', 'pw1'],
    getDestinations: [],
    getCLINumbers: [],
    getTqSevenCLINumbers: [],
    getCtiDevices: ['2001'],
    getTerminalData: ['2001'],
    getCtiDeviceLabels: ['2001'],
    setCtiDeviceLabel: [{ number: '2001', deviceId: 'dev!3', customLabel: 'Schreibtisch é' }],
    deleteCtiDeviceLabel: [{ number: '2001', deviceId: 'dev!3', customLabel: 'Schreibtisch é' }],
    getPasswordStrength: [],
    getAdminSettings: [],
    getUserFerrunToken: [],
    getDialDigitRegex: [],
    getPeerDialPrefixes: [],
    sendClaimRegistration: [501, 'G', 'START'],
    getCallLogs: ['MISSED'],
    getCallLogsByDate: ['INCOMING', '2026-01-01'],
    deleteCallLogs: [['a']],
    deleteAllCallLogs: [],
    startVoicemailSession: ['2001', '1234'],
    changeMailboxPin: ['1234', '4711', '2001'],
    getChangedContacts: ['', true],
    getContacts: [['c101']],
    getExternalContacts: ['R&D?'],
    getGroupsList: [],
    getCorporateLocations: [],
    addCorporateLocation: [{ id: 7 }],
    getAllKeyStore: [],
    getStatuses: [],
    createDefaultStatuses: ['en'],
    getCurrentStatus: [],
    SetCurrentStatusIMInlineText: ['At lunch 🍝'],
    setImStatus: ['Idle'],
    getStatusAlarms: ['Europe/Berlin'],
    getCalCredentials: [],
    updateGoogleCredentials: ['ann'],
    updateExchangeCredentials: ['ann@uc.test', 'ann', null],
    updateCalStatusSettings: [{ tobusyStatusid: 1 }],
    updateFeatureAccess: [{ calstatusEnabled: true }],
    getGroupInfo: [],
    getGroupInfoForTN8820: ['t1', '2001'],
    updateGroupPresence: [true, company.servers.company.names.get('ann')!.extension, '2900'],
    updateGlobalGroupPresence: [true],
    getWhiteListMembers: [],
    addWhiteListMembers: [['bob@uc.test']],
    removeWhiteListMembers: [['bob@uc.test']],
    sendRequestToGetWhiteListed: [['bob@uc.test']],
    getPendingRequestsPresencePrivacy: [],
    rejectRequestPresencePrivacy: [['bob@uc.test']],
    getZebServerInfo: [],
    updateZebCredentials: ['ann', 'pw1'],
    raybaumAuditLog: [{ ...audit, uniqueDeviceId: 'd1' }, 'POST'],
    virtualRaybaumAuditLog: [audit, 'POST'],
  });
  expect(failures).toEqual({});
  // Operations whose answer this company doesn't need to give.
  expect(['com.vorlund.kvt.ws.model.GetFeatures getFeatures']).toEqual(expect.arrayContaining(unanswered));
});

test('what is changed is there when it is asked for', async () => {
  const seen = await page.evaluate(async () => {
    const { COMMS, SERVICES, checkHasResult, checkHasResultMember } = globalThis as unknown as typeof globals;
    const added = await SERVICES.addContactGroup({ id: 0, name: 'Käse 🧀', type: 'SUBSCRIBER' });
    const group = checkHasResult<{ id: number; name: string }>(added);
    await SERVICES.editGroupMembers(group, ['c101', 'c102', 'c103'], []);
    await SERVICES.removeGroupMember(String(group.id), 'c102');
    const members = await SERVICES.getGroupMembers(group.id);

    const entries = () => SERVICES.getAllKeyStore() as Promise<{ key: string }[]>;
    const seeded = (await entries()).length;
    const key = 'a/../b?c#d%41 é';
    await SERVICES.setKeyStore('other', '{}');
    await SERVICES.setKeyStore(key, '{"type":"synced"}');
    const stored = await SERVICES.getKeyStore(key);
    await SERVICES.deleteKeyStore(key);
    const isRefused = await SERVICES.deleteKeyStore('').then(
      () => false,
      () => true,
    );
    const left = (await entries()).slice(seeded);

    const changed = await SERVICES.editAccountCredential('New-9-word', 'ann', 'pw1');
    COMMS.setPassword('ann', 'New-9-word');
    const conference = await SERVICES.getZebServerInfo();
    return {
      name: group.name,
      members: checkHasResultMember(members, 'corpContactGroupMember'),
      stored,
      isRefused,
      left,
      changed,
      conferenceHost: conference.firstElementChild!.textContent,
    };
  });
  expect(seen).toMatchObject({
    name: 'Käse 🧀',
    members: [{ id: 'c101' }, { id: 'c103' }],
    stored: { key: 'a/../b?c#d%41 é', value: '{"type":"synced"}' },
    isRefused: true,
    left: [{ key: 'other' }],
    changed: { password: 'New-9-word' },
    conferenceHost: 'conf.test',
  });
});

test.each([
  { release: '9.6.1.0', address: 'PUT /kvt/rest/api/v1/call/:session' },
  { release: '9.1.3.4', address: 'PUT /kvt/webclient/services/call/:session' },
])('a desk phone calls by way of a server of release $release', async ({ release, address }) => {
  const { calls, names } = company.servers.company;
  const [ann, bob] = ['ann', 'bob'].map((name) => names.get(name)!.extension) as [string, string];
  const place = async (values: string[]) => {
    const { SERVICES, SETTINGS } = globalThis as unknown as typeof globals;
    SETTINGS.set('currentServerVersion', values[0]);
    await SERVICES.makeWebCall(values[1]!, values[2]!, 't1');
  };
  await page.evaluate(place, [release, bob, ann]);
  await expect.poll(() => calls.size).toBe(1);

  const [call] = calls.values();
  const leg = referenceOf(call!.parties[0]!.legs[0]!);
  await page.evaluate(({ SESSION_ID, EVENT_CALL_ID, MONITOR_ID, THIS_DEVICE_NUM }) => {
    const { SERVICES } = globalThis as unknown as typeof globals;
    return SERVICES.modifyWebCall('Clear', SESSION_ID, EVENT_CALL_ID, MONITOR_ID, THIS_DEVICE_NUM);
  }, leg);
  await expect.poll(() => calls.size).toBe(0);
  expect(company.servers.arrivals.all.at(-1)!.name).toBe(address);
});
