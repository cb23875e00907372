import { keepEntry, type KeystoreEntry } from '../company/keystore.ts';
import { notify } from '../company/notify.ts';
import { json, parse, Refusal } from '../front/messages.ts';
import type { Rest, RestContext } from './rest.ts';

const path = '/kvt/rest/api/v1/keystore';

const isAtLeast = ({ company }: RestContext, release: string) =>
  company.version.localeCompare(release, 'en', { numeric: true }) >= 0;

/** Limits a route to servers from this release on. */
const since =
  (release: string, route: Rest): Rest =>
  (context) => {
    if (!isAtLeast(context, release)) throw new Refusal(404, `There is no such route before ${release}`);
    return route(context);
  };

const add = since('7.2.0', (context) => keep(context, parse(context.incoming.body)));

export const keystoreRoutes: Record<string, Rest> = {
  [`GET ${path}`]: since('7.2.0', (context) => {
    const entries = [...context.account.keystore.values()].map((entry) => onWire(context, entry));
    return json(entries.length === 1 ? entries[0] : entries);
  }),
  [`GET ${path}/:key`]: since('7.2.0', (context) =>
    json(onWire(context, entryOf(context, context.params.key))),
  ),
  [`POST ${path}`]: add,
  [`POST ${path}/`]: add,
  [`PUT ${path}`]: since('9.3', (context) => change(context, [parse(context.incoming.body)])),
  [`PUT ${path}/list`]: since('9.3.0.11', (context) => change(context, parse<Sent[]>(context.incoming.body))),
  [`DELETE ${path}/:key`]: since('7.2.0', (context) => {
    const { key, editable } = entryOf(context, context.params.key);
    if (!editable) throw new Refusal(403, 'The administrator has locked this entry');
    context.account.keystore.delete(key);
    notify(context.company, context.person, 2027, { key });
    return json({ deleted: true });
  }),
  [`DELETE ${path}/`]: since('7.2.0', ({ account: { keystore } }) => {
    for (const { key, editable } of keystore.values()) if (editable) keystore.delete(key);
    return json({ deleted: true });
  }),
};

type Sent = Record<string, unknown>;

/** Omits what holds for most entries, and writes a place as text. */
function onWire(context: RestContext, { key, value, index, editable }: KeystoreEntry): object {
  const place = isAtLeast(context, '9.3') && index >= 0 ? { index: String(index) } : {};
  return {
    key,
    value: index >= 0 ? JSON.parse(value) : value,
    ...place,
    ...(!editable && { editable: 'false' }),
  };
}

function entryOf({ account }: RestContext, key: unknown): KeystoreEntry {
  const entry = account.keystore.get(String(key));
  if (!entry) throw new Refusal(404, 'There is no such key');
  return entry;
}

function keep({ company, person, account }: RestContext, { key, value }: Sent): void {
  if (typeof key !== 'string' || typeof value !== 'string') {
    throw new Refusal(400, 'An entry has a key and a value, both texts');
  }
  keepEntry(company, person, account.keystore, { key, value });
}

function change(context: RestContext, entries: readonly Sent[]): void {
  for (const { key } of entries) entryOf(context, key);
  for (const entry of entries) keep(context, entry);
}
