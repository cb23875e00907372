import { secureAddress, shownAddress } from '../../calls/voicemail/address.ts';
import { send } from '../../core/bus.ts';
import { ce, createDiv } from '../../core/dom/elements.ts';
import { handleEvent } from '../../core/dom/events.ts';
import { addSpinner } from '../../core/dom/spinners.ts';
import { kivo } from '../../core/kivo.ts';
import { Locale } from '../../core/locale.ts';
import { LOG } from '../../core/log.ts';
import { METRICS } from '../../core/view/metrics.ts';
import type { JSView } from '../../core/view/view.ts';
import { isPaneWrittenOn, leaveForms } from '../../widgets/dialogs/half-filled.ts';
import { showToast } from '../../widgets/dialogs/ok-dialogs.ts';
import { stdHeader } from '../header/std-header.ts';
import { drawEmptyPage } from '../parts/empty-page.ts';
import { drawOneThing } from './one-thing.ts';
import { webAddress } from './setup.ts';

/** In ms. */
const PATIENCE = 20_000;

/** Where there is room beside the list's column, the mailbox opens there, and the column has the way back to it. */
export function showWebMailbox(view: JSView, container: HTMLElement, isTab = false): void {
  const { Voicemail, Open } = Locale.S;
  const open = () => send('showSubPage', { view: 'webMailbox', flushSubPageStack: true, autoOpen: true });
  let isShown = !isTab;
  const show = () => {
    if (METRICS.isSplitScreen()) {
      drawOneThing(container, 'voicemail', Voicemail, Open, () => leaveForms(open));
      if (!isPaneWrittenOn()) open();
    } else if (!container.querySelector('iframe')) {
      container.replaceChildren();
      drawMailbox(view, container);
    }
  };
  if (isShown) show();
  view.handleMessage((message) => {
    if (message.name === 'showHideTab') isShown = message.show;
    const hasRoom = message.name === 'modeChanged' && isShown && !kivo.app.pages.subPageCount?.();
    if (hasRoom || message.name === 'updateVoicemail') show();
  });
}

/** The voicemail server's own page. */
export function viewwebMailbox(view: JSView): void {
  drawMailbox(view, stdHeader(view, { title: Locale.S.Voicemail }).container);
}

function drawMailbox(view: JSView, container: HTMLElement): void {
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
