import { statusActions } from './status-actions.ts';
import { chatActions } from './chat-actions.ts';
import { changeUser } from '../cloud/directory.ts';
import { allLegs, callIn, deflect, dial, hangUp, pickUp } from '../company/calls/index.ts';
import { findPerson, type CallServer, type Company } from '../company/company.ts';
import { removePerson, touch } from '../company/directory.ts';
import type { Doing, Person } from '../company/people.ts';
import { change } from '../company/presence.ts';
import { send } from '../company/sessions.ts';
import { Refusal } from '../front/messages.ts';
import type { Trouble, Troubles } from '../front/trouble.ts';
import { keepEntry, type KeystoreEntry } from '../company/keystore.ts';
import { accountOf, renumber } from '../company/account.ts';
import { conversationActions } from './conversation-actions.ts';
import { settingsActions } from './settings-actions.ts';
import { phoneActions } from './phone-actions.ts';
import { showcaseActions } from './showcase-actions.ts';
import { leaveMessage, type VoiceMailType } from '../company/mailbox.ts';
import { locationActions } from './location-actions.ts';
import { channelActions } from './channel-actions.ts';
import { reachActions } from './reach-actions.ts';
import { meetActions } from './meet-actions.ts';

/** The values of a person that a test or the control page can change. */
interface PersonChange {
  person: string;
  record?: Partial<Pick<Person, 'firstName' | 'lastName' | 'title' | 'department' | 'extension' | 'mobile'>>;
  now?: Partial<Doing>;
  password?: string;
}

/** Chooses a leg by its id, or a person's latest one. */
type WhichLeg = { person?: string; session?: string };

