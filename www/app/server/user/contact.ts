import { roof } from '../../core/roof.ts';
import { isEqual } from 'es-toolkit';
import { LOG } from '../../core/log.ts';
import { stringifyError } from '../../core/utils/records.ts';
import { CONTACTS } from '../../store/contacts/index.ts';
import { askAgain } from '../ask-again.ts';
import { cached } from './cached.ts';
import { getUserLogin, updateUserLogin } from './identity.ts';
import { changes, tell } from './account-changes.ts';
import { hasAccount, held, user, type OwnContact } from './state.ts';
import { store } from './store.ts';

/**
 * The user's own contact. If it was made from the account, the directory is asked each time until it has the real
 * one.
 */
export function getContact(force = false): Promise<OwnContact> {
  return cached(force, held.contact?._isComposite ? undefined : held.contact, fetchContact);
}

async function fetchContact(): Promise<OwnContact> {
  if (!hasAccount()) throw new Error('Whose contact it is, the account tells');
  const contact = (await fromDirectory()) ?? known() ?? fromAccount();
  if (setContact(contact)) store('UserContact', contact);
  return contact;
}

async function fromDirectory(): Promise<OwnContact | undefined> {
  try {
    return { ...(await CONTACTS.getContact(user.account.contactID, true)) };
  } catch (error) {
    LOG.e('User', `Failed to fetch the user's contact: ${stringifyError(error)}`);
    askAgain(getContact, error);
    return undefined;
  }
}

/** The last known contact, for when the server can't tell. */
function known(): OwnContact | undefined {
  const { contact } = held;
  return contact && !contact._isComposite && contact.id === user.account.contactID ? contact : undefined;
}

function fromAccount(): OwnContact {
  const { contactID, pictureURL, firstName, lastName, primaryEmail } = user.account;
  return {
    id: contactID,
    login: getUserLogin(),
    pictureUrl: pictureURL,
    firstName,
    lastName,
    primaryEmail,
    _isComposite: true,
  };
}

/**
 * Sets the contact and answers whether it has changed. The directory writes `USER.contact` directly, without an event.
 */
export function setContact(contact: OwnContact): boolean {
  if (isEqual(contact, held.contact)) return false;
  held.contact = user.contact = contact;
  updateUserLogin();
  roof.PRESENCE.replacePresence('user', [contact]).catch(() => {});
  tell({ type: changes.CONTACT_UPDATED, contact });
  return true;
}
