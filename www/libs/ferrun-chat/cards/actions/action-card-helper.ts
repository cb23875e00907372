// What the buttons of action cards and Adaptive Cards do alike: open, dial, and what follows.
import { dialAddress } from '../../../../host/dial-address.ts';
import { openTab } from '../../../../host/open-tab.ts';
import { analyticEvent } from '../../records/analytics.ts';
import { log } from '../../services/log.ts';
import { t } from '../../services/texts.ts';
import type { CardHost } from '../card-host.ts';
import { linkAddress } from './addresses.ts';
import { responseOf } from './behaviors.ts';

export interface Pressed {
  title: string;
  behavior?: unknown;
}

/** Runs what the card's author wants to follow a press. If that fails itself, the message or the reaction shows it. */
export function actionCardBehavior(host: CardHost, { behavior }: Pressed, succeeded: boolean): void {
  const response = responseOf(behavior, succeeded);
  // If the user has gone to another conversation, the view would send it there.
  if (!response || host.signal.aborted) return;
  if (response.action === 'post-reaction') host.react(response.payload);
  else host.view.sendFromCard(response.payload).catch(() => {});
}

export function sendUnsupported(host: CardHost, { title }: Pressed): void {
  host.view.sendLocalError(t('wz_chat.actionIsNotSupported', { action: title }));
}

function refuse(host: CardHost, pressed: Pressed): void {
  sendUnsupported(host, pressed);
  actionCardBehavior(host, pressed, false);
}

function openWindow({ view }: CardHost, address: string): void {
  openTab(address);
  view.emit('onWindowOpen', address);
}

/** Opens a link, unless the host page takes it over by cancelling the event. */
export function openLink(host: CardHost, target: unknown, pressed: Pressed, componentName: string): void {
  const url = linkAddress(target);
  if (!url) return refuse(host, pressed);
  const offer = new CustomEvent('action-card-open-link', { cancelable: true, detail: { url } });
  host.view.emit('onAnalyticEvent', analyticEvent('open_action_card_link'));
  host.view.emit('onActionCardOpenLink', offer);
  if (!offer.defaultPrevented) openWindow(host, url);
  actionCardBehavior(host, pressed, true);
  log.info(`${componentName}.openLink() success`);
}

export function launchDialer(host: CardHost, number: string, pressed: Pressed): void {
  const address = dialAddress(number);
  if (!address) return refuse(host, pressed);
  openWindow(host, address);
  actionCardBehavior(host, pressed, true);
  log.info('chat-item.component.launchDialer() success');
}
