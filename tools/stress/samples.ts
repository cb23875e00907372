import { uniqBy } from 'es-toolkit';
import type { Change } from '../../dev/servers/cloud/changes.ts';
import { notices } from '../../dev/servers/control/notices.ts';
import { nativeCodes } from '../../www/app/softphone/constants.ts';
import { PSP_IDS } from '../../www/app/softphone/native/ids.ts';
import { comesTrue, type Desk } from './desk.ts';

// Valid messages of every kind that the app knows: those of the servers if they send the kind, otherwise made here.

type Frame = Record<string, any>;

// prettier-ignore
const callEvents = [
  'CallOriginatedEvent', 'CallQueuedEvent', 'CallDeliveredEvent', 'CallReceivedEvent', 'CallEstablishedEvent',
  'CallClearedEvent', 'CallDivertedEvent', 'ExtensionInUseEvent', 'CallFailedEvent', 'RemotePartyUpdateEvent',
  'CallTransferredEvent', 'CallHeldEvent', 'CallRetrievedEvent', 'CallConferencedEvent', 'DeviceDroppedEvent',
  'ConferenceHeldEvent', 'GroupCallPickupDelivered', 'GroupCallPickupClear',
];

/** Collects the frames of the live session, also all later ones. Call this before the page loads. */
export function overhearFrames({ page }: Desk): Frame[] {
  const heard: Frame[] = [];
  page.on('websocket', (socket) =>
    socket.on('framereceived', ({ payload }) => {
      if (!/^\{"source":.*"wspSeq":"\d+"\}$/.test(String(payload))) return;
      const { wspSeq: _, ...frame } = JSON.parse(String(payload)) as Frame;
      heard.push(frame);
    }),
  );
  return heard;
}

export async function frameSamples({ servers: { actions }, ann }: Desk, heard: Frame[]): Promise<Frame[]> {
  actions.write({ from: 'bob', to: 'ann,elin', text: 'Good morning' });
  actions.sendFileLink({ from: 'bob', to: 'ann' });
  actions.call({ from: 'bob', to: 'ann' });
  actions.hangUp({ person: 'bob' });
  const last = (service: string) => heard.findLast((frame) => frame.service === service)?.message;
  await comesTrue(() => last('baseCallNotification') && last('chatFileLinkMessage'));

  const text = last('chatMessage');
  const { roomId, from } = text;
  const chat = (service: string, message: object) => ({ source: 'chat', service, message });
  const call = JSON.parse(last('baseCallNotification').nameValueList) as object;
  const callEvent = (EVENT__NAME: string, place: number) => ({
    source: 'callNotif',
    service: 'baseCallNotification',
    message: { nameValueList: JSON.stringify({ ...call, EVENT__NAME, SESSION_ID: `99${place % 3}_1` }) },
  });
  const kindOf = ({ source, service, command, id }: Frame) =>
    [source, service, command, id === ann.address].join();
  return [
    ...uniqBy(heard.toReversed(), kindOf).filter(({ source }) => source !== 'notif'),
    // Always with the id of the softphone's own claim: with any other, the message rightly ends the softphone.
    ...notices.map(([, frame]: [string, Frame]) =>
      frame.command === 2009
        ? { ...frame, message: { message: { ...frame.message.message, destinationId: 7 } } }
        : frame,
    ),
    ...callEvents.map(callEvent),
    chat('autoReplyChatMessage', text),
    chat('removeChatRoomParticipant', { roomId, user: from }),
    chat('chatTypeIndicationMessage', { roomId, from, indicator: 'TYPING' }),
    chat('chatMessageStatus', { roomId, id: text.messageId, state: 'DELIVERED', type: 'DELIVERY' }),
    chat('chatRoomRemoved', { roomId: '1', corrId: 1 }),
    chat('storedMessage', {}),
    ...['SuccessResponse', 'FailureResponse', 'InProgressEvent'].map((what) => ({
      source: 'fmc',
      service: `callthrough${what}`,
      message: { accessNumber: '+49305550', reason: 'busy' },
    })),
    { source: 'wsp', configFileID: 1 },
  ];
}

