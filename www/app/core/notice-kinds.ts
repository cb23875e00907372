import type { ShowRequest } from '../application/requests/show-requests.ts';
import type { TextKey } from './locale.ts';

/** The platform gets these as a notice's type. */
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
/** What the user can switch off, as the settings name it below "notify". */
export type NoticeName = Kind | 'chat_preview' | 'fmc' | 'locationChange' | 'webrtccall';

interface NoticeKind {
  /** The place of the app that it opens. */
  leadsTo?: Exclude<ShowRequest['type'], 'meetcb'>;

  // Its words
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

  /** Its switch in the settings, or the kind whose switch holds for it too. */
  setting?: NoticeSetting | 'chat';
}

interface NoticeSetting {
  /** Of its row in the settings. Without one, only configurations switch it. */
  label?: TextKey;
  /** The taskbar flashes or the dock bounces, unless that is switched off. */
  flashes?: true;
  /** A desktop rings, unless that is switched off. */
  rings?: true;
  /** What the server calls its pushes. */
  push?: string;
  /** It counts only while that one is on, too. */
  within?: 'chat';
  /** Nothing is stored until somebody switches it off. */
  startsUnset?: true;
  /** A client for calls only doesn't show the switch, or keeps it off. */
  callsOnly?: 'hidden' | 'off';
}

const people: NoticeKind['text'] = [null, 'UserXAndUserY', 'UserXAndOthers'];
const chat: NoticeKind = { title: [null, 'XChatNotifications'], text: people, isChat: true, shrinks: true };

/** All that the app gives notice of, in the order of the settings and of the server's list of pushes. */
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
  // Only hosts give notice of these.
  davavameet: { leadsTo: 'davava' },
  adhocmeetstart: {
    leadsTo: 'adhocmeet',
    title: ['AdhocMeetMeeting', 'XAdhocMeetInviteNotifications'],
    text: ['AdhocMeetStreamNotif', 'AdhocTwoMeetInvites', 'AdhocMultipleMeetInvites'],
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

/** Hosts and links name kinds that there may not be: those have no traits. */
export const kindOf = (name: string): NoticeKind =>
  Object.hasOwn(kinds, name) ? kinds[name as keyof typeof kinds]! : {};

/** The switches, each with its name. */
export const noticeSettings: readonly ({ name: NoticeName } & NoticeSetting)[] = Object.entries(
  kinds,
).flatMap(([name, { setting }]) =>
  typeof setting === 'object' ? [{ name: name as NoticeName, ...setting }] : [],
);
