import { Platform } from '../cloud/cloud.ts';
import type { Person as CloudPerson } from '../cloud/people.ts';
import type { Grant } from '../cloud/tokens.ts';
import { buildSettings } from '../../../www/start/settings.ts';
import { directNumber, findPerson, type Company } from './company.ts';
import { commandsOf } from './cloud-commands.ts';
import type { Outsider, Person } from './people.ts';

/** The company's account on the cloud platform. */
export const accountId = 'a1';

/** The cloud platform for the company's chat. It uses the same records of people, so that changes are known at once. */
export const cloudOf = (people: Person[], outsiders: Outsider[]): Platform =>
  new Platform({
    people: people.map(onPlatform),
    contacts: outsiders.map(({ gn, sn, mail }, at) => ({
      contactId: `k${at}`,
      name: `${gn} ${sn}`,
      email: mail,
    })),
    commands: commandsOf(accountId),
    domain: buildSettings.apiDomain,
  });

/** The id in somebody's account. For who signs in at the platform, it isn't the one that signs their messages. */
export const uniqueIdOf = ({ guid, provider }: Person): string =>
  provider === 'Ferrun' ? `unique-${guid}` : guid;

const onPlatform = (person: Person): CloudPerson => ({
  accountId,
  userId: person.guid,
  uniqueUserId: uniqueIdOf(person),
  loginId: person.login,
  get password() {
    return person.provider === 'Ferrun' ? person.password : undefined;
  },
  get email() {
    return person.address;
  },
  get firstName() {
    return person.firstName;
  },
  get lastName() {
    return person.lastName;
  },
  get phone() {
    return directNumber(person);
  },
  get mobile() {
    return person.mobile;
  },
  get extension() {
    return person.extension;
  },
});

export const grantFor = ({ guid }: Person): Grant => ({ userId: guid, accountId, role: 'USER' });

/** The person with this name, if the password is right. A cloud user's password is their latest token. */
export function letIn(company: Company, name: string, password: string): Person | undefined {
  const person = findPerson(company, name);
  if (person?.provider !== 'Ferrun') return person?.password === password ? person : undefined;
  const { tokens } = company.cloud;
  const isNewest = tokens.newest.get(person.guid) === password;
  return isNewest && tokens.grantOf(password) ? person : undefined;
}
