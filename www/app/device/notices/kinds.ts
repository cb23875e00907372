import type { TextKey } from '../../core/locale.ts';
import { get } from '../../core/settings/lookup.ts';
import type { NoticeOptions } from '../plugin/notices.ts';

/** The platform gets these as a notice's type, and the settings are named after them. */
export const NotificationType = {
  Incoming: 'incoming',
  MissedCall: 'missedcall',
  Voicemail: 'voicemail',
  Fax: 'fax',
  Chat: 'chat',
  ChatSingle: 'chat-single',
  FerrunChat: 'FerrunChat',
  FerrunChatSingle: 'WZChat-single',
  FerrunStream: 'FerrunStream',
  ChannelInvite: 'channelinvite',
  MeetStart: 'meetstart',
  AdhocMeetStart: 'adhocmeetstart',
  FMCCompleted: 'fmc-completed',
  FMCFailed: 'fmc-failed',
  EHDUCall: 'ehdu-call',
  PresenceRequest: 'requestpresence',
  PresenceRequestSingle: 'presence-single',
  PickupCall: 'pickupcall',
  NetworkAdddressChange: 'networkaddresschange',
} as const;

export type Kind = (typeof NotificationType)[keyof typeof NotificationType];
export type NoticeId = string | number;

export interface Entry {
  type: Kind;
  id: NoticeId;
  /** Whom or what it is about: a name, mostly. */
  text: string;
  options: NoticeOptions & { message?: string; bounceType?: number };
}

interface Traits {
  /** For one notice, and for several. */
  title?: [one: TextKey | null, many: TextKey];
  /** For one, two and more things that notices are about. */
  text?: [one: TextKey | null, two: TextKey, many: TextKey];
  /** The sender is the title, and the message the text. */
  isChat?: true;
  /** What several are called while the last one stands for them. */
  single?: Kind;
  /** Of merged notices, one can be taken out. The others go all at once. */
  shrinks?: true;
}

const people: Traits['text'] = [null, 'UserXAndUserY', 'UserXAndOthers'];
const chat: Traits = { title: [null, 'XChatNotifications'], text: people, isChat: true, shrinks: true };

const kinds: Partial<Record<Kind, Traits>> = {
  chat: { ...chat, single: 'chat-single' },
  FerrunChat: { ...chat, single: 'WZChat-single' },
  FerrunStream: chat,
  missedcall: { title: ['MissedCall', 'XMissedCallNotifications'], text: people },
  voicemail: { title: ['NewVoiceMail', 'XVoicemailNotifications'], text: people },
  fax: { title: ['NewFax', 'XFaxNotifications'] },
  channelinvite: {
    title: ['DavavaMeetStreamNotifTitle', 'XChannelInviteNotifications'],
    text: ['DavavaMeetChannelNotif', 'DavavaTwoChannelInvites', 'DavavaMultipleChannelInvites'],
    shrinks: true,
  },
  meetstart: {
    title: ['DavavaMeetMeeting', 'XMeetInviteNotifications'],
    text: ['DavavaMeetStreamNotif', 'DavavaTwoMeetInvites', 'DavavaMultipleMeetInvites'],
    shrinks: true,
  },
  adhocmeetstart: {
    title: ['AdhocMeetMeeting', 'XAdhocMeetInviteNotifications'],
    text: ['AdhocMeetStreamNotif', 'AdhocTwoMeetInvites', 'AdhocMultipleMeetInvites'],
  },
  incoming: { title: [null, 'IncomingCall'], text: people },
  'fmc-completed': { title: [null, 'FMCCompleted'] },
  requestpresence: {
    title: [null, 'PresenceRequest'],
    text: people,
    single: 'presence-single',
    shrinks: true,
  },
  pickupcall: { title: [null, 'PickupCall'], text: people },
};

export const traitsOf = (kind: Kind): Traits => kinds[kind] ?? {};

export const settingsNamespace = {
  notify: 'notify',
  notification: 'notification',
  flashTaskbar: 'flashtaskbar',
  audibleRinging: 'audibleRinging',
} as const;

type Namespace = 'notification' | 'flashtaskbar' | 'audibleRinging';

/** What the user has chosen for a kind. Only `false` switches something off. */
export function getNotificationSetting(
  kind: Kind | 'locationChange',
  namespace: Namespace,
): boolean | undefined {
  const name = kind === 'FerrunChat' || kind === 'FerrunStream' ? 'chat' : kind;
  return get(namespace === 'notification' ? `notify.${name}` : `notify.${name}.${namespace}`);
}
