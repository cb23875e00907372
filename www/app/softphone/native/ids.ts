import { RedirectResults } from '../../deploy/results.ts';
import { AudioPaths, EVideoInputs, EVideoStates } from '../constants.ts';

/** Names that are numbered one after the other. */
function from<const Name extends string>(first: number, names: readonly Name[]): Record<Name, number> {
  return Object.fromEntries(names.map((name, at) => [name, first + at])) as Record<Name, number>;
}

// prettier-ignore
const Config = {
  SlotGlobal: 0,
  ...from(50, [
    'SlotSipRegistration1', 'SlotSipRegistration2', 'SlotSipRegistration3', 'SlotSipRegistration4',
    'SlotSipRegistration5', 'SlotSipRegistration6', 'SlotSipRegistration7', 'SlotSipRegistration8',
    'SlotSipRegistration9', 'SlotSipRegistration10',
  ]),
  SlotSipRegistrationMax: 99,
  SlotInvalid: -1,
  ...from(1000, [
    'RegistrarHost', 'RegistrarPort', 'Username', 'Password', 'AuthName', 'LocalHost', 'LocalPort',
    'ApplicationId', 'SupportedTransports', 'OutboundProxyHost', 'OutboundProxyPort', 'MacAddress',
    'ApplicationVersion', 'ApplicationBuild', 'ClientType', 'ClientModel', 'PreferredAudioCodecs',
    'JitterBufferSizeMs', 'PreferredTransport', 'UseEchoCancelation', 'PreferredDtmfMethod', 'IsTablet',
    'CallForwardAlwaysNr', 'CallForwardOnBusyNr', 'CallForwardOnNoAnswerNr', 'LogInEnabled', 'SipDscpValue',
    'AudioRtpTosValue', 'VideoRtpTosValue', 'CallMode', 'DisplayName', 'PbxType', 'SrtpModeAudio',
    'SrtpModeVideo', 'VideoMaxTxRate', 'VideoMaxRxRate', 'FeatureIdConference', 'RtpInterruptDelayMs',
    'CallWaitingEnabled', 'SipExpires', 'SipExpirationThreshold', 'VideoAllowed', 'UseTlsPeerAuthentication',
    'HotdeskSubscribe', 'CustomCaCertificate', 'SipInstanceIdUuid', 'SipCti', 'RTPInterruptTimeoutDisable',
    'VoiceQualityReportEnabled', 'VoiceQualityServerUri', 'PreferWwanOverWifi', 'MediaStatsInterval',
  ]),
  Max: 1999,
  ...from(2000, [
    'SrvCapIsValidPBX', 'SrvCapNeedsMWISubscribe', 'SrvCapSupportsCallForwarding',
    'SrvCapSupportsVideoVoiceMail', 'SrvCapIsVideoAllowed', 'SrvCapIsEnterpriseClient',
    'SrvCapUsesReasonHeaderAndCorrectPAsserted',
  ]),
  SrvCapMax: 2099,
};

// prettier-ignore
const Messages = {
  ...from(0, ['PmesInitializeSipStack', 'PmesFinalizeSipStack', 'PmesPing', 'PmesConfigState']),
  PmesMax: 999,
  ...from(1000, [
    'Config', 'ConfigRedirectServer', 'ConfigSupportedFeatures', 'ConfigDirectoryDownload',
    'ConfigCheckConnection',
  ]),
  ConfigMax: 1999,
  ...from(2000, ['RegistrationRegister', 'RegistrationUnregister']),
  RegistrationMax: 2999,
  ...from(3000, [
    'Call', 'CallAnswer', 'CallReject', 'CallTerminate', 'CallHold', 'CallResume', 'CallEnableVideo',
    'CallDisableVideo', 'CallTransfer', 'CallMuteMicrophone', 'CallUnmuteMicrophone', 'CallSendDtmf',
    'CallAnswerAudio', 'CallDebug', 'CallQueryRemoteVideoSupport', 'CallsEnabled', 'CallsDisabled',
    'CallManagerState', 'CallInitiateConference', 'CallMuteSpeaker', 'CallUnmuteSpeaker',
    'CallMatchNameRequestAnswer', 'CallUpdateRemoteInfoFromCTI', 'CallDeflect', 'CallRayBaumData',
    'CallMarkLocallyHeld', 'CallMuteRinger',
  ]),
  CallMax: 3999,
  Presence: 4000,
  PresenceMax: 4999,
  ...from(5000, ['ConnectionDeviceConnected', 'ConnectionDeviceDisconnected']),
  ConnectionMax: 5999,
  ...from(6000, [
    'Media', 'MediaAvailableAudioPaths', 'MediaAvailableVideoInputs', 'MediaSetAudioPath',
    'MediaSetVideoInput', 'MediaGetCurrentAudioPath', 'MediaGetCurrentVideoInput',
    'MediaGetCurrentMicrophoneMuteState', 'MediaSetAudioInput', 'MediaSetAudioOutput', 'MediaGetAudioInputs',
    'MediaGetAudioOutputs', 'MediaGetDefaultAudioInput', 'MediaGetDefaultAudioOutput',
    'MediaGetCurrentSpeakerMuteState',
  ]),
  MediaMax: 6999,
  Max: 99999,
};

