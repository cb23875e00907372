import { Crossings, type Fix } from './crossings.ts';

// A phone watches its places also while the app is closed; a browser can as long as the page is open.

const crossings = new Crossings();
/** In memory only. */
let server = { address: '', authorization: '' };
let hasFences = false;
let isDenied = false;
let watch: number | undefined;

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

function moveTo(fix: Fix): void {
  const statusId = crossings.moveTo(fix);
  if (!statusId || !server.authorization) return;
  const request = {
    class: 'com.vorlund.kvt.ws.model.SetCurrentStatusId',
    method: 'setCurrentStatusId',
    req: { statusId },
  };
  fetch(server.address, {
    method: 'POST',
    headers: { Authorization: server.authorization, 'Content-Type': 'application/json' },
    body: JSON.stringify(request),
    credentials: 'omit',
  }).catch(() => console.warn('The status of a place could not be set'));
}
