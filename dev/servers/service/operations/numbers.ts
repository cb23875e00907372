import type { Account, Destination } from '../../company/account.ts';
import { touch } from '../../company/directory.ts';
import { notify } from '../../company/notify.ts';
import {
  AppError,
  entryOf,
  flagsInTexts,
  inNumbers,
  nextId,
  removeEntry,
  type Context,
  type Operations,
} from './operation.ts';

/** The types of number that people may add and remove. Their phones belong to the administrator. */
const ownTypes = ['Other', 'DID'];

const digitsOf = (number: unknown) => String(number).replace(/\D/g, '');

/** A person's phones, and the numbers that they have added. */
export const numberOperations: Operations = {
  // Here the ids are text. Everywhere else they are numbers.
  getDestinations: ({ account }) => ({
    destination: account.destinations.length
      ? account.destinations.map((each) => ({ ...inNumbers(flagsInTexts(each)), id: String(each.id) }))
      : undefined,
  }),
  addDestination(context, { destination }) {
    const { account } = context;
    const added: Destination = { ...destination, id: nextId(account.destinations) };
    refuseTwin(account, added);
    account.destinations.push(added);
    return announce(context, added);
  },
  editDestination(context, { destination: { removeRE, ...destination } }) {
    const entry = entryOf(context.account.destinations, destination.id);
    if (destination.number !== entry.number) refuseTwin(context.account, { ...entry, ...destination });
    Object.assign(entry, destination, { id: entry.id }, removeRE && { remoteExtension: false });
    return announce(context, entry);
  },
  removeDestination(context, { destinationId }) {
    const { destinations, statuses } = context.account;
    const entry = entryOf(destinations, destinationId);
    if (!ownTypes.includes(entry.type)) throw new AppError('NOT_ALLOWED', 'This is a configured phone');
    if (statuses.some(({ destinationIds }) => destinationIds?.destinationId?.includes(entry.id))) {
      throw new AppError('DESTINATION_IN_USE');
    }
    removeEntry(destinations, entry.id);
    announce(context, entry);
  },
};

function refuseTwin({ destinations }: Account, { id, number }: Destination): void {
  const isTaken = destinations.some(
    (other) => other.id !== id && digitsOf(other.number) === digitsOf(number),
  );
  if (isTaken) throw new AppError('OBJECT_EXISTS');
}

/** Tells the person's clients to fetch the list again, and updates the directory's published numbers. */
function announce({ company, person, account }: Context, { id }: Destination) {
  person.publishedNumbers = account.destinations
    .filter(({ type, publish, number }) => ownTypes.includes(type) && publish && number !== person.mobile)
    .map(({ label, number }) => ({ label, number }));
  touch(company, person);
  notify(company, person, 2003);
  return { id };
}

/** The remote extensions that the person has added to those of the call server. */
export function addedRemoteExtensions({ destinations }: Account): string[] {
  return destinations.filter(({ remoteExtension }) => remoteExtension).map(({ number }) => digitsOf(number));
}
