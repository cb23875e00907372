import { roof } from '../../core/roof.ts';
import { onReturn } from '../../core/steady-clock.ts';
import { USER } from '../user/index.ts';
import { codes, STATUS_MESSAGE } from './codes.ts';
import { connection } from './connection.ts';
import { forgetLogin, getLastLocation, login, modifyPassword, retryLogin } from './login.ts';
import { clearPush, configurePush, getPushEventFilter } from './push.ts';
import { nextLogin, sendServiceMessage } from './service-messages.ts';
import { clearStatus, getStatus } from './status.ts';

let softphoneNumber: string | undefined;

/**
 * The session on the client service server's web socket: the one link by which it tells the app what changes.
 *
 * A login needs the account, and asks for it until the server gives it. From then on the link comes back by itself
 * after each loss, until the server refuses the credentials or the app closes it. No numbered message is lost while
 * the server keeps the session; each may come twice. When the server has forgotten the session, what was missed has
 * to be fetched: the status "wspStatus" says so by its code, and `application/model/` does it.
 */
export const WSP = {
  ...codes,
  STATUS_MESSAGE,

  onStart(): void {
    onReturn(() => WSP.reconnect(true));
  },
  login,
  modifyPassword,
  getStatus,
  getLastLocation,
  isLoggedIn: (): boolean => connection.isLoggedIn(),
  nextLogin,
  setConnecting: (connecting: boolean): void => connection.setConnecting(connecting),

  /** Connects without waiting for the next attempt, as the user is back or the network has changed. */
  reconnect(hasNetworkChanged = false): void {
    retryLogin();
    connection.retryNow(hasNetworkChanged);
  },
  /** Closes the link in the same way as when the app goes to the background. */
  closeWSPConnectionPush: (): void => connection.close(),
  reset(): void {
    forgetLogin();
    connection.reset();
    clearStatus();
  },

  sendServiceMessage,
  registerPhoneEvents(): void {
    if (!USER.hasCallFeature()) return;
    sendServiceMessage('callNotif', 'subscribeForCallNotifications', { enableFlag: true });
  },
  registerChatService: (): void => sendServiceMessage('chat', 'registerChatService', {}),
  /** Tells the server whether the user talks on the phone's own line, so that colleagues see it. */
  sendNativePhoneBusy(busy: boolean): void {
    softphoneNumber ??= roof.PHONE.getSipPhoneDestination()?.number;
    if (!softphoneNumber) return;
    const message = { state: busy ? 'CONNECTED' : 'IDLE', dn: softphoneNumber };
    sendServiceMessage('pres', 'setTelephonyDeviceStateRequest', message, true);
  },
  sendCallthroughRequest(message: object): void {
    connection.send({ dest: 'fmc', service: 'callThroughRequest', message });
  },
  /** Ends the session on the server too. */
  sendDisconnectSession(): void {
    connection.preventRetries();
    connection.send({ dest: 'proxy', WspCommand: 'disconnectSession' });
  },
  /** Has the server write what it knows of the session into its log. */
  sendMessageForDebugTrace(): void {
    connection.loggedIn()?.then(
      () => connection.send({ dest: 'dump', message: {} }),
      () => {},
    );
  },

  configurePush,
  clearPush,
  getPushEventFilter,
};