/** The cloud's changes about a chat, a stream and a person to whom everything happens. */
export function changeSamples({ servers: { actions, company } }: Desk): Change[] {
  const { publisher } = company.cloud;
  const { publish } = publisher;
  const changes: Change[] = [];
  publisher.publish = (change, concerns) => {
    changes.push(structuredClone(change));
    publish.call(publisher, change, concerns);
  };
  for (const where of ['ann', 'Operations']) {
    for (const deed of ['write', 'edit', 'react', 'translate', 'type', 'read', 'delete', 'invite'] as const)
      actions.converse({ from: 'bob', where, deed, what: 'Good morning' });
  }
  actions.converse({ from: 'ann', where: 'bob', deed: 'read' });
  for (const deed of ['remove', 'add'] as const)
    actions.converse({ from: 'bob', where: 'Operations', deed, what: 'elin' });
  actions.converse({ from: 'bob', where: 'Operations', deed: 'rename', what: 'Operations' });
  actions.converse({ from: 'bob', where: 'Budget', deed: 'close' });
  actions.changePerson({ person: 'bob', record: { title: 'Tester' } });
  publisher.publish = publish;
  return changes;
}

const { Events, Properties: P } = PSP_IDS;

/** Messages that the stack or its line has ended. Whatever else they contain, the app then rightly takes no calls. */
const endings: number[] = [
  Events.MesSipStackFinalized,
  Events.ConfigFailure,
  Events.RegistrationUnregistered,
  Events.RegistrationRegFailed,
  Events.RegistrationRegLost,
  Events.RegistrationRegistering,
  Events.HotdeskStatusChanged,
];

/** Whether the event is one of those. Spoiling can turn any event into one: 0 is the number for the stack's end. */
export function isEnding(callback: unknown): boolean {
  try {
    return endings.includes(JSON.parse((callback as { msg: string }).msg).messageId);
  } catch {
    return false;
  }
}

/** The native stack's callbacks, separated into those of a running stack and those of its end. */
export function stackSamples(): { running: object[]; ending: object[] } {
  const call = { [P.ConfigSlotId]: '50', [P.CallId]: '900', [P.CallNumber]: '2002', [P.CallState]: '2' };
  const properties = {
    ...call,
    [P.CallHoldState]: '0',
    [P.CallRemoteName]: 'Bob',
    [P.SipResponseCode]: '486',
    [P.Integer]: '1',
    [P.Boolean]: 'false',
    [P.String]: '1,2',
    [P.CallList]: [call],
    [P.CallLocalAudioStats]: { jitter: 1 },
    [P.CallRemoteAudioStats]: { jitter: 1 },
  };
  const callback = (code: number, msg: unknown) => ({ type: 'psp', code, msg });
  const event = (messageId: number) =>
    callback(nativeCodes.MESSAGE, JSON.stringify({ messageId, properties }));
  return {
    running: [
      ...Object.values(Events)
        .filter((id) => !endings.includes(id))
        .map(event),
      callback(nativeCodes.VIDEO_CHANGED, { state: 1, channel: 1 }),
      callback(nativeCodes.VIDEO_CHANNEL_CHANGED, { state: 1, channel: 1 }),
      callback(nativeCodes.VIDEO_TAPPED, {}),
      callback(nativeCodes.ERROR, { code: 2000, text: 'Out of order' }),
      { type: 'matchNumberRequest', number: '2002@uc.test', uniqueid: 1 },
    ],
    ending: [
      ...endings.map(event),
      callback(nativeCodes.STARTED, { isFastStart: false, connectionService: false }),
      callback(nativeCodes.SHUT_DOWN, {}),
      callback(nativeCodes.REREGISTER, {}),
    ],
  };
}
