import { kivo } from '../../../core/kivo.ts';
import { LOG } from '../../../core/log.ts';
import { alt } from '../../../core/tracing/usage-metrics.ts';
import { isCallthroughDestination } from './callthrough.ts';
import { isKolbrekPbx, oneNumberServiceActive } from '../gates.ts';
import { deepCopy } from '../../../core/utils/records.ts';
import { ServerCopy } from '../../server-copy.ts';
import { answerTo } from '../../ahead.ts';
import { thenCheckHasList } from '../../errors.ts';
import { listOrEmpty } from '../../omitted-lists.ts';
import { SERVICES } from '../../services/index.ts';
import { getAccountInfo } from '../account.ts';
import { cached } from '../cached.ts';
import { getCtiDevices } from '../phones/cti.ts';
import { readDestination, type Destination } from './destination-record.ts';
import { showDevices } from '../phones/device-entries.ts';
import { changes, tell } from '../account-changes.ts';
import { getInboundDestinations, getOnlineDestinations } from './reachable.ts';
import { getActiveSipPhoneDest } from '../softphone.ts';
import { held, user } from '../state.ts';
import { store } from '../store.ts';
import { getTerminalData, setCstaStatus } from '../phones/terminal.ts';

const atServer = new ServerCopy<unknown>();
/** Send requests that add, change or remove destinations through this: an older list can't undo them then. */
export const changeDestinations = <Answer>(request: Promise<Answer>): Promise<Answer> =>
  atServer.change(request);

/** The user's phones and numbers. With `throttle`, settles only after the requests that follow. */
export function getDestinations(force = false, throttle = false): Promise<Destination[]> {
  return cached(force, user.destinations, async () => {
    const ask = () =>
      atServer
        .read(() => answerTo(SERVICES.getDestinations))
        .then(thenCheckHasList<Destination>('destination'));
    const received = await listOrEmpty(ask, user.destinations);
    store('Destinations', received);
    // A copy, since the entries change in place from here on.
    return setDestinations(deepCopy(received), throttle);
  });
}

export function getDestinationList(): Destination[] | undefined {
  return user.destinations;
}

/** Takes over the list as the server wrote it. */
export async function setDestinations(received: Destination[], throttle = false): Promise<Destination[]> {
  const { pbxType } = await getAccountInfo();
  const hasHidden = pbxType === 'VORLUND_8820';
  const destinations = received
    .filter(({ label = '' }) => !hasHidden || !/_invisible/i.test(label))
    .map(readDestination);
  user.destinations = destinations;
  held.deskPhones = [];
  LOG.i('App', `Received ${received.length} destinations:${received.map(describe).join('')}`);

  getActiveSipPhoneDest();
  getOnlineDestinations();
  getInboundDestinations();
  // The last known devices, or the desk phones themselves, stand in until the call server has listed its devices
  // again.
  showDevices(held.namedDevices);
  for (const destination of destinations) {
    if (isCallthroughDestination(destination)) destination.dialableFrom = true;
  }
  LOG.i('App', `USER.destinations: ${LOG.stringifyRedacted(destinations)}`);
  tell({ type: changes.DESTINATIONS_UPDATED });
  kivo.logCounter(alt.counter.NumberOfDestinations, destinations.length);

  if (isKolbrekPbx()) {
    const devices = fetchDevices();
    if (throttle || oneNumberServiceActive()) await devices;
  }
  return destinations;
}

function describe({ label, number, id, sipUserName, zrgSipUserName }: Destination): string {
  const sip = sipUserName ? `, sipUserName: ${sipUserName}` : '';
  const gateway = zrgSipUserName ? `, zrgSipUserName: ${zrgSipUserName}` : '';
  return `\n - ${label} (number: ${number}, id: ${id}${sip}${gateway})`;
}

/**
 * Fetches the devices that stand for destinations. A failure is ignored, as the list of destinations can do
 * without them.
 */
async function fetchDevices(): Promise<void> {
  if (oneNumberServiceActive()) {
    const { allowMultiplicityInTSS, numberConversionInTSS } = await getAccountInfo(true);
    setCstaStatus(allowMultiplicityInTSS, numberConversionInTSS);
    await getTerminalData(true);
  }
  await getCtiDevices(true).catch(() => {});
}
