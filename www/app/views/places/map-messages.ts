import type { Position } from '../../presence/places/geofences.ts';

// What the map page and its frame say to each other. Both windows import this file.

export interface Prediction {
  description: string;
  place_id: string;
}

type Outcome<Value> = { result: 'success'; value: Value } | { result: 'fail'; value: string };

export type FromFrame =
  | { message: 'getMapHeight' | 'doneinit' | 'mapdrawn' }
  | ({ message: 'locationclick' | 'pinclick' } & Position)
  | { message: 'addressreturned'; result: 'success'; value: string }
  | { message: 'addressreturned'; result: 'noresults' }
  | { message: 'addressreturned'; result: 'fail'; status: string }
  | ({ message: 'locationreturned' } & Outcome<Position>)
  | ({ message: 'predictionreturned' } & Outcome<Prediction[]>);

export type ToFrame =
  | { message: 'returnMapHeight'; height: string }
  | { message: 'pins'; data: Position; clear: true }
  | { message: 'requestaddress' | 'center'; data: Position }
  | { message: 'locationfromplaceid'; data: { placeId: string } }
  | { message: 'requestprediction'; data: { input: string } }
  | { message: 'updateHeight' | 'resetcenter' };

/** The app's own origin. A page that was loaded from a disk has none to name. */
const ownOrigin = (): string | undefined =>
  location.protocol.startsWith('http') ? location.origin : undefined;

export function tell(other: Window | null, message: FromFrame | ToFrame): void {
  other?.postMessage(message, ownOrigin() ?? '*');
}

/** Whether a message is a record from the other window, while that holds a page of the app. */
export function isFrom(other: Window | null, { source, origin, data }: MessageEvent): boolean {
  return source === other && origin === (ownOrigin() ?? origin) && typeof data?.message === 'string';
}