/** What tests and the control page can do in the company. People are named by login or address. */
export function makeActions(company: Company, troubles: Troubles) {
  const personOf = (name: string): Person => {
    const person = findPerson(company, name);
    if (!person) throw new Refusal(404, `Nobody here is called ${name}`);
    return person;
  };
  const sessionsOf = (name?: string) =>
    [...company.sessions].filter((session) => !name || session.person === personOf(name));

  const legOf = ({ person, session }: WhichLeg) => {
    const leg = allLegs(company).findLast((each) =>
      person ? each.party.person === personOf(person) : each.session === session,
    );
    if (!leg) throw new Refusal(409, `${person ?? session} is in no call`);
    return leg;
  };

  /** Sends a numbered message to the clients of one person or of all. */
  const push = ({ to, message }: { to?: string; message: object }): void => {
    for (const session of sessionsOf(to)) send(session, message);
  };

  return {
    push,

    changePerson({ person: name, record, now, password }: PersonChange): void {
      const person = personOf(name);
      if (record) {
        const user = company.cloud.people.find(({ userId }) => userId === person.guid);
        const rename = () => void Object.assign(person, record);
        // Not everybody has an account on the cloud.
        const { extension } = person;
        if (user) changeUser(company.cloud, user, rename);
        else rename();
        if (person.extension !== extension) renumber(company, person, extension);
        touch(company, person);
      }
      if (now) change(company, person, now);
      if (password) {
        person.password = password;
        // Breaks the links: the clients return and are refused.
        for (const session of sessionsOf(name)) session.link?.close();
      }
    },

    /** Removes a person from the directory. Their clients can't return. */
    removePerson({ person: name }: { person: string }): void {
      const person = personOf(name);
      for (const session of sessionsOf(name)) {
        session.link?.close();
        company.sessions.delete(session);
      }
      removePerson(company, person);
    },

    /** Has one person's desk phone call another's. */
    call: ({ from, to }: { from: string; to: string }) =>
      void dial(company, personOf(from), personOf(to).extension),
    /** Makes a call from outside. The number can be hidden, and the call can come through the ring group. */
    callIn(how: { to: string; number?: string; withheld?: boolean; group?: boolean }): void {
      const caller = { number: how.number || '+442079460123', withheld: how.withheld };
      callIn(company, caller, personOf(how.to).extension, {
        group: how.group ? company.ringGroups[0] : undefined,
      });
    },
    /** Lets a person take the call that rings on their desk. */
    answer: (which: WhichLeg) => pickUp(company, legOf(which)),
    hangUp: (which: WhichLeg) => hangUp(company, legOf(which)),

    /** Diverts a ringing call to the mailbox, as also happens after 20 seconds. */
    toMailbox: (which: WhichLeg) => deflect(company, legOf(which)),
    /** Leaves a voice message, a fax, or a message that contains somebody else's. */
    leaveMessage(message: {
      from: string;
      to: string;
      seconds?: number;
      fax?: boolean;
      forwards?: string;
    }): void {
      const { from, to, forwards, ...rest } = message;
      const callerID = findPerson(company, from)?.extension ?? from;
      leaveMessage(company, personOf(to), {
        ...rest,
        callerID,
        forwards: forwards && personOf(forwards).extension,
      });
    },
    /** Unlocks a mailbox. With `busy`, its server is busy for that many requests. */
    resetMailbox({ person, busy = 0 }: { person: string; busy?: number }): void {
      Object.assign(accountOf(company, personOf(person)), { wrongPins: 0, busyAnswers: busy });
    },

    ...phoneActions(company, personOf),
    ...chatActions(company, personOf),
    ...statusActions(company, personOf),
    ...reachActions(company, personOf),

    shortcuts: ({ person }: { person: string }) => [
      ...accountOf(company, personOf(person)).keystore.values(),
    ],
    /** Adds or changes an entry of a person's keystore as the administrator, with any content. */
    setShortcut({ person, ...entry }: { person: string } & Partial<KeystoreEntry>): void {
      const owner = personOf(person);
      const key = entry.key ?? `${Date.now()}.${Math.floor(Math.random() * 1e6)}_shortcut`;
      keepEntry(company, owner, accountOf(company, owner).keystore, { ...entry, key });
    },
    /** Valid from the person's next login. */
    setLicence({ person, licence }: { person: string; licence: 'full' | 'basic' | 'guest' }): void {
      const account = accountOf(company, personOf(person));
      account.info.addressSubType = licence === 'guest' ? 'GUESTADDR' : undefined;
      account.isBasic = licence === 'basic';
    },

    /** Breaks the links of one person or of all. With `forget`, their sessions end too. */
    dropLinks({ person, forget }: { person?: string; forget?: boolean } = {}): void {
      for (const session of sessionsOf(person)) {
        session.link?.close();
        if (forget) company.sessions.delete(session);
      }
    },

    ...conversationActions(company, personOf),
    ...locationActions(company),
    ...showcaseActions(company, personOf),
    ...settingsActions(company, personOf),
    ...channelActions(company, personOf),
    ...meetActions(company, personOf),

    trouble: (trouble: Trouble) => troubles.make(trouble),
    endTrouble: ({ number }: { number?: number } = {}) => troubles.end(number),

    /** Changes settings of the whole company, and tells the clients what they have to know. */
    setCompany(settings: {
      callServer?: CallServer;
      voiceMailType?: VoiceMailType;
      version?: string;
      clientVersion?: string;
      configurationVersion?: number;
      presenceDelay?: number;
      eventsFirst?: boolean;
      firstReport?: Company['firstReport'];
      reportGap?: number;
      sipNumbers?: Company['sipNumbers'];
      longestRegistration?: number;
      softphonesOnline?: boolean;
      /** For example `enableAddStatus`. */
      adminSettings?: object;
    }): void {
      Object.assign(company, settings);
      const { callServer, configurationVersion: configFileID } = settings;
      if (callServer || settings.voiceMailType)
        push({ message: { source: 'notif', command: 2003, message: {} } });
      if (settings.adminSettings)
        push({ message: { source: 'notif', command: 2058, message: settings.adminSettings } });
      if (configFileID) push({ message: { source: 'wsp', service: 'configuration', configFileID } });
    },
  };
}

export type Actions = ReturnType<typeof makeActions>;
