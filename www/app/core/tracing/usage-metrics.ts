/*
 * Turns lists of names into numeric ids and sends counts and durations under those ids to `kivo`.
 * The lists are joined into three number ranges, `checkpoint`, `counter` and `dynchoice`, each
 * starting at 0, so one number can mean something different in each. `outcomes` and `timers`
 * derive further names from the same operations before `ids` numbers them. All of this is computed
 * once, when the module loads. Afterwards the only state that changes is `counts`, which
 * `logCumulativeCheckpoint` updates.
 */
import { kivo } from '../kivo.ts';

// The ids of usage metrics are the positions of their names in these lists. Analytics know them by those, so add new
// names only at the end.

/** The server operations that the request queue measures. */
// prettier-ignore
const operations = [
  'LoginRequest', 'AddStatuses', 'EditStatuses', 'DelStatuses', 'GetCurrStatus', 'SetCurrStatus',
  'SetIMStatus', 'SetIMInline', 'GetStatusAlarms', 'DeleteStatusAlarm', 'AddStatusAlarm', 'EditStatusAlarm',
  'GetGrpList', 'AddGrp', 'EditGrp', 'RemoveGrp', 'EditGrpMem', 'GetGrpMem', 'AddGrpMem', 'RemoveGrpMem',
  'StartVMSession', 'GetVMurl', 'DeleteVMMsg', 'GetCallLogs', 'GetCallLogsByDate', 'InitiateCall',
  'AnswerCall', 'TransferCall', 'SendDTMF', 'ModifyCall', 'SetAccntPic', 'SyncContacts', 'GetContacts',
  'GetContactsFile', 'GetExternalContacts', 'GetFeatures', 'GetFeaturesV2', 'GetPeerDialPrefixes',
  'CheckLoginValidity', 'ChangeMailboxPin', 'GetCalCreds', 'UpdateGoogleCreds', 'UpdateExchangeCreds',
  'UpdateCalStatus', 'UpdateFeatureAccess', 'GetStatuses', 'CreateDefaultStatuses', 'GetCTIDevices',
  'GetDestinations', 'EditDestinations', 'AddDestination', 'RemoveDestination', 'GetAccountInfo',
  'SetAccountInfo', 'GetGroupInfo', 'UpdateGroupPresence', 'GetCorpLocations', 'RemoveCorpLocation',
  'AddCorpLocation', 'EditCorpLocation', 'GetDialDigitRegex', 'GetPassStrength', 'GetPassStrengthRules',
  'EditAccountCredentials', 'ResetPassword', 'GetServerVersion', 'UploadFile', 'MakeSipRegistrationClaim',
  'DavavaQueryToken', 'QuilloGetMeets', 'QuilloGetMeetRecordings', 'QuilloGetMeetRecording',
  'QuilloGetMeetDetails', 'QuilloGetMeetStatus', 'QuilloGetMeetParticipants',
  'QuilloGetMeetParticipantsDirect', 'DavavaCreateToken', 'DavavaCreateChannel', 'DavavaInviteContacts',
  'QuilloStartMeet', 'QuilloUpdateMeet', 'QuilloInviteContacts', 'QuilloJoinMeet', 'DavavaRemoveUser',
  'DavavaDeleteChannel', 'QuilloEndMeet', 'QuilloKickMeetUser', 'DavavaGetOwnInfo', 'DavavaGetOwnChannels',
  'DavavaGetChannelInfo', 'DavavaAcceptInvite', 'DavavaRenameChannel', 'DavavaRemoveSelf',
  'DavavaUploadImage', 'DavavaGetCategories', 'DavavaDeleteCategory', 'DavavaCategoriseChannel',
  'ZEBRequest', 'DavavaGetMeets', 'DavavaGetMeetDetails', 'DavavaSetServer',
] as const;

/**
 * Numbered after `events`, apart from `operations`: their outcomes take 309 to 312. A name added
 * to `operations` instead would move each checkpoint from 257 on by two, and each measure, menu
 * and upgrade id by one.
 */
const shortcutOperations = ['ReadShortcuts', 'WriteShortcuts'] as const;

// prettier-ignore
const adHocOperations = [
  'AdHocCreate', 'AdHocGetInfo', 'AdHocToken', 'AdHocGetUser', 'AdHocGetPW', 'AdHocURL',
] as const;

