import { LOG } from '../../core/log.ts';
import { connection } from './connection.ts';

/** The most messages that wait for the link. The oldest gives way, but never the phone's state. */
const MOST_WAITING = 11;

/** The service of whose messages only the last counts. */
const PHONE_STATE = 'setTelephonyDeviceStateRequest';

interface ServiceMessage {
  dest: string;
  service: string;
  message: object;
}

let waiting: ServiceMessage[] = [];
/** The phone's state that a link was given last, and when, in ms since 1970. */
let told: { at: number; message: ServiceMessage } | undefined;

/** Sends once the login under way has succeeded. While the link is down, the message may wait for the next one. */
export function sendServiceMessage(dest: string, service: string, message: object, postpone = false): void {
  const login = connection.loggedIn();
  if (!login)
    return LOG.d('comms', `Before the first login, not sending service: ${describe(service, message)}`);
  if (service === PHONE_STATE) forgetPhoneState();
  if (postpone && !connection.isLoggedIn()) return put({ dest, service, message });
  if (service === PHONE_STATE) told = { at: Date.now(), message: { dest, service, message } };
  login.then(
    () => connection.send({ dest, service, message }),
    () => {
      const what = `not connected: connected has failed. Not sending service: ${describe(service, message)}`;
      LOG.d('comms', `WSP.sendServiceMessage: ${what}`);
    },
  );
}

/** Sends what has waited for the link, in its order. */
export function sendPostponed(): void {
  // A link that has brought nothing since may have been dead by then.
  const messages = told && told.at >= connection.heardAt ? [told.message, ...waiting] : waiting;
  [waiting, told] = [[], undefined];
  for (const { dest, service, message } of messages) sendServiceMessage(dest, service, message);
}

/** There is a newer one, and it may not be overtaken. */
function forgetPhoneState(): void {
  waiting = waiting.filter((other) => other.service !== PHONE_STATE);
  told = undefined;
}

function put(added: ServiceMessage): void {
  const { service, message } = added;
  LOG.w('comms', `WSP.sendServiceMessage(${service}) postponing message: ${describe(service, message)}`);
  if (waiting.length === MOST_WAITING) {
    const oldest = waiting.find((other) => other.service !== PHONE_STATE);
    waiting = waiting.filter((other) => other !== oldest);
  }
  waiting.push(added);
}

/** What people write to each other is no business of the log's. */
function describe(service: string, message: object): string {
  return service === 'chatMessage'
    ? `(${service})`
    : `(${service}), message: ${LOG.stringifyRedacted(message)}`;
}
