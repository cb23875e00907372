import { templates } from '../../../../templates/templates.g.ts';
import { build } from '../../../core/build.ts';
import { on, send } from '../../../core/bus.ts';
import { addClass, removeClass } from '../../../core/dom/elements.ts';
import { Locale } from '../../../core/locale.ts';
import { LOG } from '../../../core/log.ts';
import { nullFunc } from '../../../core/namespace.ts';
import { ViewUtils } from '../../../core/view/view-utils.ts';
import type { JSView } from '../../../core/view/view.ts';
import type { ShownCall } from '../../../items/calls/call-content.ts';
import { ContactContent } from '../../../items/person/contact-content.ts';
import type { Person } from '../../../items/records.ts';
import { makeContent } from '../../../items/registry.ts';
import { PRESENCE } from '../../../presence/index.ts';
import { CONTACTS } from '../../../store/contacts/index.ts';
import { TabbedPage } from '../../../widgets/tabs.ts';
import { stdHeader } from '../../header/std-header.ts';
import { offerActions } from './actions.ts';
import { nameText } from '../../../core/text/names.ts';

/** Whose card it is: a contact's, or that of the other party of a call. */
export interface CardInit {
  contact?: Person | null | undefined;
  call?: ShownCall | null | undefined;
}

/** Who somebody is, how free they are, where they can be reached, and what the user had to do with them. */
export function viewcontactedit(view: JSView, { contact, call }: CardInit): void {
  LOG.d('App', 'User navigated to Contact details view');
  send('removePageByType', { view: 'contactedit' });
  const { container } = stdHeader(view, { title: titleOf({ contact, call }) });
  const frame = ViewUtils.initElement(container, templates.contactedit);

  const card =
    !contact && call
      ? makeContent(call, 'CALL', 'CONTACT_CARD')
      : makeContent(contact ?? null, 'CONTACT', 'CONTACT_CARD');
  card?.createUI(frame.contactCardOuter);
  if (contact?.login && !contact._isPersonal)
    PRESENCE.replacePresence('contactCard', [contact], frame.outer).catch(nullFunc);

  const tabs = new TabbedPage(frame.ceTabs);
  tabs.addSubView(view, Locale.S.Details, 'contactDetails', { contact, call });
  tabs.addSubView(view, Locale.S.Activity, 'contactActivity', { contact, call });
  tabs.tabs.show(0);
  tabs.outer.hidden = Boolean(contact?.isExternal);
  offerActions(view, frame.outer, { contact, call });

  /** Follows the directory and the address book, which have another record of somebody after a change. */
  const onPeople = () => {
    const now = contact?.id && !contact.isExternal && CONTACTS.getContactById(contact.id);
    if (!now || now === contact || !(card?.content instanceof ContactContent)) return;
    contact = now;
    card.content.setContact(now);
    card.createImageBlock();
    card.setInformation();
    card.updateQuicklaunch();
    view.header?.sendMessage({ name: 'setTitle', title: titleOf({ contact: now }) });
  };
  on(CONTACTS.CHANGE_MESSAGE, onPeople, view.signal);
  on(CONTACTS.PERSONAL_CHANGE_MESSAGE, onPeople, view.signal);

  const onHistory = ({ msg }: { name: string; msg?: { action?: string } }) => {
    if (msg?.action === 'callLogDelete') send('removeSubPage', { view });
  };
  on('callLogsUpdated', onHistory, view.signal);
  // On iOS nothing can be selected below that class.
  if (build.ios) removeClass(ViewUtils.mainDiv, 'unselectabletext');
  view.signal.addEventListener('abort', () => {
    if (build.ios) addClass(ViewUtils.mainDiv, 'unselectabletext');
    send('contactclosed', { contact, call });
  });
}

function titleOf({ contact, call }: CardInit): string {
  const name = [nameText(contact ?? call ?? {}, true), contact?.title].filter(Boolean).join(', ');
  const other = contact ? contact._searchString?.split(' ')[0] : call?.phoneNumber;
  return name || CONTACTS.obfuscatedNumber(other ?? '') || Locale.S.UnknownContact;
}
