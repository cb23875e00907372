import { createHash } from 'node:crypto';
import { DOMParser, onErrorStopParsing } from '@xmldom/xmldom';
import { softphoneOf } from '../company/account.ts';
import type { Company } from '../company/company.ts';
import type { Place } from '../company/places.ts';
import { json, parse, type Answer, type Incoming } from '../front/messages.ts';
import { judge } from './gazetteer.ts';
import type { Routes } from './index.ts';

const held = 'urn:ietf:params:xml:ns:geopriv:held';

interface Registration {
  civicAddress?: Record<string, string>;
  networkIdentifier?: { GatewayMac?: string; BSSID?: string };
}

export function intradoRoutes(company: Company): Routes {
  const world = company.whereabouts;
  const isAuthorised = ({ headers }: Incoming) =>
    headers.auth_info === `account=${world.organisation},token=${world.secret}`;
  const subscriber = (id: string | undefined) =>
    [...company.people.values()].find(
      (person) => `8${person.extension}` === id && softphoneOf(company, person)?.number === id,
    );
  const postalCodeOf = (place: Place) => (world.quirk === 'postal code 99999' ? '99999' : place.postalCode);

  /** The id of an address, which is always the same. */
  function erlIdOf(place: Place): string {
    const id = `erl-${createHash('sha256').update(JSON.stringify(place)).digest('hex').slice(0, 12)}`;
    world.references.set(id, place);
    return id;
  }

  function located(place: Place): string {
    const { country, state: A1, city: A3, number: HNO, info: LOC, name: NAM } = place;
    const RD = `${place.direction} ${place.road}`.trim();
    const civic = Object.entries({ country, A1, A3, RD, HNO, LOC, NAM, PC: postalCodeOf(place) });
    const elements = civic.map(([name, text]) => `<ca:${name}>${escaped(text)}</ca:${name}>`).join('');
    const address = `<ca:civicAddress xmlns:ca="urn:ietf:params:xml:ns:pidf:geopriv10:civicAddr">`;
    return `${uriSet(erlIdOf(place))}${address}${elements}</ca:civicAddress>`;
  }

  return {
    'POST /held': (incoming) => {
      if (!isAuthorised(incoming)) return failure(401, 401001, 'Unknown account');
      const value = readHeld(incoming.body);
      if (!value) return heldError('xmlError', 'The request is no HELD document');
      const person = subscriber(value('NAI'));
      if (value('CompanyID') !== world.secret || !person)
        return heldError('requestError', 'Unknown subscriber');
      if (world.quirk === 'error document') return heldError('generalLisError', 'The database is away');
      const place = world.placeOf(person, value('bssid') ?? value('gatewaymac') ?? '');
      return xml(
        `<locationResponse xmlns="${held}">${place ? located(place) : uriSet('ECRC_HELD')}</locationResponse>`,
      );
    },

    'POST /rul/subscribers/:id/remote-user-locations': (incoming, { id }) => {
      if (!isAuthorised(incoming)) return failure(401, 401001, 'Unknown account');
      const person = subscriber(id);
      if (!person) return failure(404, 404001, 'Unknown subscriber');
      const { civicAddress = {}, networkIdentifier = {} } = parse<Registration>(incoming.body);
      const { hno = '', rd = '', a3 = '', a1 = '', pc = '', country = '', nam = '', loc = '' } = civicAddress;
      if (!rd) return failure(400, 400010, 'The street is mandatory');
      if (hno.length > 10) return failure(400, 400015, 'The house number is too long');
      if (rd.length > 48) return failure(400, 400011, 'The street is too long');
      if (a3.length > 32) return failure(400, 400008, 'The city is too long');
      const entered = {
        name: nam,
        info: loc,
        street: `${hno} ${rd}`,
        city: a3,
        state: a1,
        postalCode: pc,
        country,
      };
      const judged = judge(entered);
      if (!('place' in judged)) return failure(409, 409001, 'The address could not be geocoded');
      if (world.quirk === 'unknown result') return json({});
      const { place } = judged;
      world.bind(person, networkIdentifier.BSSID ?? networkIdentifier.GatewayMac ?? '', place);
      const street = { hno: place.number, prd: place.direction || undefined, rd: place.road };
      const town = { a3: world.quirk === 'no city' ? undefined : place.city, a1: place.state };
      return json({
        erlId: world.quirk === 'no reference' ? undefined : erlIdOf(place),
        address: { civicAddress: { ...street, ...town, pc: postalCodeOf(place), country: place.country } },
      });
    },
  };
}

/** Reads a request, and gives a function for the texts of its elements. Undefined if the request is malformed. */
function readHeld(text: string): ((name: string) => string | undefined) | undefined {
  try {
    const root = new DOMParser({ onError: onErrorStopParsing }).parseFromString(
      text,
      'text/xml',
    ).documentElement!;
    if (root.namespaceURI !== held || root.localName !== 'locationRequest') return undefined;
    return (name) => root.getElementsByTagNameNS(held, name)[0]?.textContent ?? undefined;
  } catch {
    return undefined;
  }
}

const escaped = (text: string) => text.replace(/[&<>]/g, (sign) => `&#${sign.charCodeAt(0)};`);
const uriSet = (uri: string) => `<locationUriSet><locationURI>${uri}</locationURI></locationUriSet>`;
/** As a template writes it: with an empty line before everything. */
const xml = (body: string): Answer => ({
  headers: { 'Content-Type': 'application/held+xml' },
  body: `\n<?xml version="1.0" encoding="UTF-8"?>\n${body}`,
});
const failure = (status: number, id: number, message: string) => json({ errors: [{ id, message }] }, status);

function heldError(code: string, message: string): Answer {
  return xml(`<error xmlns="${held}" code="${code}"><message>${message}</message></error>`);
}
