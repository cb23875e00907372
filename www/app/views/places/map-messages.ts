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
