import { send } from '../../core/bus.ts';
import { kivo } from '../../core/kivo.ts';
import { LOG } from '../../core/log.ts';
import { nullFunc } from '../../core/namespace.ts';
import { roof } from '../../core/roof.ts';
import { pause } from '../../core/utils/waiting.ts';
import { BLINK } from '../../server/socket/reconnecting.ts';
import { TAG } from '../constants.ts';
import { getConversationsSinceDowntime, getStreamsSinceDowntime } from '../conversations/list-fetch.ts';
import { generateBackoffRandValues } from '../failures.ts';
import { cloud, networkReturns } from '../state.ts';

/** In ms. A socket is dead for a while before that is noticed, and clocks differ. */
const MARGIN = 120_000;

/** Knows since when changes may have been missed, and has them fetched. */
export class Outage {
  /** In ms since 1970. */
  private since = Infinity;
  private waiting = new AbortController();

  begin(time = Date.now()): void {
    this.since = Math.min(this.since, time);
  }

  /** Changes arrive again. The user hears of it only when the connection itself was gone for a while. */
  end(wasDisconnected = false): void {
    if (this.since === Infinity) return;
    this.countSleep();
    if (!cloud.enabledFlag) return;
    if (wasDisconnected && Date.now() - this.since > BLINK) send('showChatUpdateOnNetwork');
    roof.WZ_CHAT_VIEW.setReloadConversationInput(true);
    this.waiting.abort();
    this.waiting = new AbortController();
    this.catchUp(this.waiting.signal).catch(nullFunc);
  }

  /** Begins the outage earlier where the computer was locked or had no network: the loss is noticed only afterwards. */
  private countSleep(): void {
    const { app } = kivo;
    if (cloud.isDeviceLocked && cloud.timeLocked) this.begin(cloud.timeLocked);
    if (app.disconnectTime) this.begin(app.disconnectTime);
    cloud.isDeviceLocked = false;
    app.disconnectTime = 0;
  }

  /** Fetches what was missed, after a random delay: when a service restarts, all clients come back at once. */
  private async catchUp(signal: AbortSignal): Promise<void> {
    const delay = generateBackoffRandValues(2000, 20_000);
    LOG.i(TAG, `Was down for ${(Date.now() - this.since) / 1000} s. request with delay of ${delay / 1000} s`);
    await pause(delay, signal);
    await networkReturns(signal);
    const since = this.since - MARGIN;
    // If the connection is lost again meanwhile, changes are missing from now on.
    this.since = cloud.notificationService?.websocketConnected ? Infinity : Date.now();
    void getConversationsSinceDowntime(since);
    await pause(generateBackoffRandValues(2000, 3000));
    await getStreamsSinceDowntime(since);
  }
}
