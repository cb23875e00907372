import type { ActionCardBody, ActionCardButton } from '../../message-item/content/bodies.ts';
import { plainWords } from '../../message-item/content/plain-text.ts';
import { analyticEvent } from '../../records/analytics.ts';
import { log } from '../../services/log.ts';
import type { CardHost } from '../card-host.ts';
import { actionCardBehavior, launchDialer, openLink } from './action-card-helper.ts';
import { sendWebhookPayload } from './webhook.ts';

export const actionCardActions = {
  POSTMESSAGE: 'post-message',
  POSTQUOTEDMESSAGE: 'post-quoted-message',
  REPLY: 'reply',
  SHARELOCATION: 'share-location',
  PHONE: 'phone',
  HTTPPOST: 'http-post',
  OPENLINK: 'open-link',
  RAISEEVENT: 'raise-event',
} as const;

type Action = (host: CardHost, button: ActionCardButton, card: ActionCardBody) => unknown;

const componentName = 'action-card';

/** What each kind of button does. */
export const actions = new Map<string, Action>([
  [actionCardActions.POSTMESSAGE, sendActionMessage],
  [actionCardActions.POSTQUOTEDMESSAGE, sendActionQuotedMessage],
  [actionCardActions.REPLY, sendActionQuotedMessage],
  [
    actionCardActions.SHARELOCATION,
    (host, button) => settle(host, button, 'sendLocation', host.view.shareLocation()),
  ],
  [actionCardActions.PHONE, (host, button) => launchDialer(host, button.targetUrl, button)],
  [
    actionCardActions.HTTPPOST,
    (host, button) =>
      sendWebhookPayload(
        host,
        { method: 'POST', url: button.targetUrl, body: button.payload },
        button,
        componentName,
      ),
  ],
  [actionCardActions.OPENLINK, (host, button) => openLink(host, button.targetUrl, button, componentName)],
  [actionCardActions.RAISEEVENT, raiseEvent],
]);

const payloadText = ({ payload }: ActionCardButton) =>
  typeof payload === 'string' || typeof payload === 'number' ? String(payload) : '';

/** A button that posts may go by its words alone. */
export function labelOf(button: ActionCardButton): string {
  const action = actions.get(button.action);
  const posts = action === sendActionMessage || action === sendActionQuotedMessage;
  return button.title || (posts ? payloadText(button) : '');
}

function sendActionMessage(host: CardHost, button: ActionCardButton) {
  const text = payloadText(button) || button.title;
  if (!text.trim()) return;
  host.view.emit('onAnalyticEvent', analyticEvent('send_action_card_message'));
  return settle(host, button, 'sendActionMessage', host.view.sendFromCard(text));
}

function sendActionQuotedMessage(host: CardHost, button: ActionCardButton, card: ActionCardBody) {
  const text = payloadText(button) || button.title;
  if (!text.trim()) return;
  const { messageId, createdBy } = host.message();
  const cite = { messageId, createdBy, body: plainWords(card.words) || card.title || card.subTitle };
  host.view.emit('onAnalyticEvent', analyticEvent('reply_action_card'));
  return settle(host, button, 'sendActionQuotedMessage', host.view.sendFromCard(text, cite));
}

function raiseEvent(host: CardHost, button: ActionCardButton): void {
  host.view.emit('onAnalyticEvent', analyticEvent('raise_action_card_event'));
  host.view.emit('onActionCardEvent', button.payload);
  actionCardBehavior(host, button, true);
  log.info('action-card.component.raiseEvent() success');
}

/** Runs the button's behaviour once it is known how its work has ended. */
async function settle(
  host: CardHost,
  button: ActionCardButton,
  operation: string,
  work: Promise<unknown>,
): Promise<void> {
  try {
    await work;
  } catch (error) {
    actionCardBehavior(host, button, false);
    return log.error(`action-card.component.${operation}() failure`, error);
  }
  actionCardBehavior(host, button, true);
  log.info(`action-card.component.${operation}() success`);
}
