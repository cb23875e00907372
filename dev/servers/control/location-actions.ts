/*
 * Moves the computer between networks, disturbs its network helper and sets the location service,
 * then reports where emergency calls would have led. The actions change the company's shared
 * whereabouts and, where clients have to hear of it, send frames to the helper's sockets or notify
 * the people with sessions. The report changes nothing: it reads the same whereabouts, and
 * resolves the location references found in arrived requests to places.
 */
import type { Company } from '../company/company.ts';
import { notify } from '../company/notify.ts';
import { locationProviders, networks, placeText, quirks } from '../company/places.ts';
import type { Network, Quirk, Whereabouts } from '../company/places.ts';
import type { Arrivals } from '../front/arrivals.ts';
import { Refusal } from '../front/messages.ts';
import { tellNetwork } from '../location/helper.ts';

/** The actions for the computer's place, its network helper and the providers of emergency locations. */
export function locationActions(company: Company) {
  const world = company.whereabouts;
  // Takes a fresh copy of the sockets on each call, so a socket that leaves the map while the list
  // is walked doesn't disturb the walk.
  const clients = () => [...world.helperClients.keys()];
  const push = (frame: string) => clients().forEach((socket) => socket.send(frame));

  return {
    moveComputer({ to }: { to: Network }): void {
      if (!Object.hasOwn(networks, to)) throw new Refusal(404, `There is no network "${to}"`);
      // Must come before the clients are told, since tellNetwork gets the whole world and not the
      // new network.
      world.network = to;
      for (const socket of clients()) tellNetwork(world, socket);
    },
    runHelper({ running }: { running: boolean }): void {
      // Set before the sockets are cut, so a client that connects again at once already meets a
      // stopped helper.
      world.isHelperRunning = running;
      if (!running) clients().forEach((socket) => socket.terminate());
    },
    announceHelperUpdate: () =>
      push(
        JSON.stringify({
          msgid: 3,
          data: { updateinfo: { latestmajor: 1, latestminor: 5, latestbuild: 2 } },
        }),
      ),
    // The frame ends in the middle of its JSON, so a client that parses it gets an error.
    breakHelperFrame: () => push('{"msgid":'),
    setLocationQuirk: ({ quirk }: { quirk?: Quirk | undefined }) => void (world.quirk = quirk),
    // The tokens stay known and only lose their devices.
    forgetLocationDevices: () => world.devices.forEach((_, token) => world.devices.set(token, undefined)),

    /** Changes the service for all accounts, as the administrator. */
    setLocationService(service: Partial<Pick<Whereabouts, 'provider' | 'isVirtual'>>): void {
      // Account fields on the left, their names in the notice on the right. A field that is
      // missing here is never told, even if it changes.
      const names = {
        heldOrdId: 'Held_OrgId',
        locationServerType: 'Location_server_type',
        jzvczyjIzsayu: 'Secret',
        raybaumUrl: 'URL',
        virtualEnvironment: 'virtualEnvironment',
        internalFqdn: 'internalFqdn',
      };
      // Has to be read before the provider is set, as the notice holds only the differences
      // between the two readings.
      const before: Record<string, unknown> = world.accountFields();
      world.provider = service.provider ?? world.provider;
      // With ?? a false is taken over, and only a missing value keeps the old one.
      world.isVirtual = service.isVirtual ?? world.isVirtual;
      const now: Record<string, unknown> = world.accountFields();
      // What is as before isn't told.
      const changed = Object.entries(names).filter(([field]) => now[field] !== before[field]);
      const message = Object.fromEntries(changed.map(([field, name]) => [name, now[field]]));
      // Somebody with several sessions is notified once.
      for (const person of new Set([...company.sessions].map((session) => session.person))) {
        notify(company, person, 2062, message);
      }
    },
  };
}

/** Where help would have been sent for each emergency call by softphone, and what clients have reported. */
export function locationReport({ whereabouts: world }: Company, arrivals: Arrivals) {
  const meaning = (reference = '') => {
    const place = world.references.get(reference);
    return place ? placeText(place) : 'no location';
  };
  // Counts calls to 933, 9933, 911, 110 and 112. A call without a Geolocation header, or with an
  // unknown reference, is listed as "no location".
  const calls = arrivals
    .of('sip INVITE')
    // Each call sends two INVITEs, the first without credentials: only one of them counts.
    .filter(
      ({ body }) => /^INVITE sip:(9?933|911|11[02])@/.test(body) && /^(Proxy-)?Authorization:/im.test(body),
    )
    .map(({ body }) => meaning(/^Geolocation: <(.*)>/im.exec(body)?.[1]));
  const audits = arrivals.all
    .filter(({ name, status }) => name.includes('/me/raybaum/') && status === 200)
    .map(({ body }) => {
      const record = JSON.parse(body);
      // The first time field found decides: a record with both requestTime and updateTime is a
      // request, one with neither an emergency.
      const event = record.requestTime ? 'request' : record.updateTime ? 'update' : 'emergency';
      return `${event}: ${meaning(record.locationUri ?? record.locationUriSent)}`;
    });
  // No quirk becomes an empty text, to match the first entry of the choices.
  const { network, provider, isVirtual, isHelperRunning, quirk = '' } = world;
  const choices = { network: Object.keys(networks), provider: locationProviders, quirk: ['', ...quirks] };
  return { network, provider, isVirtual, isHelperRunning, quirk, choices, calls, audits };
}
