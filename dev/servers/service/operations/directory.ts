import { changeList, contactRecord } from '../../company/directory.ts';
import { offerDirectoryFile } from '../files.ts';
import { entryOf, flagsInTexts, inTexts, nextId, removeEntry, type Operations } from './operation.ts';

/** The most people for whom a client may ask at once. */
const maxContacts = 200;

export const directoryOperations: Operations = {
  synchronizeDirectoryContacts: ({ company }, { timeStamp }) => flagsInTexts(changeList(company, timeStamp)),
  getDirectoryContacts({ company }, { contactIds }) {
    const ids = (contactIds.contactId as string[]).slice(0, maxContacts);
    return {
      contact: ids.flatMap((id) => {
        const person = company.people.get(id);
        return person ? [flagsInTexts(contactRecord(person))] : [];
      }),
    };
  },
  getDirectoryContactFile: ({ company, origin }) => offerDirectoryFile(company, origin),

  getCorporateLocations: ({ company }) => inTexts({ corporateLocation: company.locations }),
  addCorporateLocation({ company }, { corporateLocation }) {
    const location = { ...corporateLocation, id: nextId(company.locations) };
    company.locations.push(location);
    return location;
  },
  editCorporateLocation: ({ company }, { corporateLocation }) =>
    Object.assign(entryOf(company.locations, corporateLocation.id), corporateLocation),
  removeCorporateLocation: ({ company }, { corporateLocationId }) =>
    removeEntry(company.locations, corporateLocationId),
};
