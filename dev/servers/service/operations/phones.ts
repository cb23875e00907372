import { cordlessOf, remoteDeviceId } from '../../company/terminal.ts';
import { remoteExtension, rulesForClients } from '../../company/calls/index.ts';
import { isListed } from '../../company/late.ts';
import { notify } from '../../company/notify.ts';
import { addedRemoteExtensions } from './numbers.ts';
import { requestClaim } from '../../company/claims.ts';
import {
  AppError,
  entryOf,
  inNumbers,
  inTexts,
  withoutEmpty,
  type Context,
  type Operations,
  type Req,
} from './operation.ts';
import { numberInId, peerNode } from '../../company/people.ts';

/** Phones, the rules for dialling, and the history of calls. */
export const phoneOperations: Operations = {
  getCtiDevices: (context, { destination }) => ({ ctidevice: devices(context, destination) }),
  getTerminalData: (context, { destination }) =>
    inTexts({
      deviceAlert: context.account.terminal.alerting ?? devices(context, destination)[0]!.deviceId,
      selectedRemoteExtension: remoteExtension,
      remoteExtensions: [{ remoteExtension: [remoteExtension, ...addedRemoteExtensions(context.account)] }],
    }),
  getCtiDeviceLabels: ({ account: { labels } }) =>
    labels.size ? { ctidevicesinfo: [...labels.values()] } : {},
  setCtiDeviceLabels(context, { ctideviceInfo }) {
    context.account.labels.set(ctideviceInfo.deviceId, ctideviceInfo);
    notify(context.company, context.person, 2055);
  },
  removeCtiDeviceLabels(context, { ctideviceInfo }) {
    context.account.labels.delete(ctideviceInfo.deviceId);
    notify(context.company, context.person, 2055);
  },
  getCliNumbers: ({ person }) => ({
    clinumbers: [inNumbers({ cliNumber: person.extension, customLabel: 'Work' })],
  }),
  getTqSevenCliNumbers: ({ person }) =>
    inTexts({
      tqsevenclinumbers: [
        { cliNumber: person.extension, customLabel: 'extensionOption', name: 'Own number', isActive: true },
        { cliNumber: '+49305550', customLabel: 'commonPublic', name: 'Switchboard', isActive: false },
      ],
    }),

  getDialDigitRegex: () => ({ regex: rulesForClients }),
  getEnterprisePeerDialPrefixs: () => ({
    nameValues: [{ name: peerNode.key, value: Number(peerNode.prefix) }],
  }),
  makeSipRegistrationClaim: claim,

  getCallLogs: ({ account }, { type }) =>
    inTexts({
      callLog: account.calls.filter((call) => call.type === type && isListed(call)).map(withoutEmpty),
    }),
  getCallLogsByDate: ({ account }, { type, dateTime }) =>
    inTexts({
      callLog: account.calls
        .filter((call) => call.type === type && call.date >= dateTime && isListed(call))
        .map(withoutEmpty),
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

function claim({ company, person, account }: Context, { sipRegistrationClaim: request }: Req) {
  const { id: destinationId } = entryOf(account.destinations, request.destinationId);
  const { guid, type } = request;
  if (!guid || !['START', 'RECLAIM', 'FINISH', 'RELEASE'].includes(type)) throw new AppError('INVALID_CLAIM');
  return { val: requestClaim(company, person, { destinationId, guid, type }) };
}
