import { Crossings, type Fix } from './crossings.ts';

// A phone watches its places also while the app is closed; a browser can as long as the page is open.

/** In ms. A place is often reached before its network is. */
const WAITS = [0, 5_000, 30_000, 180_000];

const crossings = new Crossings();
/** In memory only. */
let server = { address: '', authorization: '' };
let hasFences = false;
let isDenied = false;
let watch: number | undefined;
/** Only the latest crossing counts. */
let latest = 0;

/** What is still to be told of the last crossing no longer holds. */
export const forgetCrossing = (): void => void latest++;

export const geofences = {
  /** For a stand-in that knows better where the device is. */
  moveTo,
  isLocationEnabled: (): boolean => 'geolocation' in navigator && !isDenied,

  setServerUriAndAuth(address: string, authorization: string): void {
    server = { address, authorization };
  },

  updateServiceGeofences(address: string, authorization: string, list: string): void {
    const fences = JSON.parse(list);
    server = { address, authorization };
    hasFences = fences.length > 0;
    // Signed out, or no longer wanted.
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

/** The first watch has the browser ask its user. */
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
    if (await setStatus(statusId).catch(() => false)) return;
  }
  console.warn('The status of a place could not be set');
}

/** Whether the server took it. It also refuses with a good HTTP status. */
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
