import { within } from '../app/core/utils/waiting.ts';
import { Crossings, type Fix } from './crossings.ts';

// Watches the places where the user's status changes. A browser can do so as long as the page is open; a phone also
// does it while the app is closed.

/**
 * The pauses before each attempt to set the status, in ms. A device often reaches a place before it has that
 * place's network.
 */
const WAITS = [0, 5_000, 30_000, 180_000];

/** How long the server may take to answer an attempt, in ms. */
const PATIENCE = 30_000;

const crossings = new Crossings();
/** Never stored, as it has the account's credential. */
let server = { address: '', authorization: '' };
let hasFences = false;
let isDenied = false;
let watch: number | undefined;
/** Counts the crossings: only the latest one may still set the status. */
let latest = 0;

/** Gives up setting the status of the last crossing. */
export const forgetCrossing = (): void => void latest++;

export const geofences = {
  /** Lets a stand-in for the device tell where it is. */
  moveTo,
  isLocationEnabled: (): boolean => 'geolocation' in navigator && !isDenied,

  setServerUriAndAuth(address: string, authorization: string): void {
    server = { address, authorization };
  },

  updateServiceGeofences(address: string, authorization: string, list: string): void {
    const fences = JSON.parse(list);
    server = { address, authorization };
    hasFences = fences.length > 0;
    // No fences: the user has signed out, or doesn't want this any more.
    if (!hasFences) forgetCrossing();
    crossings.setFences(fences);
    adjustWatch();
  },
};

export function followLocationPermission(): void {
  navigator.permissions
    ?.query({ name: 'geolocation' })
    .then((status) => {
      const note = () => {
        isDenied = status.state === 'denied';
        adjustWatch();
      };
      status.addEventListener('change', note);
      note();
    })
    .catch(() => {});
}

/** Starts or ends the watch on the position. The first start makes the browser ask its user. */
function adjustWatch(): void {
  if (hasFences && geofences.isLocationEnabled()) {
    watch ??= navigator.geolocation.watchPosition(({ coords }) => moveTo(coords));
  } else if (watch !== undefined) {
    navigator.geolocation.clearWatch(watch);
    watch = undefined;
  }
}

async function moveTo(fix: Fix): Promise<void> {
  const statusId = crossings.moveTo(fix);
  if (!statusId) return;
  const crossing = ++latest;
  for (const wait of WAITS) {
    if (wait) await new Promise((resolve) => setTimeout(resolve, wait));
    if (crossing !== latest || !server.authorization) return;
    if (await within(PATIENCE, setStatus(statusId)).catch(() => false)) return;
  }
  console.warn('The status of a place could not be set');
}

/** Sets the status, and answers whether the server accepted it. A refusal may also have a good HTTP status. */
async function setStatus(statusId: number): Promise<boolean> {
  const request = {
    class: 'com.vorlund.kvt.ws.model.SetCurrentStatusId',
    method: 'setCurrentStatusId',
    req: { statusId },
  };
  const response = await fetch(server.address, {
    method: 'POST',
    headers: { Authorization: server.authorization, 'Content-Type': 'application/json' },
    body: JSON.stringify(request),
    credentials: 'omit',
  });
  const answer = await response.text();
  const reply = answer ? Object(JSON.parse(answer)) : {};
  return response.ok && !('apperror' in reply || 'servererror' in reply);
}
