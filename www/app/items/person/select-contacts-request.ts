import { send } from '../../core/bus.ts';
import { Deferred } from '../../core/deferred.ts';
import { Locale } from '../../core/locale.ts';
import { reportException } from '../../core/namespace.ts';
import type { Person } from '../records.ts';

/** Lets the user pick more people for a chat. Without `usePresence`, also those who can't be written to now. */
export class SelectContactsRequest {
  constructor(
    current: readonly (Partial<Person> | null | undefined)[],
    onDone?: ((chosen: Person[]) => unknown) | null,
    onCancel?: (() => unknown) | null,
    { usePresence = true }: { usePresence?: boolean } = {},
  ) {
    const defer = new Deferred<Person[]>();
    defer.promise.then(onDone, () => onCancel?.()).catch(reportException);
    send('showSubPage', {
      view: 'selectContacts',
      msg: { defer, current, title: Locale.S.SelectContacts, chatSelect: usePresence },
      options: { maintainOriginHighlighting: true },
    });
  }
}
