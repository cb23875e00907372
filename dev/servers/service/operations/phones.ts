import { cordlessOf, remoteDeviceId } from '../../company/terminal.ts';
import { dialRules, remoteExtension } from '../../company/calls/index.ts';
import { notify } from '../../company/notify.ts';
import { addedRemoteExtensions } from './numbers.ts';
import type { Context, Operations, Req } from './operation.ts';
import { numberInId, peerNode } from '../../company/people.ts';

/** Phones, the rules for dialling, and the history of calls. */
export const phoneOperations: Operations = {
  getCtiDevices: (context, { destination }) => ({ ctidevice: devices(context, destination) }),
  getTerminalData: (context, { destination }) => ({
    deviceAlert: context.account.terminal.alerting ?? devices(context, destination)[0]!.deviceId,
    selectedRemoteExtension: remoteExtension,
    remoteExtensions: [{ remoteExtension: [remoteExtension, ...addedRemoteExtensions(context.account)] }],
  }),
  getCtiDeviceLabels: ({ account }) => ({ ctidevicesinfo: [...account.labels.values()] }),
  setCtiDeviceLabels(context, { ctideviceInfo }) {
    context.account.labels.set(ctideviceInfo.deviceId, ctideviceInfo);
    notify(context.company, context.person, 2055);
  },
  removeCtiDeviceLabels(context, { ctideviceInfo }) {
    context.account.labels.delete(ctideviceInfo.deviceId);
    notify(context.company, context.person, 2055);
  },
  getCliNumbers: ({ person }) => ({
    clinumbers: [{ cliNumber: person.extension, customLabel: 'Work' }],
  }),
  getTqSevenCliNumbers: ({ person }) => ({
    tqsevenclinumbers: [
      { cliNumber: person.extension, customLabel: 'extensionOption', name: 'Own number', isActive: true },
      { cliNumber: '+49305550', customLabel: 'commonPublic', name: 'Switchboard', isActive: false },
    ],
  }),

  getDialDigitRegex: () => ({ regex: dialRules }),
  getEnterprisePeerDialPrefixs: () => ({ nameValues: [{ name: peerNode.key, value: peerNode.prefix }] }),
  makeSipRegistrationClaim: claim,

  getCallLogs: ({ account }, { type }) => ({ callLog: account.calls.filter((call) => call.type === type) }),
  getCallLogsByDate: ({ account }, { type, dateTime }) => ({
    callLog: account.calls.filter((call) => call.type === type && call.date >= dateTime),
  }),
};

function devices({ company, person, account }: Context, destination: string) {
  const remote = { label: `RemoteExtension (${remoteExtension})`, deviceId: remoteDeviceId };
  return [
    {
      label: `Office phone (${destination ?? person.extension})`,
      deviceId: `dev!${numberInId(person) % 20}`,
      deviceType: 'DeskPhone',
    },
    ...(company.callServer === 'KOLBREK_TQ_SEVEN' ? [...cordlessOf(account.terminal, person), remote] : []),
  ];
}

/** One softphone at a time holds a number. A new one takes it over; one that comes back learns who has it. */
function claim({ company, person, account }: Context, { sipRegistrationClaim }: Req) {
  const { destinationId, guid, type } = sipRegistrationClaim;
  const holder = account.claims.get(destinationId);
  if (type === 'START' || (type === 'RECLAIM' && !holder)) {
    account.claims.set(destinationId, guid);
    if (holder && holder !== guid) {
      notify(company, person, 2009, { message: { guid, type: 'START', destinationId } });
    }
  } else if (type !== 'RECLAIM' && holder === guid) {
    account.claims.delete(destinationId);
  }
  return { val: account.claims.get(destinationId) ?? guid };
}
