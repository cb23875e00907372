import { LOG } from '../../core/log.ts';
import { fromJson } from '../../core/utils/records.ts';
import { nullFunc, tryCall } from '../../core/namespace.ts';
import { steadyInterval, steadyTimeout } from '../../core/steady-clock.ts';

/** The pauses before the next attempts, in seconds. The last one repeats. */
// prettier-ignore
export const retryIntervals: readonly number[] = [0, ...Array<number>(12).fill(5), 10, 15, 30, 60, 120, 210, 300];

/**
 * An outage of up to this many ms ends nothing, and only the main view's banner tells of it. The third attempt, after
 * ten seconds, has had time to log in by then.
 */
export const BLINK = 13_000;

type MessageCallback = (event: MessageEvent, message: unknown) => void;

let instances = 0;

/** A web socket that opens again after each close that its owner did not ask for. It carries JSON texts. */
export class RavOroSocket {
  readonly baseId = ++instances;
  /** The id of the present attempt: "3:2" is the second attempt of the third instance. */
  id = '';
  /** Whether a close is followed by a new attempt. */
  reconnect = true;
  /** The web socket of the present attempt. */
  ws: WebSocket | null = null;
  /** Whether the owner has closed it for good. */
  closed = false;
  /** The longest time without a message, in ms: proxies and the like drop silent links. */
  pingTimeoutTime = 180_000;
  readonly retryIntervals = retryIntervals;
  /** The next position in `retryIntervals`. The owner may set it. */
  currentRetry = 0;
  /** When the present attempt began or last received something, in ms since 1970. */
  lastSign = 0;
  closeCallback: () => void;
  errorCallback: (error: unknown) => void;

  private readonly url: string;
  private readonly openCallback: () => void;
  private readonly messageCallback: MessageCallback;
  private attempts = 0;
  // Timers that run in a hidden page too, as desk phones' calls ring by this link.
  private stopPings: (() => void) | undefined;
  private stopWaiting: (() => void) | undefined;

  constructor(
    url: string,
    openCallback: () => void = nullFunc,
    closeCallback: () => void = nullFunc,
    messageCallback: MessageCallback = nullFunc,
    errorCallback: (error: unknown) => void = nullFunc,
  ) {
    this.url = url;
    this.openCallback = openCallback;
    this.closeCallback = closeCallback;
    this.messageCallback = messageCallback;
    this.errorCallback = errorCallback;
    this.open();
  }

  open(): void {
    if (this.closed) return;
    const id = `${this.baseId}:${++this.attempts}`;
    this.id = id;
    LOG.d('WebSocket', `init(): ${id} Websocket(${this.url})`);
    const ws = new WebSocket(this.url);
    this.lastSign = Date.now();
    ws.onopen = () => this.onOpen(id, ws);
    ws.onclose = ({ code, reason }) => {
      if (ws === this.ws) this.onClose(`code ${code} reason ${reason}`);
    };
    ws.onerror = (event) => {
      LOG.d('WebSocket', `${this.id} onerror`);
      this.errorCallback(event);
    };
    ws.onmessage = (event) => {
      this.lastSign = Date.now();
      this.onMessage(event);
    };
    this.ws = ws;
  }

  isOpen(): boolean {
    return !this.closed && this.ws?.readyState === WebSocket.OPEN;
  }

  /** Sends a message. It is dropped while the socket is not open. */
  send(message: object | string): void {
    if (!message || !this.isOpen()) return;
    const ws = this.ws!;
    try {
      ws.send(typeof message === 'string' ? message : JSON.stringify(message));
    } catch (error) {
      LOG.w('comms', `Websocket ${this.id} send error: ${error}`);
      this.giveUp(ws, 'after a failed send');
      tryCall(this.errorCallback, error);
    }
  }

