import { unasked } from '../core/input/late-press.ts';
import { kivo } from '../core/kivo.ts';
import { Locale } from '../core/locale.ts';
import { within } from '../core/utils/waiting.ts';
import type { dialogBase } from '../widgets/dialogs/dialog-base.ts';
import { twoButtonToast } from '../widgets/notices/toasts.ts';

/** In ms. Who has pressed waits no longer for a server that doesn't answer. */
const PATIENCE = 3000;

let offer: dialogBase | undefined;

/**
 * Without its server the app has started with less than it could do. Network, probe and session may each notice
 * that the server is back: the user sees one offer.
 */
export function offerRestart(): void {
  unasked();
  show();
}

/** Who has declined the offer may think better of it, unless the server has gone again. Answers whether it shows. */
export async function offerRestartAgain(checkServer: () => Promise<unknown>): Promise<boolean> {
  if (!offer) return false;
  const isBack = await within(PATIENCE, checkServer()).then(
    () => true,
    () => false,
  );
  if (isBack) show();
  return isBack;
}

function show(): void {
  const { ServerReturned, Info, Restart, Cancel } = Locale.S;
  withdrawRestartOffer();
  offer = twoButtonToast(ServerReturned, Info, Restart, Cancel, () => kivo.app.restart());
}

export function withdrawRestartOffer(): void {
  offer?.dismiss();
  offer = undefined;
}
