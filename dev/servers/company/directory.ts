import { directNumber, numbersOf, type Company } from './company.ts';
import { notify } from './notify.ts';
import { isAtPeerNode, numberInId, peerNode, type Person } from './people.ts';

/** The only colleague without an e-mail address, who can't be invited by mail. */
const WITHOUT_MAIL = 'c139';

/**
 * The German number as people copy it from their cards, with the zero that is dialled only within the country and a
 * dash that doesn't break.
 */
const asOnCards = (number: string): string => number.replace(/^\+49(\d{3})/, '+49 (0)$1\u2011');

/** A person as the directory shows them to everybody. */
export function contactRecord(person: Person): object {
  return {
    id: person.id,
    firstName: person.firstName,
    lastName: person.lastName,
    companyName: 'Northlight',
    ...(!person.isOffCloud && { ferrunGuid: person.guid }),
    // The picture's address, if there is a picture. The next one has the same.
    ...(person.picture !== undefined && {
      pictureUrl: `https://uc.test/kvt/fs/contact/${person.id}/image`,
    }),
    ...(person.id !== WITHOUT_MAIL && {
      primaryEmail: person.address,
      emails: { email: [{ address: person.address, name: 'Work', preferred: true }] },
    }),
    phones: {
      phone: [
        {
          // Extensions of the other node are listed as they are dialled there.
          number: person.extension.slice(isAtPeerNode(person) ? peerNode.prefix.length : 0),
          name: 'Work',
          published: true,
          deviceTypes: ['deskphone'],
        },
        { number: directNumber(person), name: 'Direct', published: true, deviceTypes: { attribute: [] } },
        {
          number: asOnCards(person.mobile),
          name: 'Mobile',
          published: person.login !== 'grace',
          deviceTypes: { attribute: [] },
        },
        ...(person.publishedNumbers ?? []).map(({ label: name, number }) => ({
          number,
          name,
          published: true,
          deviceTypes: { attribute: [] },
        })),
      ],
    },
    presences: { presence: [{ login: person.address, name: 'Main', presenceType: 'VorlundRAD' }] },
    accountAdditionalInfoList: {
      accountAdditionalInfo: Object.entries(attributesOf(person)).map(([attributeName, attributeValue]) => ({
        attributeName,
        attributeValue,
      })),
    },
  };
}

const offices: Partial<Record<string, [street: string, zipCode: string, country: string]>> = {
  Berlin: ['Uferweg 12', '10179', 'Germany'],
  Gothenburg: ['Hamnplan 3', '411 04', 'Sweden'],
  Lisbon: ['Rua do Farol 8', '1100-148', 'Portugal'],
  London: ['5 Lantern Yard', 'EC1V 9BX', 'United Kingdom'],
  Lyon: ['21 quai des Lumières', '69002', 'France'],
  Prague: ['Severní 14', '110 00', 'Czechia'],
};

function attributesOf(person: Person): Record<string, string> {
  const { department, title, location } = person;
  const office = offices[location];
  return {
    department,
    title,
    position: title,
    location,
    ...(office && {
      companyAddressStreet: office[0],
      companyAddressZipCode: office[1],
      companyAddressCity: location,
      companyAddressCountry: office[2],
    }),
    ...(numberInId(person) % 4 === 1 && { businessFax: '+4930555199', info: 'Not in on Fridays' }),
  };
}

/** Notes that a person's directory record changed. */
export function touch(company: Company, person: Person): void {
  company.changed.set(person.id, ++company.revision);
  for (const number of numbersOf(person)) company.numbers.set(number, person);
}

export function removePerson(company: Company, person: Person): void {
  company.people.delete(person.id);
  company.names.delete(person.login);
  company.names.delete(person.address);
  company.changed.delete(person.id);
  const { people } = company.cloud;
  const place = people.findIndex(({ userId }) => userId === person.guid);
  if (place >= 0) people.splice(place, 1);
  company.removed.set(person.id, ++company.revision);
  for (const [ownerId, { groups }] of company.accounts) {
    const owner = company.people.get(ownerId);
    for (const { id, members } of groups)
      if (members.delete(person.id) && owner) notify(company, owner, 2008, { id });
  }
}

export const stampOf = (company: Company, revision = company.revision) => `${company.run}.${revision}`;

/** The revision of a client's time stamp; undefined if the stamp isn't from this run. */
function revisionOf(company: Company, stamp: unknown): number | undefined {
  const [run, revision] = String(stamp ?? '').split('.');
  return run === company.run ? Number(revision) : undefined;
}

export function changedSince(company: Company, revision: number): string[] {
  return [...company.changed].filter(([, at]) => at > revision).map(([id]) => id);
}

/**
 * The changes since the time stamp or, without one, everybody. Only the complete list has `unmodified`, as a
 * client then removes everybody who isn't in the list.
 */
export function changeList(company: Company, stamp?: unknown): object {
  const since = revisionOf(company, stamp);
  const timestamp = stampOf(company);
  if (since === undefined) {
    const everybody = [...company.people.keys()];
    return {
      modified: { contactId: everybody },
      unmodified: { contactId: [] },
      deletion: true,
      timestamp,
    };
  }
  return { modified: { contactId: changedSince(company, since) }, ...removals(company, since), timestamp };
}

export function removals(company: Company, since: number): object {
  const gone = [...company.removed].filter(([, at]) => at > since).map(([id]) => id);
  return gone.length ? { deletion: true, deleted: { contactId: gone } } : {};
}