/** One for each screen, recorded when the screen opens. */
// prettier-ignore
const screens = [
  'ViewAboutSettings', 'ViewZEBMeet', 'ViewCallHistory', 'ViewChangeMailboxPin', 'ViewChangePassword',
  'ViewChat', 'ViewChatChannel', 'ViewContactActivity', 'ViewContactDetails', 'ViewContacts',
  'ViewCorpContact', 'ViewCreateOrEditLocation', 'ViewCreateStatus', 'ViewEditMyNumbers', 'ViewEULA',
  'ViewFax', 'ViewFTUE', 'ViewGeneralSettings', 'ViewGroupDetails', 'ViewGroups', 'ViewHotkeyOptions',
  'ViewInboundCall', 'ViewInCall', 'ViewKeypad', 'ViewLocations', 'ViewDavavaCategories',
  'ViewDavavaChannel', 'ViewDavavaChannels', 'ViewDavavaCreateCategory', 'ViewDavavaCreateChannel',
  'ViewDavavaCreateMeet', 'ViewDavavaEditCategory', 'ViewDavavaEditChannel', 'ViewDavavaMeet',
  'ViewMyNumbers', 'ViewMyStatus', 'ViewNewSchedule', 'ViewNotifications', 'ViewOutboundCall',
  'ViewPersonalContacts', 'ViewPSPCall', 'ViewSearchAll', 'ViewSelectContacts', 'ViewSelectLocation',
  'ViewSelectDavavaChannel', 'ViewSendDiagnostics', 'ViewShortcuts', 'ViewTimeSettings', 'ViewVoicemail',
  'ViewVoicemailList', 'ViewWebRtcCredentials',
] as const;

// prettier-ignore
const events = [
  'DiagnosticsSent', 'DiagnosticsDeleted', 'WebSocketError', 'UncaughtExceptionThrown', 'DeploymentError',
  'PSPDroppedCall', 'PSPHangUp', 'PSPReject', 'PSPMute', 'PSPMuteSpeaker', 'PSPEnableVideo', 'PSPHold',
  'PSPForceTransfer', 'PSPForceConference', 'PSPTransferComplete', 'PSPCancelTransfer', 'PSPAnswerCall',
  'PSPBlindTransfer', 'PSPAttendedTransfer', 'PSPAttendedConference', 'PSPStartupFailed', 'PSPMakeCall',
  'PSPStarted', 'PSPShutdown', 'PSPCallEnded', 'PSPCallBegun', 'PSPCallBecameLive', 'CTICallEnded',
  'CTICallBegun', 'ShortcutUsed', 'SearchAnythingUsed', 'LongTapUsed', 'StatusChanged',
  'PersonalMsgChanged', 'DavavaStreamCreated', 'QuilloMeetCreated', 'DavavaEnabled', 'SendChat',
  'SendChatFailed', 'ChatInvalidRoomId', 'ChatReceived', 'ChatToGroupStart', 'ChatChatback', 'ChatStartNew',
  'ChatStartContinue', 'QuickLaunchOpen', 'QuickLaunchLaunch', 'TestFlag', 'CTIHandoffInitiated',
  'CTIConsultComplete', 'WindowsSevenFlag', 'PSPVideoShowing',
] as const;

// prettier-ignore
const laterEvents = [
  'AdHocQuillo', 'ViewAdHoc', 'AVDeviceSelected', 'ShortcutsRearranged', 'FTUEWalkthroughComplete',
  'CallthroughWalkthroughComplete', 'EightPointOneWalkthroughComplete', 'UserHasFMCSupport',
  'CallThroughExecuted', 'AdhocStartedFromView', 'AdhocStartedFromChat', 'AdhocStartedFromGroup',
  'AdhocStartedFromCall', 'SingleCallEstablished', 'CallbackCallExecuted', 'CallFloaterDisabled',
  'VideoEnlargedInCall', 'NativePhoneCallTriggered', 'EHDUSucceeded', 'ChatSentToSingular',
  'ChatSentToGroup', 'StreamAddedToCategory', 'AdhocConferenceDialog', 'GroupCreated',
  'UserEnabledCallthrough', 'SfBClientRunning', 'DravixClientRunning',
  'SfBCallStartedFromTaskbarCallHistory', 'SfBCallStartedFromContactCard', 'SfBAnswerWithDropdownSelection',
  'ConsultationCallExecuted', 'TransferExecuted', 'BlindTransferExecuted',
  'CallEstablishedFromSeparateClient', 'SoftphoneCallEstablished', 'DeskphoneCallEstablished',
  'DravixClientStartedWithoutServerConnection', 'DravixClientReestablishedServerConnection',
] as const;

// prettier-ignore
const counters = [
  'NoOfFavorites', 'NoOfShortcuts', 'NoOfStatuses', 'NoOfPersonalLocations', 'NoOfSchedules', 'NoOfGroups',
  'NoOfContacts', 'NoOfChats', 'NoOfCallHistory', 'NoOfVoiceMails', 'NumberOfStreams', 'NumberOfCategories',
  'NumberOfMeets', 'NumberOfDestinations', 'ChatsSentAttempt', 'ChatsSentSuccess', 'ChatsSentErrorNoEcho',
  'ChatsSentErrorRoomId', 'APISuccess', 'APIFailed', 'NumberOfURLShortcuts', 'NumberOfContactShortcuts',
  'NumberOfSpeedDialShortcuts', 'NumberOfStreamShortcuts', 'NumberOfGroupShortcuts',
  'TotalNumberOfShortcuts', 'NumberOfMicrophoneDevices', 'NumberOfSpeakerDevices', 'NumberOfCameraDevices',
] as const;

// prettier-ignore
const measures = [
  'TimerCTICallLength', 'TimerPSPCallLength', 'DavavaTimeInStream', 'QuilloTimeInMeeting',
  'TimerLoginDuration', 'PBXType', 'TimerReadShortcuts', 'TimerWriteShortcuts', 'DiagnosticsSentTitle',
  'DiagnosticsSentDescription', 'DefaultCallingMode', 'TimerAdHocCreate', 'TimerAdHocGetInfo',
  'TimerAdHocLogin',
] as const;

