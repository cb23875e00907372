import { html } from 'lit';
import { map } from '../cards/location-card.ts';
import { focusedField } from '../helpers/focused-field.ts';
import { analyticEvent } from '../records/analytics.ts';
import { contentTypes } from '../records/content-types.ts';
import { getCurrentPosition, isPermissionDenied, type LocationMessageBody } from '../services/location.ts';
import { log } from '../services/log.ts';
import { t } from '../services/texts.ts';
import { confirm } from '../ui-kit/confirmation.ts';
import { sendMessage } from './sending/send.ts';
import type { View } from './state.ts';

/**
 * The user's position. Undefined when the host takes the request over. If there is none, the error is shown, and it
 * rejects.
 */
async function getCurrentLocation(view: View): Promise<LocationMessageBody | undefined> {
  const where = 'chat.component.getCurrentLocation()';
  const [refusedText, failedText] = [t('wz_chat.needAccessToLocation'), t('wz_chat.failedToGetLocation')];
  const request = new CustomEvent('get-current-location', { cancelable: true, detail: {} });
  log.info(where);
  view.emit('onAnalyticEvent', analyticEvent('share_location_message'));
  view.emit('onShareLocation', request);
  if (request.defaultPrevented) return undefined;
  try {
    const position = await getCurrentPosition();
    if (view.error === refusedText || view.error === failedText) view.showError('');
    return position;
  } catch (error) {
    const isRefused = isPermissionDenied(error);
    log.error(`${where}: ${isRefused ? 'Permission Denied ' : ''}Error`, error);
    view.showError(isRefused ? refusedText : failedText);
    throw error;
  }
}

function sendLocation(view: View, position: LocationMessageBody, conversationId: string): Promise<void> {
  const fallbackText = `${position.coords.latitude} / ${position.coords.longitude}`;
  log.info('chat.component.sendLocation() send location');
  return sendMessage(
    view,
    { body: JSON.stringify(position), contentType: contentTypes.LOCATION, fallbackText },
    conversationId,
  );
}

/** Sends the position at once, for a card's button. */
export async function shareLocation(view: View): Promise<void> {
  const { id } = view;
  const position = await getCurrentLocation(view);
  if (position) await sendLocation(view, position, id);
}

/** Shows the position, and sends it after a yes, for the composer's button. Leaving the conversation cancels it. */
export async function getLocationPreview(view: View, button: HTMLElement): Promise<void> {
  const { id, composer } = view;
  const { visit } = composer;
  const setBusy = (isBusy: boolean) => {
    composer.locationBtnDisabled = isBusy;
    composer.draw();
  };
  setBusy(true);
  // The error has been shown already.
  const position = await getCurrentLocation(view).catch(() => undefined);
  if (visit.aborted) return;
  const isWanted =
    position &&
    (await confirm({
      title: t('wz_chat.shareYourLocation'),
      preview: html`<app-location-card>${map(position.coords, view.isOffline)}</app-location-card>`,
      okButtonText: t('wz_chat.send'),
      cancelButtonText: t('wz_chat.cancel'),
      isSend: true,
      signal: visit,
    }));
  if (visit.aborted) return;
  setBusy(false);
  if (!isWanted) return void (focusedField() ?? button.focus());
  composer.focus();
  // A message that fails shows that itself.
  await sendLocation(view, position, id).catch(() => {});
}
