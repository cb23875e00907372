import { BehaviorSubject, Subject } from 'rxjs';
import { log } from '../log.ts';
import { NetworkHelperMessageId, WebsocketState } from '../model/constants.ts';
import { logTexts } from '../model/log-texts.ts';
import { listOf, messageOf, recordOf, textsOf } from '../model/outside.ts';
import { hostBuild } from '../settings.ts';
import { state } from '../state.ts';
import { chooseNetwork, connectedNetworks, readFqdnInfo, resolvedAddresses } from './choose.ts';
import { placeOf } from './network.ts';

const tag = '[NetworkHelperService.connect]:';
const reconnectTime = 5000;

/** The connection to the network helper, a service on this computer. It keeps `currentNetwork$` up to date. */
class NetworkHelperService {
  /** Emits `Disconnected` for every failed attempt, also several in a row: the indicator counts them. */
  readonly websocketState$ = new BehaviorSubject<WebsocketState>(WebsocketState.None);
  readonly isUpdateAvailable$ = new BehaviorSubject<boolean | undefined>(undefined);
  readonly learnMoreLaunched$ = new Subject<string>();

  #socket: WebSocket | undefined;
  #reconnect?: ReturnType<typeof setTimeout>;
  #broughtData = false;
  #clientId = '';
  #instanceId = '';
  #latestVersion = '';
  #fqdn = '';
  /**
   * The place that `fqdnInfo$` is valid for. The helper may send that only once, so it is kept until the place changes.
   */
  #place: string | undefined;

  /** With another name, the helper's last message no longer counts. */
  set fqdnUrl(fqdn: string) {
    if (fqdn === this.#fqdn) return;
    this.#fqdn = fqdn;
    if (this.websocketState$.value !== WebsocketState.Connected) return;
    this.#forgetNetwork();
    this.#register();
    this.getNetworkData();
  }

  connect(): void {
    if (!this.#socket) this.#open();
  }

  close(): void {
    const socket = this.#socket;
    if (!socket) return;
    this.#socket = undefined;
    clearTimeout(this.#reconnect);
    socket.onopen = socket.onmessage = socket.onclose = null;
    socket.close();
    this.#closed(WebsocketState.None);
  }

  getNetworkData(): void {
    this.sendMessage({ clientid: this.#clientId, msgid: NetworkHelperMessageId.NetworkData });
  }

  sendMessage(message: object): void {
    if (this.#socket?.readyState === WebSocket.OPEN) this.#socket.send(JSON.stringify(message));
  }

  #open(): void {
    const socket = (this.#socket = new WebSocket(hostBuild().settings.networkHelper.address));
    this.#broughtData = false;
    this.#clientId = '';
    socket.onopen = () => log.info(`${tag} ${logTexts.socketOpen}`);
    socket.onmessage = ({ data }) => {
      try {
        this.#receive(recordOf(JSON.parse(data)));
      } catch (failure) {
        log.error(`${tag} Error while connecting to Network Helper,`, messageOf(failure));
      }
    };
    socket.onclose = ({ wasClean }) => {
      if (wasClean) log.info('Websocket closed due to complete');
      // Reconnects at once only if the last connection brought data: a helper that rejects this client closes it
      // properly, too, and would be called in a tight loop.
      const wait = wasClean && this.#broughtData ? 0 : reconnectTime;
      this.#reconnect = setTimeout(() => this.#open(), wait);
      this.#closed(WebsocketState.Disconnected);
    };
  }

  #closed(next: WebsocketState): void {
    log.error(`${tag} ${logTexts.socketClosed}`);
    this.#forgetNetwork();
    this.websocketState$.next(next);
  }

  #forgetNetwork(): void {
    this.#place = undefined;
    state.fqdnInfo$.next(undefined);
    state.currentNetwork$.next(undefined);
  }

  #receive(message: Record<string, unknown>): void {
    const data = recordOf(message.data);
    if (message.msgid === NetworkHelperMessageId.Init) this.#onInit(message);
    else if (message.msgid === NetworkHelperMessageId.NetworkData) this.#onNetworkData(data);
    else if (message.msgid === NetworkHelperMessageId.VersionUpdate) this.#onUpdate(data.updateinfo);
  }

  #onInit(message: Record<string, unknown>): void {
    const { clientid = '', instanceid = '', version } = textsOf(message);
    log.info(`${logTexts.version}:`, version);
    log.info(logTexts.instanceId, instanceid);
    // An unregistered client is greeted without `data`, or with null and a new id.
    const isStranger = !('data' in message) || (message.data === null && clientid !== this.#clientId);
    this.#clientId = clientid;
    this.#instanceId = instanceid;
    if (this.#latestVersion === version) this.isUpdateAvailable$.next(false);
    if (isStranger) this.#register();
    this.websocketState$.next(WebsocketState.Connected);
  }

  #register(): void {
    const { servicePassportToken } = hostBuild().settings.networkHelper;
    const data = { servicePassportToken, fqdninfo: { fqdn: this.#fqdn } };
    this.sendMessage({ clientid: this.#clientId, msgid: NetworkHelperMessageId.Init, data });
  }

  #onNetworkData(data: Record<string, unknown>): void {
    this.#broughtData = true;
    if (data.fqdninfo) {
      // Applies to the adapters in this message, or else in the next one.
      state.fqdnInfo$.next(readFqdnInfo(data.fqdninfo));
      this.#place = undefined;
    }
    const adapters = listOf(data.networkconnections);
    const listed = JSON.stringify(adapters);
    if (!adapters.length) return log.error(`${tag} No network data received from NWH service`, listed);
    log.info(`${tag} Network information: `, listed);
    const connected = connectedNetworks(adapters);
    log.info(`${tag} Connected networks: `, JSON.stringify(connected));
    const chosen = chooseNetwork(connected);
    if (!chosen) log.error(`${tag} Connected network information not received from websocket`, listed);
    const place = chosen && placeOf(chosen);
    // After a move, the addresses resolved in the old network are stale.
    if (this.#place !== undefined && place !== this.#place) state.fqdnInfo$.next(undefined);
    this.#place = place;
    const resolved = resolvedAddresses(state.fqdnInfo$.value);
    state.currentNetwork$.next(chosen && { ...chosen, ...resolved, instanceId: this.#instanceId });
  }

  #onUpdate(update: unknown): void {
    if (!update) return;
    log.info(`${logTexts.update} `, JSON.stringify(update));
    const { latestmajor, latestminor, latestbuild } = textsOf(update);
    this.#latestVersion = [latestmajor, latestminor, latestbuild].join('.');
    this.isUpdateAvailable$.next(true);
  }
}

export const helper = new NetworkHelperService();
