/*
 * Ties a socket to the line that has signed a REGISTER on it, and lists a phone for that person so
 * that calls can ring there. A registration either refreshes the socket's binding or makes a new
 * one. Zero seconds, a timer that runs out, a closed socket and a change of person all end it
 * through the same undo, which also reports the changed presence.
 */
import { accountOf } from '../company/account.ts';
import { touchClaims } from '../company/claims.ts';
import type { Leg, Phone } from '../company/calls/index.ts';
import { domain, type Person } from '../company/people.ts';
import { presenceChanged } from '../company/presence.ts';
import { Dialog, phoneBehind } from './dialog.ts';
import { authenticate } from './digest.ts';
import type { Link } from './link.ts';
import { addressIn, header, parameter, type Message } from './message.ts';

/** A line that rings at a socket. */
interface Binding {
  person: Person;
  contact: string;
  phone: Phone;
  timer?: NodeJS.Timeout;
}

/** The line of each socket. There is only one. */
const bindings = new WeakMap<Link, Binding>();

export function register(link: Link, request: Message): void {
  const line = authenticate(link, request);
  if (!line) return;
  const { longestRegistration } = link.company;
  if (accountOf(link.company, line.person).isLineGone) return link.respond(request, 410);
  const contact = header(request, 'Contact');
  // The Contact's own time wins over the Expires header, and without either the longest one
  // counts. A header of "0" is a text that isn't empty, so it passes the || and ends the
  // registration.
  const wish = parameter(contact, 'expires') ?? (header(request, 'Expires') || longestRegistration);
  const seconds = Math.min(Number(wish), longestRegistration);
  // Put as a negation because a time that is no number becomes NaN, which fails every comparison;
  // negative times are refused with it.
  if (!contact || !(seconds >= 0)) return link.respond(request, 400);
  if (!seconds || bindings.get(link)?.person !== line.person) unbind(link);
  if (!seconds) return link.respond(request, 200);

  const binding = bindings.get(link) ?? bind(link, line.person, line.number);
  binding.contact = addressIn(contact);
  clearTimeout(binding.timer);
  binding.timer = setTimeout(() => unbind(link), seconds * 1000).unref();
  // Lists a desk phone with a shorter registration first, and a gateway's address in place of the softphone's.
  const desk = `"Desk, 2nd floor" <sip:${line.number}@desk.${domain}>;expires=1`;
  const gateway = `<sip:gateway.${domain}>${/;\+sip\.instance="[^"]*"/.exec(contact)?.[0] ?? ''}`;
  link.respond(request, 200, [['Contact', `${desk}, ${gateway};expires=${seconds}`]]);
}

function bind(link: Link, person: Person, number: string): Binding {
  const dialogs = new WeakMap<Leg, Dialog>();
  const phone: Phone = {
    ...phoneBehind(link, number, (leg) => dialogs.get(leg)),
    // Reads the address when a call comes, so that a refresh can change it. The binding declared
    // below exists by then, as the phone is listed only afterwards.
    ring: (leg) => void dialogs.set(leg, Dialog.ring(link, leg, binding.contact)),
    cut: () => link.cut(),
  };
  const binding: Binding = { person, contact: '', phone };
  const { phones } = link.company;
  bindings.set(link, binding);
  phones.set(person, (phones.get(person) ?? new Set<Phone>()).add(phone));
  link.closed.onabort = () => unbind(link);
  presenceChanged(link.company, person);
  return binding;
}

/** Ends the registration. Running calls continue. */
function unbind(link: Link): void {
  const binding = bindings.get(link);
  if (!binding) return;
  clearTimeout(binding.timer);
  bindings.delete(link);
  touchClaims(link.company, binding.person);
  link.company.phones.get(binding.person)?.delete(binding.phone);
  presenceChanged(link.company, binding.person);
}