  /**
   * Call this when the link is in use: this message keeps it alive, and the retry delays start over. `check` is called
   * with each such message, to find dead links that look open.
   */
  startReconnectMode(message: object | string, check: () => void = nullFunc): void {
    if (this.closed) return LOG.d('WebSocket', `startReconnectMode(): ${this.id} Websocket closed.`);
    LOG.d('WebSocket', `startReconnectMode(): ${this.id} reconnecting the socket from now on`);
    this.reconnect = true;
    this.currentRetry = 0;
    this.stopPings?.();
    this.stopPings = steadyInterval(() => {
      this.send(message);
      check();
    }, this.pingTimeoutTime);
  }

  /** Starts a pending attempt at once. */
  resetRetries(): void {
    LOG.d('WebSocket', `resetRetries << resetting retries to 0 from ${this.currentRetry}`);
    this.currentRetry = 0;
    if (this.stopWaiting) this.schedule();
  }

  /** Replaces a link that looks open but is dead, without waiting for its end. */
  replace(): void {
    LOG.i(
      'WebSocket',
      `replace(): ${this.id} has been silent since ${new Date(this.lastSign).toISOString()}`,
    );
    this.currentRetry = 0;
    if (this.ws) this.giveUp(this.ws, 'without a sign of life');
  }

  preventRetries(): void {
    LOG.d('WebSocket', 'Preventing any websocket reconnection attempts');
    this.reconnect = false;
    this.cancelRetry();
  }

  /** Closes the socket for good. The owner is not called. */
  close(): void {
    this.closed = true;
    this.reconnect = false;
    this.cancelRetry();
    this.stopPings?.();
    const { ws } = this;
    if (!ws) return;
    LOG.d('WebSocket', `Closing socket ${this.id}`);
    this.ws = null;
    ws.onopen = ws.onclose = ws.onerror = ws.onmessage = nullFunc;
    ws.close();
  }

  private onOpen(id: string, ws: WebSocket): void {
    if (id !== this.id) return ws.close();
    this.currentRetry = 0;
    LOG.d('WebSocket', `${id} onopen`);
    this.openCallback();
  }

  private onClose(reason: string): void {
    LOG.i('comms', `Websocket ${this.id} closed ${reason}`);
    this.ws = null;
    this.stopPings?.();
    // Protected, as an error in the owner must not end the attempts.
    tryCall(this.closeCallback);
    if (!this.reconnect) return;
    this.schedule();
    this.currentRetry = Math.min(this.currentRetry + 1, retryIntervals.length - 1);
  }

  private schedule(): void {
    this.cancelRetry();
    this.stopWaiting = steadyTimeout(() => {
      this.stopWaiting = undefined;
      this.open();
    }, retryIntervals[this.currentRetry]! * 1000);
  }

  private cancelRetry(): void {
    this.stopWaiting?.();
    this.stopWaiting = undefined;
  }

  /**
   * Stops listening to a dead socket, as its close event may come late. The server repeats unconfirmed messages on the
   * next one.
   */
  private giveUp(ws: WebSocket, reason: string): void {
    ws.onopen = ws.onerror = ws.onmessage = nullFunc;
    try {
      if (ws.readyState <= WebSocket.OPEN) ws.close();
    } catch (error) {
      LOG.w('comms', `Websocket ${this.id} close error: ${error}`);
    }
    this.onClose(reason);
  }

  private onMessage(event: MessageEvent): void {
    const message = parse(event.data);
    if (message === undefined) return;
    try {
      this.messageCallback(event, message);
    } catch (error) {
      LOG.e('comms', `messageCallback threw ${error}`);
    }
  }
}

/** Parses a message, which some servers percent-encode. Undefined when it is no JSON either way. */
function parse(text: string): unknown {
  const message = fromJson(text);
  if (message !== undefined) return message;
  try {
    return JSON.parse(decodeURIComponent(text));
  } catch {
    // Neither the text nor the parser's error is logged, as that quotes the text: the log can't find secrets that
    // are percent-encoded.
    LOG.e('comms', `Invalid JSON received from web socket: ${text.length} characters`);
    return undefined;
  }
}
