import type { BaseContentInterface } from './base.ts';
import type { ContactCardContainer } from './containers/contact-card-container.ts';
import type { ContactInformationContainer } from './containers/contact-information-container.ts';
import type { InCallContainer } from './containers/line/in-call-container.ts';
import type { LineContainer } from './containers/line/line-container.ts';
import type { MeetContainer } from './containers/line/meet-container.ts';
import type { SearchContainer } from './containers/line/search-container.ts';
import type { ContactInformation } from './person/contact-information-content.ts';
import type { PresenceRequest } from './person/white-list-content.ts';
import type { UserContainer } from '../views/user/user-container.ts';
import type { ItemOptions, Person } from './records.ts';
import type { CallRow } from './calls/call-content.ts';
import type { GroupRecord } from './groups/group-content.ts';
import type { VoicemailEntry } from '../calls/voicemail/message.ts';
import type { ShortcutEntry } from '../shortcuts/entry.ts';
import type { ShortcutContainer } from './shortcut/shortcut-container.ts';
import type { CategoryRecord, ChannelRecord } from '../meet/channels/record.ts';
import type { DavavaCategoryContainer } from './channels/category-container.ts';
import type { StreamMeetParticipantContainer } from './channels/participant-container.ts';
import type { Participant } from './channels/participant-content.ts';
import type { MeetRecord } from '../meet/meets/record.ts';
import type { MeetParticipant } from './meet/participant-content.ts';

/** The record that each content is made from, by the content's key. */
interface ContentRecords {
  CALL: CallRow;
  /** Rows of a long list get their people later. */
  CONTACT: Person | null;
  CONTACT_INFORMATION: ContactInformation;
  IN_CALL: object;
  GROUP: GroupRecord;
  VM: VoicemailEntry;
  SPEED: ShortcutEntry;
  URL: ShortcutEntry;
  LOADING: null;
  STREAM: ChannelRecord;
  CATEGORY: CategoryRecord;
  STREAM_PARTICIPANT: Participant;
  MEET: MeetRecord;
  ADHOCMEET: MeetRecord;
  MEET_PARTICIPANT: MeetParticipant;
  WHITELIST: PresenceRequest | Person;
}

/** The classes that draw contents, by their keys. */
interface ContainerClasses {
  CONTACT_CARD: ContactCardContainer;
  CONTACT_INFORMATION: ContactInformationContainer;
  IN_CALL: InCallContainer;
  CATEGORY: DavavaCategoryContainer;
  STREAM_MEET_PARTICIPANT: StreamMeetParticipantContainer;
  LINE: LineContainer;
  MEET: MeetContainer;
  SEARCH: SearchContainer;
  USER: UserContainer;
  SHORTCUT: ShortcutContainer;
}

type ContentClass = new (record: never, options?: ItemOptions) => BaseContentInterface;
type ContainerClass = new (content: never, options?: ItemOptions) => object;

const contents = new Map<string, ContentClass>();
const containers = new Map<string, ContainerClass>();

/** What lists, cards and tiles are made of. Contents and containers aren't imported here, as they use this module. */
export const CONTENT = {
  /** The classes by their names, and the keys by theirs. */
  CLASSES: {} as Record<string, ContentClass | string>,
  CONTAINER_CLASSES: {} as Record<string, ContainerClass | string>,
  makeContent,
};

/** Adds a class under its own name, `{ ContactContent }`. */
export function defineContent(name: string, named: Record<string, ContentClass>, key = name): void {
  Object.assign(CONTENT.CLASSES, named, { [name]: key });
  for (const made of Object.values(named)) contents.set(key, made);
}

export function defineContainer(name: string, named: Record<string, ContainerClass>): void {
  Object.assign(CONTENT.CONTAINER_CLASSES, named, { [name]: name });
  for (const made of Object.values(named)) containers.set(name, made);
}

/** Makes a record's content and its container, whose `createUI` then fills an element. Nothing for an unknown key. */
export function makeContent<Key extends keyof ContentRecords, Container extends keyof ContainerClasses>(
  record: ContentRecords[Key],
  key: Key,
  container: Container,
  options: ItemOptions = {},
): ContainerClasses[Container] | undefined {
  const Content = contents.get(key);
  const Drawn = containers.get(container);
  if (!Content || !Drawn) return undefined;
  // The tables above say which record goes with which class; the maps can't.
  const content = new Content(record as never, options);
  return new Drawn(content as never, options) as ContainerClasses[Container];
}
