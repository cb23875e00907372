import { secureAddress, shownAddress } from '../../calls/voicemail/address.ts';
import { ce, createDiv } from '../../core/dom/elements.ts';
import { handleEvent } from '../../core/dom/events.ts';
import { addSpinner } from '../../core/dom/spinners.ts';
import { Locale } from '../../core/locale.ts';
import { LOG } from '../../core/log.ts';
import type { JSView } from '../../core/view/view.ts';
import { showToast } from '../../widgets/notices/toasts.ts';
import { drawEmptyPage } from '../parts/empty-page.ts';
import { webAddress } from './setup.ts';

/** In ms. */
const PATIENCE = 20_000;

/** The voicemail server's own page, in a frame. */
export function showWebMailbox(view: JSView, container: HTMLElement): void {
  const { KarvelConnError, PSPFatalErrorTitle, Voicemail } = Locale.S;
  const entered = webAddress();
  if (!entered) return;
  const address = secureAddress(entered.includes('://') ? entered : `https://${entered}`);
  // A host may hold signs that would add rights to the frame's.
  const origin = address && /^https?:\/\/[\w.:[\]-]+$/.exec(new URL(address).origin)?.[0];
  if (!origin) {
    LOG.e('voicemail', 'The address of the voicemail server is no web address');
    return drawEmptyPage(container, 'error', PSPFatalErrorTitle, KarvelConnError);
  }

  LOG.i('voicemail', `Loading the voicemail server's page: ${shownAddress(address)}`);
  const frame = ce('iframe', 'generic-iframe');
  // The page records greetings.
  Object.assign(frame, {
    title: Voicemail,
    allowFullscreen: true,
    allow: `microphone ${origin}`,
    src: address,
  });
  container.append(frame);
  const waiting = createDiv(container, 'history-waiting');
  addSpinner(waiting);

  const timer = setTimeout(() => {
    LOG.e('voicemail', "The voicemail server's page has not loaded in time");
    waiting.remove();
    showToast(KarvelConnError, PSPFatalErrorTitle);
  }, PATIENCE);
  handleEvent(frame, 'load', () => {
    clearTimeout(timer);
    waiting.remove();
  });
  view.signal.addEventListener('abort', () => clearTimeout(timer));
}
