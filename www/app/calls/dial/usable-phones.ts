import { isIpad } from '../../core/platform.ts';
import type { AllowedCalls } from '../ui/new-call.ts';
import { CALL_UI } from '../ui/index.ts';
import { NO_ZAM, PROMPT } from './constants.ts';
import { PHONE } from './phone.ts';
import { SETTINGS } from '../../server/settings/index.ts';
import { settings } from '../../core/settings/tree.ts';
import { isSameId, type Destination } from '../../server/user/numbers/destination-record.ts';
import { USER } from '../../server/user/index.ts';
import { getCachedPresence } from '../../presence/known.ts';
import type { DeviceReport } from '../../presence/record.ts';
import { build } from '../../core/build.ts';
import { LOG } from '../../core/log.ts';
import { isKolbrekPbx, oneNumberServiceActive } from '../../server/user/gates.ts';
import { PSP } from '../../softphone/index.ts';

/**
 * The destinations from which a call can start now: those that the call server reports online, and this client's
 * softphone. With `allowed`, only those that can call beside the running calls; an empty record is filled in.
 */
export function updateDialablesBasedOnStatus(
  destinations: readonly Destination[],
  allowed?: AllowedCalls,
  quiet = false,
): Destination[] {
  const log = (text: string) => LOG.d('utils', `updateDialablesBasedOnStatus << ${text}`);
  if (!quiet) log(LOG.stringifyRedacted(destinations));
  const reports = reportsOfPhones();
  log(LOG.stringifyRedacted(reports));

  const dialable = new Set<Destination>();
  const ownLine = destinations.find(({ id }) => id === NO_ZAM);
  if (ownLine && !isIpad()) dialable.add(ownLine);
  if (USER.isTelephonyPresenceEnabled() && reports.length) {
    log('telephony presence is enabled and there are use devices');
    for (const destination of onlineOf(destinations, reports)) dialable.add(destination);
    if (USER.activeSipPhoneDest) dialable.add(USER.activeSipPhoneDest);
  } else {
    for (const destination of destinations) if (destination !== ownLine) dialable.add(destination);
  }

  const usable = checkIfSoftphoneIsUseInElsewhereOrDisabled([...dialable]);
  const filtered = allowed ? keepAllowed(usable, allowed) : usable;
  if (!quiet) {
    LOG.d('phone', `updateDialablesBasedOnStatus() filtered: ${LOG.stringifyRedacted(filtered)}`);
  }
  return filtered;
}

const reportsOfPhones = (): readonly DeviceReport[] =>
  getCachedPresence(USER.getUserLogin())?.notification?.devices?.deviceStatus ?? [];

/** Whether the call server reports which phones are online, and this one isn't among them. */
export function isKnownOffline(phone: Destination): boolean {
  const reports = reportsOfPhones();
  return USER.isTelephonyPresenceEnabled() && reports.length > 0 && !onlineOf([phone], reports).length;
}

/** The destinations that are reported online, in the order of the reports. Of a report's statuses the first counts. */
function onlineOf(destinations: readonly Destination[], reports: readonly DeviceReport[]): Destination[] {
  const { candidates, remoteDevice } = withSelectedRemote(destinations);
  const all = build.browser && USER.account.pbxType === 'KOLBREK_Q8820';
  return reports
    .filter(({ status = '' }) => all || status.split(',')[0] === 'online')
    .flatMap((report) =>
      candidates.filter(
        ({ number, type, prgDN }) =>
          number === report.number ||
          remoteDevice === report.number ||
          (type === 'EHDU' && prgDN === report.number),
      ),
    );
}

/** Of the remote extensions only the selected one can be called from, by way of the device behind it. */
function withSelectedRemote(destinations: readonly Destination[]) {
  const { selectedRemoteExtension, remoteExtensionList } = USER.fetchTerminalData();
  if (!oneNumberServiceActive() || !remoteExtensionList) return { candidates: destinations };
  const isRemote = ({ deviceType }: Destination) => deviceType === 'RemoteExtension';
  const isSelected = ({ number, convertedNumber }: Destination) =>
    [number, convertedNumber].includes(selectedRemoteExtension);
  return {
    candidates: destinations.filter((each) => !isRemote(each) || isSelected(each)),
    remoteDevice: destinations.find((each) => isRemote(each) && isSelected(each))?.destinationNumber,
  };
}

/** Leaves out what cannot start a call, as a softphone that is switched off or in use elsewhere. */
export function checkIfSoftphoneIsUseInElsewhereOrDisabled(
  destinations: readonly Destination[],
): Destination[] {
  const softphone = PSP.supported() ? PHONE.getSipPhoneDestination() : null;
  const isControlled = !isKolbrekPbx() && settings.fullCTIEnabled;
  return destinations.filter(
    (each) =>
      each.dialableFrom && (!isSameId(each.id, softphone?.id) || each.clSoftphoneActive || isControlled),
  );
}

function keepAllowed(destinations: Destination[], allowed: AllowedCalls): Destination[] {
  LOG.d('utils', `updateDialablesBasedOnStatus << allowed call types: ${JSON.stringify(allowed)}`);
  if (!('softphone' in allowed && 'cti' in allowed)) CALL_UI.isNewCallAllowed(allowed, true);
  const { cti, softphone, ehdu } = allowed;
  if (cti && softphone && ehdu) return destinations;
  const kept = destinations.filter(({ clSoftphoneActive, type, id }) => {
    if (clSoftphoneActive) return softphone;
    const isPhonesOwn = (build.android || build.ios) && (type === 'EHDU' || id === NO_ZAM);
    return isPhonesOwn ? ehdu : cti || ehdu;
  });
  // There are phones, but the running calls leave none of them free.
  if (destinations.length && !kept.length) allowed.destsFiltered = true;
  return kept;
}

/** An entry of the chooser of the phone to call with. */
interface DialableEntry {
  id: number | string;
  number: string | undefined;
  label: string | undefined;
}

/** The phone that the user has chosen to call with, or all that can be chosen now. */
export function getAvailableDialables(destinations: readonly Destination[]): DialableEntry[] {
  const allowed: AllowedCalls = {};
  if (!CALL_UI.isNewCallAllowed(allowed)) return [];
  const dialable = updateDialablesBasedOnStatus(destinations, allowed);
  const chosen = PHONE.callUsing();
  const own = chosen === PROMPT ? undefined : dialable.find(({ id }) => isSameId(id, chosen));
  const shown = own && isReady(own) ? [own] : dialable.filter(isOffered);
  return shown.map(({ id, label, number }) =>
    id === NO_ZAM ? { id, number: label, label } : { id, number, label: `${label} (${number})` },
  );
}

function isReady(destination: Destination): boolean {
  const { clHasSoftphone, clSoftphoneActive, type } = destination;
  if (clHasSoftphone && !clSoftphoneActive && !SETTINGS.isACD()) return false;
  return type === 'SoftPhone' || isOffered(destination);
}

function isOffered({ id, type }: Destination): boolean {
  if (id === NO_ZAM) return true;
  if (type === 'SoftPhone') return Boolean(PSP.supported() && PSP.isPSPReady());
  return USER.account.pbxType !== 'KOLBREK_Q8820';
}
