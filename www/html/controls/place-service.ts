import { isPosition, type Position } from '../../app/presence/places/geofences.ts';

interface Place {
  id: string;
  label: string;
  position: Position;
}

type Question = 'search' | 'place' | 'reverse';

/** In ms. */
const PATIENCE = 10_000;

/** The one that speaks to the place service, which answers in GeoJSON. */
export class PlaceService {
  private readonly address: string;
  private readonly key: string;
  private readonly latest = new Map<Question, object>();

  constructor(address: string, key: string) {
    this.address = address;
    this.key = key;
  }

  /** Gives the places, or why there are none. Nothing for a question that a newer one of its kind has overtaken. */
  async ask(question: Question, query: Record<string, string>): Promise<Place[] | string | undefined> {
    this.latest.set(question, query);
    const answer = await this.fetch(question, query).catch((error: Error) => error.message);
    return this.latest.get(question) === query ? answer : undefined;
  }

  private async fetch(question: Question, query: Record<string, string>): Promise<Place[]> {
    const { address, key } = this;
    if (!address || !key) throw new Error('No place service is set');
    const url = `${address}${question}?${new URLSearchParams({ ...query, key })}`;
    const response = await fetch(url, { signal: AbortSignal.timeout(PATIENCE) });
    if (!response.ok) throw new Error(`Status ${response.status}`);
    const { features } = await response.json();
    return features.flatMap(readFeature);
  }
}

function readFeature(feature: any): Place[] {
  const [lng, lat] = feature?.geometry?.coordinates ?? [];
  const [position, label] = [{ lat, lng }, feature?.properties?.label];
  return isPosition(position) && typeof label === 'string'
    ? [{ id: String(feature.id), label, position }]
    : [];
}
