export const TAG = 'RayBaum';

/** The softphone and the emergency call read the location's reference under this key of the local store. */
export const LOCATION_KEY = 'rayBaumLocation';

export const eventTypeObj = { request: 'request', update: 'update', emergency: 'emergency' } as const;
export type AuditEvent = keyof typeof eventTypeObj;
