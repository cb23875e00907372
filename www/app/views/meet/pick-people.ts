import { Deferred } from '../../core/deferred.ts';
import { addClass } from '../../core/dom/elements.ts';
import { Locale } from '../../core/locale.ts';
import type { View } from '../../core/view/view.ts';
import { typedAddresses } from '../../items/groups/group-actions.ts';
import type { Person } from '../../items/records.ts';
import { getPrimEmail } from '../../store/contacts/helper.ts';
import { dialogBase } from '../../widgets/dialogs/dialog-base.ts';
import type { ContactPickerInit } from '../pickers/contacts.ts';
import type { RawValue } from '../pickers/who.ts';

type Picked = Person | RawValue;

/** Asks whom to invite, in a dialog that ends with the view. Nobody when the user cancels. */
export async function pickParticipants(view: View, wishes: ContactPickerInit = {}): Promise<Picked[]> {
  const defer = new Deferred<Picked[]>();
  const { AddParticipants, Add } = Locale.S;
  const dialog = new dialogBase(AddParticipants, 0, '', null, {
    closeOnClick: true,
    onDismiss: () => defer.reject(new Error('Nobody was picked')),
  });
  addClass(dialog.controls.outer, 'participant-picker');
  const init = { ...typedAddresses, meetSelect: true, allowPersonal: true, requireEmail: true, ...wishes };
  const picker = view.loadSubView(
    'selectContacts',
    { ...init, defer, title: AddParticipants, editMode: true, isFooterReq: true, doneButtonText: Add },
    dialog.controls.form,
  );
  const chosen = await defer.promise.catch(() => []);
  view.removeSubView(picker);
  dialog.dismiss();
  return chosen;
}

/** The address by which somebody is invited, and told apart from others. */
export function addressOf(picked: Picked): string {
  return 'rawValue' in picked ? picked.value : (getPrimEmail(picked) ?? picked.primaryEmail ?? '');
}
