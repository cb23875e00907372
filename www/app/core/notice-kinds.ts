import type { ShowRequest } from '../application/requests/show-requests.ts';
import type { TextKey } from './locale.ts';

/** The kinds of notice, as the platform knows them. */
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
/** The kinds that the user can switch off, by their names in the settings below "notify". */
export type NoticeName = Kind | 'chat_preview' | 'fmc' | 'locationChange' | 'webrtccall';

interface NoticeKind {
  /** The place in the app that the notice opens. */
  leadsTo?: Exclude<ShowRequest['type'], 'meetcb'>;

  // The notice's texts
  /** The title for one notice, and for several. */
  title?: [one: TextKey | null, many: TextKey];
  /** The text for one, two and more people or things. */
  text?: [one: TextKey | null, two: TextKey, many: TextKey];
  /** Whether the title is the sender and the text the message. */
  isChat?: true;
  /** The kind that several notices have when only the last one is shown. */
  single?: Kind;
  /** Whether one notice can be taken out of several that were merged. Otherwise they can only be removed together. */
  shrinks?: true;

  /** The notice's switch in the settings, or the kind whose switch it shares. */
  setting?: NoticeSetting | 'chat';
}

interface NoticeSetting {
  /** The label in the settings. Without one, only a configuration can set the switch. */
  label?: TextKey;
  /** Whether the taskbar flashes or the dock icon bounces. The user can switch that off. */
  flashes?: true;
  /** Whether a desktop plays a sound. The user can switch that off. */
  rings?: true;
  /** The server's name for the push. */
  push?: string;
  /** The switch that must be on too. */
  within?: 'chat';
  /** Whether nothing is stored until somebody switches it off. */
  startsUnset?: true;
  /** In a client for calls only: whether the switch is hidden, or always off. */
  callsOnly?: 'hidden' | 'off';
}

const people: NoticeKind['text'] = [null, 'UserXAndUserY', 'UserXAndOthers'];
const chat: NoticeKind = { title: [null, 'XChatNotifications'], text: people, isChat: true, shrinks: true };

/** All kinds of notice, in the order of the settings and of the server's list of pushes. */
const kinds: Partial<Record<NoticeName | 'davavameet', NoticeKind>> = {
  chat: {
    ...chat,
    leadsTo: 'chat',
    single: 'chat-single',
    setting: { label: 'NotifyOnChat', flashes: true, push: 'chat', callsOnly: 'off' },
  },
  FerrunChat: { ...chat, leadsTo: 'FerrunChat', single: 'WZChat-single', setting: 'chat' },
  FerrunStream: { ...chat, leadsTo: 'quillo', setting: 'chat' },
  chat_preview: {
    setting: { label: 'NotifyOnChatPreview', push: 'chat-preview', within: 'chat', callsOnly: 'off' },
  },
  missedcall: {
    leadsTo: 'caller',
    title: ['MissedCall', 'XMissedCallNotifications'],
    text: people,
    setting: { label: 'NotifyOnMissedCall', flashes: true, push: 'missedcall' },
  },
  voicemail: {
    leadsTo: 'voicemail',
    title: ['NewVoiceMail', 'XVoicemailNotifications'],
    text: people,
    setting: { label: 'NotifyOnVoicemail', flashes: true, push: 'vm' },
  },
  fax: {
    leadsTo: 'voicemail',
    title: ['NewFax', 'XFaxNotifications'],
    setting: { label: 'NotifyOnFax', flashes: true, callsOnly: 'hidden' },
  },
  channelinvite: {
    leadsTo: 'davava',
    title: ['DavavaMeetStreamNotifTitle', 'XChannelInviteNotifications'],
    text: ['DavavaMeetChannelNotif', 'DavavaTwoChannelInvites', 'DavavaMultipleChannelInvites'],
    shrinks: true,
    setting: { flashes: true, push: 'channelinvite', callsOnly: 'off' },
  },
  meetstart: {
    leadsTo: 'davava',
    title: ['DavavaMeetMeeting', 'XMeetInviteNotifications'],
    text: ['DavavaMeetStreamNotif', 'DavavaTwoMeetInvites', 'DavavaMultipleMeetInvites'],
    shrinks: true,
    setting: { flashes: true, push: 'meetstart', callsOnly: 'off' },
  },
  // Shown by hosts only.
  davavameet: { leadsTo: 'davava' },
  adhocmeetstart: {
    leadsTo: 'adhocmeet',
    title: ['AdhocMeetMeeting', 'XAdhocMeetInviteNotifications'],
    text: ['AdhocMeetStreamNotif', 'AdhocTwoMeetInvites', 'AdhocMultipleMeetInvites'],
    shrinks: true,
    setting: { push: 'adhocmeetstart', callsOnly: 'off' },
  },
  fmc: { setting: { push: 'fmc', startsUnset: true, callsOnly: 'off' } },
  'fmc-completed': { title: [null, 'FMCCompleted'] },
  incoming: {
    title: [null, 'IncomingCall'],
    text: people,
    setting: {
      label: 'NotifyOnIncomingCall',
      flashes: true,
      rings: true,
      push: 'ehducall',
      callsOnly: 'hidden',
    },
  },
  locationChange: { setting: { label: 'NotifyOnLocationChange', flashes: true, callsOnly: 'hidden' } },
  requestpresence: {
    leadsTo: 'requestpresence',
    title: [null, 'PresenceRequest'],
    text: people,
    single: 'presence-single',
    shrinks: true,
    setting: { label: 'NotifyOnPresenceRequest', flashes: true, push: 'requestpresence' },
  },
  pickupcall: {
    title: [null, 'PickupCall'],
    text: people,
    setting: { label: 'NotifyOnPickupCall', flashes: true, rings: true },
  },
  webrtccall: { setting: {} },
};

/** The kind with this name. Hosts and links may use unknown names: those get a kind without properties. */
export const kindOf = (name: string): NoticeKind =>
  Object.hasOwn(kinds, name) ? kinds[name as keyof typeof kinds]! : {};

/** All kinds with a switch, with their names. */
export const noticeSettings: readonly ({ name: NoticeName } & NoticeSetting)[] = Object.entries(
  kinds,
).flatMap(([name, { setting }]) =>
  typeof setting === 'object' ? [{ name: name as NoticeName, ...setting }] : [],
);
