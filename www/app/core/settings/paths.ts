import type { NoticeName } from '../notice-kinds.ts';

/** A value as the administrator has written it. The deployment's servers pass it on unchecked. */
export type Configured = string | number | boolean;

/** In pixels of the screen. */
export interface WindowPlace {
  left: number;
  top: number;
  width: number;
  height: number;
  isMaximized?: boolean;
}

export type SipField =
  | 'max_h264_rx_rate'
  | 'max_h264_tx_rate'
  | 'sip_dtmf_method'
  | 'sip_outbound_proxy'
  | 'sip_outbound_proxy_port'
  | 'sip_password'
  | 'sip_proxy_ip'
  | 'sip_proxy_port'
  | 'sip_srtp_mode'
  | 'sip_tls_ca_chain'
  | 'sip_tls_check_enabled'
  | 'sip_transport_protocol'
  | 'sip_use_basic_codecs'
  | 'sip_user_name'
  | 'tos_rtp'
  | 'tos_sip'
  | 'tos_video_rtp'
  | 'type'
  | 'video_max_kbitrate';

/** The fields of the account on the client service server. */
export type AccountField =
  /** "Ferrun", "IDS" or "ZAM". */
  | 'auth_provider'
  | 'email'
  | 'office_number'
  | 'office_number_pause'
  /** The password, or a cloud account's access token. */
  | 'password'
  | 'server_ip'
  | 'user_name';

/** Records that stand at the top of the tree. */
export interface TopValues {
  /** The id of the user's contact at the last login. */
  lastUserId: string | undefined;
  FerrunGUID: string;

  // The cloud sign-in
  refresh_token: string;
  access_token: string;
  token_type: string;
  expires_in: string | number;
  auth_provider: string;
  upn: string;
  accountId: string;
  debugEmail: string;
  /** "public", or "dev" for testers. */
  ferrunTenant: string;
  chatMode: string;
  chatProvider: string;

  // Versions and updates
  currentServerVersion: string;
  pcClientUpdateFrom: string;
  stagingURL: string;
  /** Tasks that an update leaves to a model. */
  ferrunTagConversionRequired: boolean;
  clearOutPushSubscriptions: boolean;
  removeHtmlEntitiesFromHotkeys: boolean;
  /** In ms since 1970. */
  lastCompletedSyncTime: number;

  // What the user sees
  reverseNameOrdering: boolean;
  /** Whether the user has chosen a time format. Configurations then don't change it. */
  time_format_flag: boolean;
  launch_app_on_start: boolean;
  doNotShowWarningPopupFlag: boolean;
  doNotShowWZPopupFlag: boolean;
  FLOATERACTIVELOCATIONTOMODE: WindowPlace;
  oldPictureUrl: string | null;

  // Phones
  sipInstanceIdUuid: string;
  pspClaim: number;
  pspBypassClaim: 0 | 1;
  voicemailAutoplay: boolean;
  voicemailNumber: string;
  voicemailPIN: string;
  serverPort: string;
}

/** The value of each setting record, by the dotted path to it. */
export interface SettingValues
  extends
    TopValues,
    Record<`notify.${NoticeName}`, boolean>,
    Record<`notify.${NoticeName}.${'audibleRinging' | 'flashtaskbar'}`, boolean>,
    Record<`accounts.name_of_account.zam.${AccountField}`, Configured>,
    Record<`accounts.name_of_account.${'pbx' | 'quorrel'}.${SipField}`, Configured> {
  'general.use_softphone': boolean;
  /** Whether the call server is reached through the border gateway. */
  'general.use_quorrel': boolean;
  /** "12h" or "24h". */
  'general.time_format': Configured;
  /** "video" or "audio". */
  'general.call_mode': Configured;
  /** A mask of levels. */
  'general.log_level': number;
  'general.config_version': Configured;
  'general.is_acd': Configured;
  'general.prefer_mobile_network': Configured;
  'general.report_crashed_on_startup': Configured;
  'general.conference_access_code': Configured;
  'general.rtp_interrupt_timeout_enabled': Configured;
  'general.emergency_numbers': Configured;
  'general.show_dialpad': Configured;

  'seenWalkthrough.9_7': boolean;
  'seenWalkthrough.callthrough': boolean;
  'seenWalkthrough.presenceprivacy': boolean;
  'fixed.notifyIncoming': boolean;

  // Which of the user's numbers calls through
  'selectedCallthrough.number': string;
  'selectedCallthrough.mobileNumber': string;
  'selectedCallthrough.clCtiId': string;
  'selectedCallthrough.id': string | number;
}

export type SettingPath = keyof SettingValues;
