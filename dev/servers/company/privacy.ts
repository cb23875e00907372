import { accountOf } from './account.ts';
import { isReal } from './calls/phone.ts';
import type { Company } from './company.ts';
import { notify } from './notify.ts';
import type { Person } from './people.ts';
import { presenceChanged, privacyOf } from './presence.ts';

/** How long a colleague without a client takes to answer a request, in ms. */
const THINKING = 3000;

/**
 * Tells the person's clients and everybody who watches them. If the presence is no longer hidden, the list of
 * allowed people is cleared.
 */
export function privacyChanged(company: Company, person: Person): void {
  const own = privacyOf(company, person);
  if (own === 'disabled') Object.assign(accountOf(company, person), { allowed: new Set(), asked: new Map() });
  presenceChanged(company, person);
  notify(company, person, 2042, {
    enterprise_presence_privacy_setting: company.privacy.enterprise,
    user_presence_privacy_setting: own,
  });
}

/** Sets the administrator's switch, and with it everybody's own. */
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
  settleRequests(
    company,
    person,
    watchers.map(({ address }) => address),
    2043,
  );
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

/** Answers these logins' requests: 2043 means yes, 2048 no. Some may be of people who have left. */
export function settleRequests(
  company: Company,
  person: Person,
  logins: readonly string[],
  command: 2043 | 2048,
): void {
  const { asked } = accountOf(company, person);
  const answered = logins.map((login) => login.toLowerCase()).filter((address) => asked.delete(address));
  const watchers = answered.map((address) => company.names.get(address)?.id ?? '').join();
  if (answered.length > 0) notify(company, person, command, { watchers });
}
