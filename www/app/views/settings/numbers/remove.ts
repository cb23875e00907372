import { Locale } from '../../../core/locale.ts';
import { LOG } from '../../../core/log.ts';
import { format, nullFunc } from '../../../core/namespace.ts';
import { SETTINGS } from '../../../server/settings/index.ts';
import type { Destination } from '../../../server/user/numbers/destination-record.ts';
import { USER } from '../../../server/user/index.ts';
import { showToast } from '../../../widgets/dialogs/ok-dialogs.ts';
import { exchangeNow, refusalCode } from './exchange.ts';
import { shownNumber, whyItStays } from './rules.ts';

/** Removes the numbers that can go, whatever happens to the others. Afterwards the model has what is left. */
export async function removeNumbers(destinations: readonly Destination[]): Promise<void> {
  await Promise.all(destinations.toReversed().map(removeNumber));
  await USER.getDestinations(true).catch(nullFunc);
}

async function removeNumber(destination: Destination): Promise<unknown> {
  const { S } = Locale;
  const exchange = exchangeNow();
  const reason = whyItStays(destination, exchange);
  if (reason) {
    LOG.w('myNumbers', `Attempt to delete a configuration number! ${destination.type}`);
    return showToast(format(S[reason], exchange.oneNumber ? S.AndCtiDevices : ''), S.DravixError);
  }
  LOG.w('userInfo', `Number removed ${destination.id}`);
  // A failed edit has told the user itself.
  const id = await releaseExtension(destination).catch(nullFunc);
  if (id === undefined) return undefined;
  return SETTINGS.removeDestination(id).catch((failure) =>
    showToast(
      refusalCode(failure) === 'DESTINATION_IN_USE' ? S.NumberInUse : S.UnexpectedError,
      S.DravixError,
    ),
  );
}

/**
 * Has the call server give up a remote extension, as it must before the number can go. Gives the id that the number has
 * by then.
 */
async function releaseExtension(destination: Destination): Promise<number> {
  const exchange = exchangeNow();
  const { oneNumber, remoteExtensions } = exchange;
  if (!oneNumber || !remoteExtensions || !destination.remoteExtension) return Number(destination.id);
  const removeRE = remoteExtensions.includes(shownNumber(destination, exchange));
  const reply = (await SETTINGS.editDestinations([{ ...destination, removeRE }])) as {
    result?: { id?: number };
  };
  return Number(reply.result?.id ?? destination.id);
}
