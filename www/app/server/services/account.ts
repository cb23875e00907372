import { omit } from 'es-toolkit';
import { build } from '../../core/build.ts';
import { Locale } from '../../core/locale.ts';
import { LOG } from '../../core/log.ts';
import { oneNumberServiceActive } from '../user/gates.ts';
import { checkHasResult } from '../errors.ts';
import type { Reply } from '../http/request-kinds.ts';
import type { AdminSettings } from '../settings/admin.ts';
import { CLOUD_SERVER_FILE_INFO, isStagingUpdate } from '../settings/versions/update-server.ts';
import { define, refuse, typed } from './define.ts';
import { tenant } from './tenant.ts';
import { DialogUtils } from '../../widgets/dialogs/dialog-utils.ts';

/** The fields that the app itself adds to a destination. They are not sent. */
const CLIENT_FIELDS = [
  'clHasSoftphone',
  'clSoftphoneActive',
  'clDisplayLabel',
  'clIsOnline',
  'clIsInboundActive',
  'clCtiId',
] as const;

/** The name that the user gave one of their phones. */
export interface CtiDeviceLabel {
  number: string;
  deviceId: string;
  customLabel: string;
  remoteExtension?: string;
  oldLabel?: string;
}

/** The account, its devices and its credentials. */
export const accountOperations = define({
  getServerVersion: (withClient?: boolean) => ({
    class: 'GetVersion',
    req: withClient && build.win10 ? { clientType: 'Dravix for PC' } : {},
    counter: 'GetServerVersion',
    result: checkHasResult<{ serverVersion?: string }>,
    failure: ['userInfo', 'Failed to get Server Version'],
  }),
  getServerInfo: (server?: string, user?: string, pass?: string, bypassConnectionCheck?: boolean) => ({
    class: 'GetServerInfo',
    counter: 'GetServerInfo',
    server,
    user,
    pass,
    bypassConnectionCheck,
    failure: ['serverInfo', 'Failed to get server info'],
  }),

  getAccountInfo: (server?: string, user?: string, pass?: string) => ({
    class: 'GetAccountInfo',
    counter: 'GetAccountInfo',
    server,
    user,
    pass,
    result: typed<Reply<Record<string, unknown>>>,
    failure: ['userInfo', 'Failed to get account info'],
  }),
  setAccountInfo: (accountInfo: object) => ({
    class: 'SetAccountInfo',
    req: { accountInfo },
    counter: 'SetAccountInfo',
    failure: ['userInfo', 'Failed to update account info'],
  }),
  /** The picture's bytes as upper-case hexadecimal digits. */
  setAccountPicture: (val: string) => ({
    class: 'SetAccountPicture',
    sets: 'picture',
    req: { accountPicture: { picture: { val } } },
    counter: 'SetAccntPic',
    result: checkHasResult,
    failure: ['userInfo', 'Failed to set account picture'],
  }),
  setAccountIsVideoCapable: (username: string, isVideoCapable: boolean) => ({
    class: 'SetAccountIsWQAVideoCapable',
    sets: 'video',
    req: { acctIsWQAVideoCapable: { username, isVideoCapable } },
    counter: 'AccountIsWQAVideoCapable',
    isOptional: true,
    failure: ['services', 'Failed to set is video capable on account.'],
  }),

  getFeatures: {
    class: 'GetFeatures',
    counter: 'GetFeatures',
    failure: ['userInfo', 'Failed to get features for user!'],
  },
  getFeaturesV2: () => featuresV2(),
  fetchFeaturesV2: featuresV2,

  getDestinations: (server?: string, user?: string, pass?: string) => ({
    class: 'GetDestinations',
    counter: 'GetDestinations',
    server,
    user,
    pass,
    debug: ['App', 'Getting fresh destinations from server'],
    failure: ['userInfo', 'Failed to get user destinations'],
  }),
  addDestination: (
    id: number,
    type: string,
    label: string,
    number: string,
    publish: boolean,
    remoteExtension?: boolean,
    prgDN?: string,
    convertedNumber?: string,
  ) => {
    const oneNumber = oneNumberServiceActive() && { remoteExtension, prgDN, convertedNumber };
    const destination = { id, type, label, number, publish, removable: false, prgIndex: 0, ...oneNumber };
    return {
      class: 'AddDestination',
      req: { destination },
      counter: 'AddDestination',
      debug: ['Services', `AddDestination JSON request : ${JSON.stringify({ destination })}`],
      failure: (error: unknown) => LOG.e('userInfo', `Error in adding : ${JSON.stringify(error)}`),
    };
  },
  editDestinations: (destination: { id?: unknown }) => ({
    class: 'EditDestination',
    sets: `number ${destination.id}`,
    req: { destination: omit(destination as Record<string, unknown>, CLIENT_FIELDS) },
    counter: 'EditDestinations',
    failure: () => {
      LOG.e('userInfo', 'Failed to edit user destinations');
      toast(Locale.S.EditUserDest);
    },
  }),
  removeDestination: (destinationId: number) => ({
    class: 'RemoveDestination',
    req: { destinationId },
    counter: 'RemoveDestination',
    debug: ['Services', `removeDestination JSON request : ${JSON.stringify({ destinationId })}`],
    failure: (error: unknown) => {
      LOG.e('userInfo', 'Failed to delete user destination');
      LOG.e('userInfo', `Error in deleting : ${JSON.stringify(error)}`);
    },
  }),

  getCLINumbers: {
    class: 'GetCliNumbers',
    counter: 'getCliNumbers',
    debug: ['App', 'Getting fresh clinumber from server'],
    failure: ['CLINumbers', 'Failed to get CLINumbers list'],
  },
  getTqSevenCLINumbers: {
    class: 'GetTqSevenCliNumbers',
    counter: 'getTqSevenCliNumbers',
    debug: ['App', 'Getting fresh TqSeven clinumber from server'],
    failure: ['TqSevenCLINumbers', 'Failed to get TqSeven CLINumbers list'],
  },
  getCtiDevices: (destination: string) => ({
    class: 'GetCtiDevices',
    req: { tenant: tenant(), destination },
    counter: 'GetCTIDevices',
    debug: ['App', `Getting CTI devices from server for: ${destination}`],
    failure: ['userInfo', 'Failed to get CTI devices'],
  }),
  getTerminalData: (destination: string) => ({
    class: 'GetCtiDevices',
    method: 'getTerminalData',
    req: { tenant: tenant(), destination },
    counter: 'GetCtiDevices',
    debug: ['App', `Getting Terminal Data from server for deviceId:${destination}`],
    failure: ['userInfo', 'Failed to fetch Terminal Data'],
  }),
  getCtiDeviceLabels: (destination: string) => ({
    class: 'GetCtiDeviceLabels',
    req: { tenant: tenant(), destination },
    counter: 'getCtiDeviceLabels',
    debug: ['App', `Getting CTI devices from server for: ${destination}`],
    failure: ['userInfo', 'Failed to get CtiDevicelabels devices'],
  }),
  setCtiDeviceLabel: (label: CtiDeviceLabel) => ({
    class: 'SetCtiDeviceLabels',
    sets: `name of ${label.deviceId}`,
    req: { tenant: tenant(), destination: label.number, ctideviceInfo: label },
    counter: 'SetCtiDeviceLabels',
    debug: ['App', `Getting CTI devices from server for: ${JSON.stringify(label)}`],
    failure: ['userInfo', 'Failed to update cti destinations'],
  }),
  deleteCtiDeviceLabel: (label: CtiDeviceLabel) => ({
    class: 'RemoveCtiDeviceLabels',
    req: { tenant: tenant(), destination: label.number, ctideviceInfo: label },
    counter: 'RemoveCtiDeviceLabels',
    debug: ['App', `Deleting CTI device label for: ${JSON.stringify(label)}`],
    failure: ['userInfo', "Failed to delete cti device's label"],
  }),

  /** The rules for new passwords. With a token, also for users who have lost theirs. */
  getPasswordStrength: (user?: string, token?: string, host?: string) =>
    user && token
      ? {
          path: `${passwordRoute(user)}/rules?token=${encodeURIComponent(token)}`,
          host: host || pageHost(),
          counter: 'GetPassStrengthRules',
          failure: ['userInfo', 'Failed to get password strength details for password reset'],
        }
      : {
          class: 'GetPasswordStrengthDetails',
          counter: 'GetPassStrength',
          result: checkHasResult,
          failure: ['userInfo', 'Failed to get password strength details'],
        },
  editAccountCredential: (password: string, username: string, currentPassword: string) => ({
    class: 'EditAccountCredential',
    req: { accountCredential: { password, username, currentPassword } },
    counter: 'EditAccountCredentials',
    result: checkHasResult<{ password?: unknown }>,
    failure: ['userInfo', 'Failed to change password'],
  }),
  /** Needs the token that the server has sent to the user, or the old password. */
  resetPassword: (
    newPassword: string,
    user: string,
    authToken: string | undefined,
    enterprise: string,
    oldPassword?: string,
    host?: string,
  ) =>
    newPassword && user && enterprise && (authToken || oldPassword)
      ? {
          path: `${passwordRoute(user)}?ent=${encodeURIComponent(enterprise)}`,
          method: 'POST',
          host: host || pageHost(),
          body: authToken ? { newPassword, authToken } : { newPassword, oldPassword },
          counter: 'ResetPassword',
          failure: ['userInfo', 'Failed to reset password'],
        }
      : refuse('userInfo', 'Failed to reset password'),

  getAdminSettings: {
    path: '/kvt/rest/api/v1/me/adminsettings',
    counter: 'adminsettings',
    result: typed<AdminSettings | undefined>,
    failure: ['Admin Settings', 'Failed to fetch admin settings.'],
  },
  /** The user's token for the cloud platform. */
  getUserFerrunToken: {
    path: '/kvt/rest/api/v1/me/ferrun/token',
    failure: ['Ferrun', 'getUserFerrunToken() failed'],
  },
  /** The desktop client that can be downloaded. */
  getCloudVersion: (base?: string) => ({
    address: (base ? `${base}/` : isStagingUpdate()) + CLOUD_SERVER_FILE_INFO.versionInfo,
    lowPriority: true,
    result: typed<{ version?: string } | undefined>,
    failure: ['userInfo', 'Failed to get download server Version'],
  }),
});

function featuresV2(server?: string, user?: string, pass?: string) {
  return {
    class: 'GetFeaturesV2',
    counter: 'GetFeaturesV2',
    server,
    user,
    pass,
    failure: ['userInfo', 'Failed to get featuresV2 for user!'],
  } as const;
}

/** The route is open to people who aren't logged in. */
function passwordRoute(user: string): string {
  return `/kvt/unauth/api/v1/users/${encodeURIComponent(user)}/password`;
}

/** Before the login, a browser asks the server that its page came from. */
function pageHost(): string | undefined {
  return build.browser ? location.host : undefined;
}

function toast(message: string): void {
  DialogUtils.showToast(message, Locale.S.UserDestTitle);
}
