import { log } from './log.ts';

const unavailable = 'No location service is available';

/** What a location message holds. */
export interface LocationMessageBody {
  coords: Omit<GeolocationCoordinates, 'toJSON'>;
  timestamp: number;
}

/** Whether `getCurrentPosition` has failed because the user refuses it. */
export const isPermissionDenied = (failure: unknown): boolean =>
  ((failure as Error).cause as GeolocationPositionError | undefined)?.code === 1;

/** The device's position, determined once. */
export async function getCurrentPosition(): Promise<LocationMessageBody> {
  if (!navigator.geolocation) throw new Error(unavailable);
  const { coords, timestamp } = await new Promise<GeolocationPosition>((resolve, reject) =>
    navigator.geolocation.getCurrentPosition(resolve, (cause) =>
      reject(new Error(`${unavailable}: ${cause.message}`, { cause })),
    ),
  );
  log.info('location.service.getCurrentPosition()');
  const { accuracy, latitude, longitude, altitude, altitudeAccuracy, heading, speed } = coords;
  return { coords: { accuracy, latitude, longitude, altitude, altitudeAccuracy, heading, speed }, timestamp };
}
