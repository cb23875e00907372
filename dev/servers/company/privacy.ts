import { accountOf } from './account.ts';
import { isReal } from './calls/phone.ts';
import type { Company } from './company.ts';
import { notify } from './notify.ts';
import type { Person } from './people.ts';
import { presenceChanged, privacyOf } from './presence.ts';

/** In ms: a colleague without a client thinks so long about a request. */
const THINKING = 3000;

/** Tells the person's clients and those who watch them. Who shows their presence again needs no list. */
export function privacyChanged(company: Company, person: Person): void {
  const own = privacyOf(company, person);
  if (own === 'disabled') Object.assign(accountOf(company, person), { allowed: new Set(), asked: new Map() });
  presenceChanged(company, person);
  notify(company, person, 2042, {
    enterprise_presence_privacy_setting: company.privacy.enterprise,
    user_presence_privacy_setting: own,
  });
}

/** The administrator's switch sets everybody's own as well. */
export function setPrivacyForAll(company: Company, value: 'enabled' | 'disabled'): void {
  company.privacy = { enterprise: value, everybody: value };
  for (const person of company.people.values()) {
    const account = company.accounts.get(person.id);
    if (!account) {
      presenceChanged(company, person);
      continue;
    }
    delete account.info.presencePrivacyAccountSettings;
    privacyChanged(company, person);
  }
}

export function askForPresence(company: Company, watcher: Person, person: Person): void {
  const time = Date.now();
  accountOf(company, person).asked.set(watcher.address, time);
  notify(company, person, 2046, { watcher: watcher.id, request_time: String(time) });
  if (!isReal(company, person)) setTimeout(() => allow(company, person, [watcher]), THINKING).unref();
}

export function allow(company: Company, person: Person, watchers: Person[]): void {
  for (const { address } of watchers) accountOf(company, person).allowed.add(address);
  settleRequests(company, person, watchers, 2043);
  allowedChanged(company, person);
}

export function disallow(company: Company, person: Person, watchers: Person[]): void {
  for (const { address } of watchers) accountOf(company, person).allowed.delete(address);
  allowedChanged(company, person);
}

function allowedChanged(company: Company, person: Person): void {
  notify(company, person, 2044);
  presenceChanged(company, person);
}

/** These have their answer: 2043 says yes, 2048 no. */
export function settleRequests(
  company: Company,
  person: Person,
  watchers: Person[],
  command: 2043 | 2048,
): void {
  const answered = watchers.filter(({ address }) => accountOf(company, person).asked.delete(address));
  if (answered.length > 0)
    notify(company, person, command, { watchers: answered.map(({ id }) => id).join() });
}
