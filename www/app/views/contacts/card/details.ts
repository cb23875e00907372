import { html } from 'lit/html.js';
import { post } from '../../../core/bus.ts';
import { ce, createDiv } from '../../../core/dom/elements.ts';
import { handleEvent } from '../../../core/dom/events.ts';
import { draw } from '../../../core/draw.ts';
import { kivo } from '../../../core/kivo.ts';
import { Locale } from '../../../core/locale.ts';
import { LOG } from '../../../core/log.ts';
import { nullFunc } from '../../../core/namespace.ts';
import { isUnpublished } from '../../../core/text/unpublished-numbers.ts';
import { alt } from '../../../core/tracing/usage-metrics.ts';
import type { JSView } from '../../../core/view/view.ts';
import type { ShownCall } from '../../../items/calls/call-content.ts';
import { showGroup } from '../../../items/groups/group-actions.ts';
import { memberCountText } from '../../../items/groups/group-content.ts';
import { callContact, contactActions, mailContact } from '../../../items/person/contact-actions.ts';
import {
  CHAT,
  EMAIL,
  GROUP,
  HEADING,
  PHONE,
  type ContactInformationItem,
} from '../../../items/person/contact-information-content.ts';
import { canChat, isCloudChat, offersChat } from '../../../items/person/quick-launch.ts';
import type { Person, PresenceEvent } from '../../../items/records.ts';
import { isTelephonyOnlyMode, mayChat } from '../../../server/user/rights.ts';
import { user } from '../../../server/user/state.ts';
import { isColleague } from '../../../store/contacts/colleague.ts';
import { CONTACTS } from '../../../store/contacts/index.ts';
import { ContactQuery } from '../../../store/contacts/query.ts';
import { tellsDeviceClass } from '../../../store/contacts/search-entries.ts';
import type { ContactFull } from '../../../store/contacts/types.ts';
import { GROUPS } from '../../../store/groups/index.ts';
import { DetailList } from './detail-list.ts';
import { detailBoxes, detailRows, type DetailRow } from './detail-rows.ts';
import type { CardInit } from './page.ts';
import { SEARCHES } from '../../../items/recent-searches.ts';

/** Somebody's numbers, addresses and groups, and what else the directory says of them. */
export function viewcontactDetails(view: JSView, init: CardInit): void {
  const root = createDiv(view.container, 'vorlpresence');
  const nothing = ce('p', 'person-page-empty', Locale.S.NoContactDetails, root);
  const list = new DetailList(root);
  const boxes = createDiv(root, 'selectable-text');
  let { contact } = init;
  let full: ContactFull | undefined;
  let query = SEARCHES.getFilterQuery();

  const redraw = () => {
    const lines = contact ? linesOf(contact, full) : linesOfCaller(init.call);
    list.show(lines, contact ? withMatches(contact, query) : null);
    nothing.hidden = lines.length > 0;
    draw(boxes, detailBoxes(full ?? (contact?.isExternal ? contact : {})).map(boxTemplate));
  };
  const loadFullRecord = async () => {
    const asked = contact;
    if (!asked?.id || asked.isExternal) return;
    const loaded = await CONTACTS.getFullContactById(asked.id).catch(nullFunc);
    if (view.signal.aborted || asked !== contact) return;
    full = loaded ?? undefined;
    if (full)
      LOG.d('contactDetails', 'Will show additional info (full contact: true, external contact: false)');
    redraw();
  };

  if (!contact) LOG.w('contacts', 'Navigated to contact card for unknown caller.');
  redraw();
  void loadFullRecord();

  handleEvent(root, 'vorlpresence', (event) => {
    if ((event as PresenceEvent).vorlpresence.id !== contact?.login) return;
    redraw();
    post('menuItemsRefresh');
  });
  view.handleMessage((message) => {
    switch (message.name) {
      case 'showHideTab':
        if (message.show) kivo.logCheckpoint(alt.checkpoint.ViewContactDetails);
        return;
      case 'searchAllQuery':
        query = message.query ?? '';
        return redraw();
      case 'groupsmodel':
        return redraw();
      case 'contactsmodel':
      case 'devcontacts': {
        if (!contact?.id) return;
        const now = CONTACTS.getContactById(contact.id) ?? contact;
        const isNamed = message.type === 'contact' && message.data.id === contact.id;
        // A new list concerns this card only if the contact's record was replaced.
        if (!isNamed && now === contact) return;
        contact = now;
        void loadFullRecord();
      }
    }
  });
}

/** A copy of the contact with the text's matches. Those in the record itself belong to the lists. */
function withMatches(contact: Person, query: string): Person {
  const marked = { departmentName: '', ...contact };
  new ContactQuery(query).matches(marked);
  return marked;
}

function section(heading: string, lines: ContactInformationItem[]): ContactInformationItem[] {
  return lines.length > 0 ? [{ type: HEADING, name: heading }, ...lines] : [];
}

function linesOf(contact: Person, full?: ContactFull): ContactInformationItem[] {
  const { PhoneNumbers, EmailAddresses, IMAddresses, Groups } = Locale.S;
  const isSociable = isColleague(contact) && !isTelephonyOnlyMode() && mayChat();
  const rows = detailRows(
    { ...full, ...contact },
    {
      tellsDeviceClass: tellsDeviceClass(),
      showsChat: isSociable && offersChat(),
      extensionLength: user.account.extensionLength ?? 0,
    },
  );
  const ofType = (type: number) =>
    rows.filter((row) => row.type === type).map((row) => ({ ...row, button: buttonOf(row, contact) }));
  return [
    ...section(PhoneNumbers, ofType(PHONE)),
    ...section(EmailAddresses, ofType(EMAIL)),
    ...section(IMAddresses, ofType(CHAT)),
    ...section(Groups, isSociable ? groupLines(contact) : []),
  ];
}

function buttonOf({ type, data }: DetailRow, contact: Person): ContactInformationItem['button'] {
  if (type === PHONE) return callButton(contact, data.number);
  if (type === EMAIL) return { image: 'mail', action: () => void mailContact(contact, data) };
  const chat = () =>
    contactActions.chatToContact(CONTACTS.getContactById(contact.id) ?? contact, null, {
      ferrun: isCloudChat(),
    });
  return { image: 'chat', action: canChat(contact) ? chat : undefined };
}

function callButton(contact: Person | null, number?: string): ContactInformationItem['button'] {
  return {
    image: 'call',
    action: user.account.teamworkMode ? undefined : () => callContact(contact, { number }),
  };
}

function groupLines({ id }: Person): ContactInformationItem[] {
  return (GROUPS.getContactGroups() ?? []).flatMap((group) => {
    const members = GROUPS.getMemberListSync(group.id);
    if (!members?.includes(id)) return [];
    const button = { image: 'chevron-right', action: () => showGroup(group) } as const;
    return { type: GROUP, data: group, name: group.name, address: memberCountText(members.length), button };
  });
}

function linesOfCaller(call?: ShownCall | null): ContactInformationItem[] {
  const { PhoneNumbers, Phone } = Locale.S;
  const address = call?.phoneNumber || call?.callerID;
  if (!address || isUnpublished(address)) return [];
  const button = callButton(null, call.getNumber?.() || address);
  return section(PhoneNumbers, [{ type: PHONE, name: Phone, address, button }]);
}

function boxTemplate({ heading, lines }: ReturnType<typeof detailBoxes>[number]): unknown {
  return html`<section class="detail-box">
    <h3 class="vrl-li-head">${Locale.S[heading]}</h3>
    ${lines.map((line) => html`<p dir="auto">${line}</p>`)}
  </section>`;
}
