import { unasked } from '../core/input/late-press.ts';
import { kivo } from '../core/kivo.ts';
import { Locale } from '../core/locale.ts';
import type { dialogBase } from '../widgets/dialogs/dialog-base.ts';
import { twoButtonToast } from '../widgets/notices/toasts.ts';

let offer: dialogBase | undefined;

/**
 * Without its server the app has started with less than it could do. Network, probe and session may each notice
 * that the server is back: the user sees one offer.
 */
export function offerRestart(): void {
  const { ServerReturned, Info, Restart, Cancel } = Locale.S;
  withdrawRestartOffer();
  unasked();
  offer = twoButtonToast(ServerReturned, Info, Restart, Cancel, () => kivo.app.restart());
}

/** Who has declined the offer may think better of it. Answers whether there has been one. */
export function offerRestartAgain(): boolean {
  if (offer) offerRestart();
  return offer !== undefined;
}

export function withdrawRestartOffer(): void {
  offer?.dismiss();
  offer = undefined;
}
