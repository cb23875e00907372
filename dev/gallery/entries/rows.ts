import { createDiv } from '../../../www/app/core/dom/elements.ts';
import { BaseContentInterface, type FurtherQuestions } from '../../../www/app/items/base.ts';
import { LineContainer } from '../../../www/app/items/containers/line/line-container.ts';
import { SearchContainer } from '../../../www/app/items/containers/line/search-container.ts';
import { ContactsList } from '../../../www/app/items/list/contacts-list.ts';
import { ContactContent } from '../../../www/app/items/person/contact-content.ts';
import { makeContent } from '../../../www/app/items/registry.ts';
import { processContact } from '../../../www/app/store/contacts/helper.ts';
import { ContactQuery } from '../../../www/app/store/contacts/query.ts';
import type { ContactLite } from '../../../www/app/store/contacts/types.ts';
import { known } from '../../../www/app/presence/known.ts';
import type { PresenceNotification } from '../../../www/app/presence/record.ts';
import { icon } from '../../../www/app/widgets/icon.ts';
import { makePeople } from '../../servers/company/people.ts';
import { section } from '../parts.ts';
import type { Entry } from './index.ts';

const everything = { availabilities: { availability: ['AvailableCall', 'AvailableIM'] } };
const until = `2 ${new Date().setHours(23, 30)}`;

/** What the server has said of somebody, with the name that the row shows. */
const people: [first: string, last: string, said?: PresenceNotification, title?: string][] = [
  ['Ann', 'Reed'],
  ['Bob', 'Hale', { ...everything, telephonyState: 'idle', imState: 'Idle', statusName: 'In office' }],
  [
    'Carla',
    'Mendes',
    {
      ...everything,
      telephonyState: 'idle',
      imState: 'Away',
      statusName: 'In office',
      inlineText: 'Back at 3 :)',
    },
    'Head of Design',
  ],
  [
    'Dev',
    'Patel',
    {
      ...everything,
      telephonyState: 'idle',
      imState: 'Idle',
      statusName: 'Busy',
      inlineText: 'Quarterly review',
      calendarAdv: until,
    },
  ],
  [
    'Elin',
    'Strand',
    { ...everything, telephonyState: 'in a call', imState: 'Idle', statusName: 'In office' },
  ],
  ['Farid', 'Amini', { ...everything, telephonyState: 'ringing', imState: 'Idle', statusName: 'In office' }],
  [
    'فريد',
    'أميني',
    { ...everything, telephonyState: 'dnd', statusName: 'Do not disturb', inlineText: 'في اجتماع' },
  ],
  [
    'Grace',
    'Okoro-Whitfield of the Department for Remarkably Long Names',
    { ...everything, telephonyState: 'idle', imState: 'Idle', statusName: 'Working from home' },
  ],
  [
    'Hugo',
    'Laurent',
    {
      availabilities: { availability: ['AvailableCall'] },
      telephonyState: 'idle',
      imState: 'Offline',
      statusName: 'In office',
      inlineText:
        'Travelling through Scandinavia until the end of the month, call my deputy for anything urgent',
    },
  ],
  ['Iris', 'Novák', { telephonyState: 'offline', imState: 'Offline', statusName: '' }],
  ['', '', undefined],
];

function contactOf(id: string, firstName: string, lastName: string, said?: PresenceNotification) {
  const login = `${id}@uc.test`;
  if (said) known.set(login, { id: login, notification: said });
  return processContact({
    id,
    firstName,
    lastName,
    emails: { email: [{ address: login }] },
    presences: { presence: [{ login, presenceType: 'VorlundRAD' }] },
  });
}

/** What the rows of calls, meetings and invitations show. */
const others: Partial<BaseContentInterface & FurtherQuestions>[] = [
  {
    getFirstLinePrimaryContent: () => 'Hugo Laurent',
    getSecondLineClasses: () => icon('call-missed'),
    getSecondLinePrimaryContent: () => '+49 30 555 2010',
    item: { type: 'MISSED' },
    getContainerClasses: () => 'unread',
    showActivityDate: () => '14:05',
    requiresNotificationBadge: () => '2',
  },
  {
    getFirstLinePrimaryContent: () => 'Design review',
    getSecondLinePrimaryContent: () => 'Carla Mendes and 4 others',
    isOwner: async () => true,
    hasCategory: () => true,
    getCategory: async () => 'Product',
    showDuration: () => '45:00',
    showActivityDate: () => 'Today',
    getSecureState: () => true,
  },
  {
    getFirstLinePrimaryContent: () => 'Weekly planning with everybody in the company',
    getSecondLinePrimaryContent: () => 'Now',
    requiresAcceptButton: () => true,
    getButtonContent: () => 'Join',
    getButtonDisplayInformation: () => {
      const promise = new Promise((_, reject) =>
        setTimeout(() => reject(new Error('Nobody has joined')), 2000),
      );
      return { enabled: false, text: '', spinner: true, promise };
    },
  },
  {
    getFirstLinePrimaryContent: () => 'Ida Holm',
    getSecondLinePrimaryContent: () => 'Today 09:12',
    requiresAcceptCircularButton: () => true,
    requiresRejectCircularButton: () => true,
  },
];

/** The people of a large company, made once. */
let company: ContactLite[] | undefined;

function makeCompany(): ContactLite[] {
  const states = people.flatMap(([, , said]) => said ?? []);
  return makePeople(50_000).map(({ id, firstName, lastName }, index) =>
    contactOf(id, firstName, lastName, states[index % states.length]),
  );
}

export const rows: Entry[] = [
  {
    name: 'rows',
    title: 'People in lists',
    show(stage) {
      const list = createDiv(section(stage, 'A row in every state'), 'gallery-frame gallery-rows');
      for (const [index, [firstName, lastName, said, title]] of people.entries()) {
        const contact = { ...contactOf(`row${index}`, firstName, lastName, said), title };
        const row = makeContent(contact, 'CONTACT', 'LINE', { standsIn: 'contactList' });
        row?.createUI(createDiv(list, 'contact-row'));
      }

      const more = createDiv(section(stage, 'Calls, meetings, requests'), 'gallery-frame gallery-rows');
      for (const answers of others) {
        const initials = answers.getFirstLinePrimaryContent!()![0]!;
        const common = { getInitials: () => initials, getBackgroundColor: () => 'var(--avatar-5)' };
        const content = Object.assign(new BaseContentInterface(), common, answers);
        new LineContainer(content).createUI(createDiv(more, 'contact-row'));
      }

      const found = createDiv(section(stage, 'Found by “be”'), 'gallery-frame gallery-rows');
      for (const name of ['Anna Berg', 'Bea Smith', 'Carl Lee']) {
        const [firstName = '', lastName = ''] = name.split(' ');
        const contact = contactOf(`${name.length}.be`, firstName, lastName);
        new ContactQuery('be').matches(contact);
        new SearchContainer(new ContactContent(contact)).createUI(createDiv(found, 'contact-row'));
      }
    },
  },
  {
    name: 'everybody',
    title: '50,000 people',
    show(stage, signal) {
      const frame = createDiv(stage, 'gallery-frame gallery-tall');
      const list = new ContactsList(frame, { alphabetical: true, label: 'Corporate' });
      list.setContacts([...(company ??= makeCompany())]);
      const resize = () => list.onSize();
      addEventListener('resize', resize, { signal });
    },
  },
];
