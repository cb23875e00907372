/** A phone of a full record. `published: false` marks a number that its owner keeps private. */
export interface ContactPhone {
  number?: string;
  /** The label, such as "Work". */
  name?: string;
  published?: boolean;
  /** An empty first element means a number without a device on the call server. */
  deviceTypes?: { attribute?: unknown[] };
  /** The peer node's prefix, once it has been put in front of `number`. */
  wzPni?: string;
  dialType?: string;
}

export interface ContactEmail {
  address?: string;
  /** The label. */
  name?: string;
  preferred?: boolean;
}

interface ContactPresence {
  login?: string;
  name?: string;
  presenceType?: string;
}

/**
 * A contact as the server's directory sends it. The id of a contact on a peer node of a clustered call server
 * is one character, the node's key, "#" and the contact's id over there.
 */
export interface ContactFull {
  id: string;
  firstName?: string;
  lastName?: string;
  companyName?: string;
  title?: string;
  primaryEmail?: string;
  pictureUrl?: string;
  /** The image cache's name for an address-book picture. */
  devicePictureUrl?: string;
  /** The contact's user on the cloud platform. */
  ferrunGuid?: string;
  channelsServiceEnabled?: boolean;
  contactType?: string;
  _isPersonal?: boolean;
  emails?: { email?: ContactEmail[] };
  phones?: { phone?: ContactPhone[] };
  presences?: { presence?: ContactPresence[] };
  accountAdditionalInfoList?: {
    accountAdditionalInfo?: { attributeName?: string; attributeValue?: string }[];
  };
}

/** An entry of the device's address book, in the directory's shape. Its id begins with "Personal_". */
export interface DeviceContact extends ContactFull {
  _isPersonal: true;
  contactType: 'Personal';
}

/** Which of a contact's fields an entry came from: one of these, or the name of an additional attribute. */
export type SearchKind =
  | 'firstName'
  | 'lastName'
  | 'companyName'
  | 'email'
  | 'phone'
  | 'presence'
  | 'department'
  | 'title'
  | 'position'
  | 'location'
  | 'companyAddressCountry'
  | 'companyAddressZipCode'
  | 'companyAddressCity'
  | 'companyAddressStreet'
  | 'businessFax'
  | 'info'
  | 'info2';

/**
 * One thing by which a contact is found. The length is part of the stored form, since the keys of highlights are
 * made from the last elements: seven on call servers of type KOLBREK_Q8820; elsewhere five with `preferred`
 * set, four with a label, else three.
 */
export type ContactSearchEntry = [
  /** In lower case; phone numbers without formatting. */
  value: string,
  midWord: true,
  kind: SearchKind,
  label?: string,
  preferred?: boolean,
  published?: boolean,
  deviceClass?: 'pbx' | 'nonpbx',
];

/** What a search matched, by entry and by the word within it: character positions, without the one at `end`. */
export type HighlightSection = Record<string, Record<number, { start: number; end: number }>>;

/** What every contact in a list can be searched, sorted and shown by. */
interface Searchable {
  id: string;
  firstName: string;
  lastName: string;
  title?: string;
  pictureUrl?: string;
  channelsServiceEnabled?: boolean;
  highlightSection: HighlightSection;
  _searchList: ContactSearchEntry[];
  /** The entries' values, joined by blanks. It is also the sort key of lists. */
  _searchString: string;
  /** Set once the server has been asked in this run whether the picture is still the latest. */
  checkedImageUpdate?: boolean;
}

/** A contact made ready for lists, searches and callers' names. Made once from the full record and stored beside it. */
export interface ContactLite extends Searchable {
  departmentName: string;
  /** Numbers without formatting. Records of earlier versions lack the list and are made anew. */
  unpublishedNumbers?: string[];
  /** The peer node's prefix that the numbers contain. */
  pni?: string;
  /** The login under which the contact's presence is known. */
  login?: string;
  primaryEmail?: string;
  devicePictureUrl?: string;
  ferrunGuid?: string;
  _isPersonal?: boolean;
}

/** A hit of the server's directory search. Its id begins with "External_". */
export interface ExternalContact extends Searchable {
  isExternal: true;
  companyName?: string;
  group?: string;
  emails: { address: string; preferred: true }[];
  phones: { number: string; name: string }[];
  accountAdditionalInfo: Partial<Record<SearchKind, string>>;
}

/** A stored contact. */
export interface ContactRow {
  id: string;
  value: ContactFull;
  liteContact: ContactLite;
}