// prettier-ignore
const Events = {
  ...from(0, [
    'MesSipStackFinalized', 'MesWakeDeviceUp', 'MesSipStackError', 'MesPong', 'MesSipStackInitialized',
    'PmesConfigState',
  ]),
  MesMax: 999,
  ...from(1000, [
    'ConfigSuccess', 'ConfigFailure', 'ConfigSrvCapabilitiesChanged', 'ConfigRedirectServerReceived',
    'ConfigRedirectServerFailed', 'ConfigSupportedFeatures', 'ConfigDirectoryDownload',
    'ConfigConnectionTest',
  ]),
  ConfigMax: 1999,
  ...from(2000, [
    'RegistrationRegistered', 'RegistrationUnregistered', 'RegistrationRegFailed', 'RegistrationRegLost',
    'RegistrationRegistering', 'HotdeskStatusChanged',
  ]),
  RegistrationMax: 2999,
  ...from(3000, [
    'CallIncoming', 'CallOutgoing', 'CallOutgoingRinging', 'CallOutgoingAnswered', 'CallFailed',
    'CallTerminated', 'CallStateChanged', 'CallTransferResult', 'CallTransferred', 'CallVideoRequested',
    'CallUpdated', 'CallManagerState', 'CallInitiateConference', 'CallSecurityUpdated',
    'CallIncomingAnswered', 'CallState', 'CallDtmf', 'CallMatchNameRequest', 'CallStatisticsUpdated',
  ]),
  CallMax: 3999,
  Presence: 4000,
  PresenceMax: 4999,
  MwiStatusChanged: 5000,
  MwiMax: 5999,
  ...from(6000, ['Connection', 'ConnectionConnected', 'ConnectionDisconnected']),
  ConnectionMax: 6999,
  ...from(7000, [
    'Media', 'MediaAvailableAudioPaths', 'MediaAvailableVideoInputs', 'MediaCurrentAudioPath',
    'MediaCurrentVideoInput', 'MediaCurrentMicrophoneMuteState', 'MediaAvailableAudioInputs',
    'MediaAvailableAudioOutputs', 'MediaDefaultAudioInput', 'MediaDefaultAudioOutput',
    'MediaCurrentSpeakerMuteState', 'MediaPlaySound',
  ]),
  MediaMax: 7999,
};

// prettier-ignore
const Properties = from(0, [
  'ConfigSlotId', 'CallType', 'CallNumber', 'ConfigErrorCode', 'CallId', 'CallDiversionNumber',
  'SrvCapabilityIsValidPBX', 'SrvCapabilityNeedsMWISubscribe', 'SrvCapabilitySupportsCallForwarding',
  'SrvCapabilitySupportsVideoVoiceMail', 'SrvCapabilityIsVideoAllowed', 'SrvCapabilityIsEnterpriseClient',
  'Boolean', 'MwiNrNewMessages', 'MwiNrOldMessages', 'MwiNrNewUrgentMessages', 'MwiNrOldUrgentMessages',
  'CallState', 'CallHoldState', 'CallTransferNumber', 'CallDtmfSequence', 'CallRemoteName',
  'CallPAssertedIdentity', 'CallTransferId', 'SipResponseCode', 'CallReason', 'PipePathUp', 'PipePathDown',
  'CallPAssertedIdentityId', 'SipFailedRetryAfter', 'SrvCapabilitySrvCapUsesReasonHeaderAndCorrectPAsserted',
  'Integer', 'RedirectServerAuthToken', 'CallRemoteVideoSupported', 'RedirectServerConfig',
  'RedirectServerAuthPin', 'CallAllowedMedia', 'String', 'MediaAudioPath', 'MediaVideoInput', 'Path', 'URL',
  'Password', 'CallAudioStreamEncrypted', 'CallVideoStreamEncrypted', 'CallExtendedErrorCode', 'CallList',
  'DetailedAvailableDeviceDescriptions', 'HttpResponseCode', 'Integer2', 'Boolean2', 'MediaDirection',
  'CallUniqueCallIdentifier', 'CallMatchedName', 'CallRemoteCTIName', 'CallRemoteCTINumber', 'CallRawNumber',
  'CallGeolocation', 'CallGeolocationOrgId', 'SrvCapabilityPublishAllowed', 'CallLocalAudioStats',
  'CallRemoteAudioStats',
]);

/** The numbers that the app and the native stack share. The two directions number the same subjects apart. */
export const PSP_IDS = {
  Config,
  AudioCodecs: from(0, ['G722', 'PCMU', 'PCMA', 'G729', 'ILBC', 'G7221', 'OPUS']),
  DtmfMethods: from(0, ['RFC_2833', 'SIP_INFO']),
  MediaTypes: from(0, ['AUDIO', 'VIDEO']),
  Transports: { UDP: 1, TCP: 2, TLS: 4 },
  PbxTypes: from(0, ['UNKNOWN', 'PWH', 'TQSEVEN', 'Q8820', 'FMC', 'BSS', 'Q770']),
  // prettier-ignore
  Features: from(0, [
    'NONE', 'CALLS', 'AUDIO', 'VIDEO', 'DTMF', 'HOLD_RESUME', 'BLIND_TRANSFER', 'CONSULTATION',
    'CALL_WAITING', 'ATTENDED_TRANSFER', 'CONFERENCE_PBX_REQUEST',
  ]),
  AudioPaths,
  EVideoStates,
  EVideoInputs,
  Messages,
  Events,
  Properties,
  RedirectResults,
  StackError: from(0, ['ALREADY_INITIALIZED', 'NOT_INITIALIZED', 'SIP_CORE_INITIALIZATION_FAILURE']),
};

type Ids = typeof PSP_IDS;

const reversed = (table: object) => Object.fromEntries(Object.entries(table).map(([name, id]) => [id, name]));

/** Each table from its numbers back to their names. */
export const PSP_NAMES = Object.fromEntries(
  Object.entries(PSP_IDS).map(([name, table]) => [name, reversed(table)]),
) as { [Table in keyof Ids]: Partial<Record<string, keyof Ids[Table]>> };

/** The one line that the app registers. */
export const LINE_SLOT = Config.SlotSipRegistration1;