/** The kinds of item whose context menu was used. */
// prettier-ignore
const contextMenuItems = [
  'Call', 'Chat', 'Contact', 'Stream', 'Voicemail', 'Group', 'ContactInfo', 'Adhoc', 'Shortcut',
  'ShortcutsView', 'InCall',
] as const;

/**
 * These names also occur in `contextMenuItems`, so the two lists need objects of their own in
 * `dynchoice`. Spread flat, the later `Call` would overwrite the earlier one.
 */
const quickLaunchItems = ['Call', 'Chat', 'Contact', 'Stream', 'Voicemail', 'Group'] as const;

/**
 * Order fixes the ids: the two server values take 0 and 1, the 101 operation timers 2 to 102, and
 * the measures 103 to 116. `TimerLoginRequest` is therefore 2 and `TimerAdHocLogin` 116.
 */
const choices = ['ServerUrl', 'ServerVersion', ...timers(operations), ...measures] as const;
/**
 * The menu items continue the numbering of `choices`: with 117 choices and 11 items they fill 117
 * to 127, and this start is 128. A longer `contextMenuItems` would move the quick launch and
 * upgrade ids.
 */
const quickLaunchStart = choices.length + contextMenuItems.length;
/**
 * Six quick launch items from 128 end at 133, which makes this 134. The three names placed here
 * come last in `dynchoice`, so that list can grow without moving another id.
 */
const upgradeStart = quickLaunchStart + quickLaunchItems.length;

/** The ids of all usage metrics by name. */
export const alt = {
  /** Events, recorded when they happen. */
  checkpoint: ids([
    'FactoryReset',
    ...screens,
    'LoginVerificationOK',
    'LoginVerificationFailed',
    'DavavaUseSdkApi',
    ...outcomes(operations),
    ...events,
    ...outcomes(shortcutOperations),
    'DialledBrantlow',
    ...outcomes(adHocOperations),
    ...laterEvents,
  ]),
  /** Counts of things. */
  counter: ids(counters),
  /** Measured values and choices. Most are durations in ms. */
  dynchoice: {
    ...ids(choices),
    ContextMenuSelection: ids(contextMenuItems, choices.length),
    QuickLaunchSelection: ids(quickLaunchItems, quickLaunchStart),
    ...ids(['ClientUpgradeDetected', 'ServerUpgradeDetected', 'SfBStealRegistrationToggled'], upgradeStart),
  },
};

/**
 * Maps each name to its position plus `first`, which lets a list continue where another one ended.
 * As a function declaration it is hoisted, and so are `outcomes` and `timers`; the constants above
 * call them while the module loads, so arrow functions in their place would have to move up. The
 * `const` type parameter keeps the literal names, so a misspelt metric does not compile.
 */
function ids<const Name extends string>(names: readonly Name[], first = 0): Readonly<Record<Name, number>> {
  // Names must be unique within one list. Of two equal ones the later position wins, and the
  // earlier number is left without a name.
  return Object.fromEntries(names.map((name, place) => [name, first + place])) as Record<Name, number>;
}

/**
 * Gives two names for each operation, success before failure, so an operation takes two
 * neighbouring ids. With the first at 55, the operation at index 1, `AddStatuses`, gets 57 and 58.
 */
function outcomes<Name extends string>(names: readonly Name[]) {
  // `as const` keeps the pair as literal types. Without it the names would widen to `string` and
  // `alt.checkpoint` would lose its checked keys.
  return names.flatMap((name) => [`Success${name}`, `Failed${name}`] as const);
}

/**
 * One name for each operation in the same order, so a timer's id is the operation's index plus 2:
 * `AddStatuses`, at index 1, gives `TimerAddStatuses` the id 3.
 */
function timers<Name extends string>(names: readonly Name[]) {
  // The literal type is needed here too, for the keys of `dynchoice`.
  return names.map((name) => `Timer${name}` as const);
}

/**
 * The running total of each counter id, shared by all callers of this module. An id is absent
 * until its first count.
 */
const counts = new Map<number, number>();

/** Records the duration of a request, if that request has an id. */
export function logRequestTime(milliseconds: number, id: number | undefined): void {
  // The test skips 0 as well as `undefined`. In `dynchoice` 0 is `ServerUrl`, which is no
  // duration, and the timers of operations begin at 2.
  if (id) kivo.logDynChoice(id, milliseconds);
}

/** Adds one to a count that starts when the page is loaded. */
export function logCumulativeCheckpoint(counter: number): void {
  // An id without an entry counts from 0, so its first call gives 1.
  const count = (counts.get(counter) ?? 0) + 1;
  // Stored before the call below, so the total has gone up even if `kivo.logCounter` throws.
  counts.set(counter, count);
  // Sends the new total, not the step: three calls with one id send 1, 2 and 3. A receiver that
  // added them up would get 6.
  kivo.logCounter(counter, count);
}
