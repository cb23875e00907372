import { openAs, press } from './visit.ts';
import type { Page } from 'playwright-core';
import { afterEach, expect, test } from 'vitest';
import type { Person } from '../dev/servers/company/people.ts';
import { presenceRecord, statusOf } from '../dev/servers/company/presence.ts';
import { useBrowser } from './browser.ts';
import { useCompany } from './company.ts';
import { letPass, stopClock } from './page-time.ts';

const company = useCompany({ people: 600 });
const browser = useBrowser(company.browserArgs);
let page: Page;

afterEach(() => company.servers.troubles.end());

const row = (name: string) => page.getByRole('main').getByRole('option', { name });
const search = () => page.getByPlaceholder('Search or Dial');
const title = (name: string) => page.getByRole('heading', { name });

async function openContacts(width = 800): Promise<void> {
  page = await openAs(company, browser, 'ann', {
    viewport: { width, height: 900 },
    prepare: (opened) => opened.clock.install(),
  });
  await page.getByRole('menuitem', { name: 'Messages' }).waitFor();
  await expect.poll(() => page.evaluate('CONTACTS.isSyncDone()'), { timeout: 30_000 }).toBe(true);
  await page.getByRole('menuitem', { name: 'Contacts' }).click();
  await page.getByRole('tab', { name: 'Corporate' }).click();
  await row('Ann Reed').waitFor();
}

interface Shown {
  name: string;
  status: string;
  mark: string;
}

/** The people in the visible rows, with the rows' texts. */
const visibleRows = () =>
  page.getByRole('option').evaluateAll((rows): Shown[] =>
    rows
      .filter((element) => {
        const { top } = element.getBoundingClientRect();
        return top > 150 && top < innerHeight;
      })
      .map((element) => ({
        name: element.querySelector('.line-name')!.textContent!.split(',')[0]!,
        status: element.querySelector('.line-status')!.textContent!,
        mark: /pres-stat-(\w+)/.exec(element.querySelector('.user-stat')!.className)?.[1] ?? '',
      })),
  );

/** The mark for this person's state, for all states in this test. */
function markOf(person: Person): string {
  const [ann] = company.servers.company.people.values();
  const { telephonyState, imState } = presenceRecord(company.servers.company, person, ann!);
  if (telephonyState === 'offline') return 'offline';
  if (telephonyState === 'dnd') return 'doNotDisturb';
  const isBusy = telephonyState === 'in a call';
  if (imState === 'Offline') return isBusy ? 'busyPhone' : 'availablePhone';
  if (isBusy) return 'busy';
  return imState === 'Away' ? 'away' : 'online';
}

/** Expects that every visible person is shown as in the company's own record. */
async function expectTruth(): Promise<void> {
  const { people } = company.servers.company;
  const truth = new Map(
    Array.from(people.values(), (person) => [
      `${person.firstName} ${person.lastName}`,
      { status: ` - ${statusOf(company.servers.company, person).name}`, mark: markOf(person) },
    ]),
  );
  await expect
    .poll(
      async () => {
        const rows = await visibleRows();
        return (
          rows.length > 5 &&
          rows.filter(({ name, status, mark }) => {
            const { status: said, mark: drawn } = truth.get(name)!;
            return status !== said || mark !== drawn;
          })
        );
      },
      { timeout: 10_000 },
    )
    .toEqual([]);
}

const scrollTo = (place: number) =>
  page.getByRole('listbox').evaluate((list, share) => {
    list.scrollTop = share * list.scrollHeight;
  }, place);

/** Changes as many people as the list shows, so that every row has to change. */
async function changeThoseOnScreen(statusId: number): Promise<void> {
  for (const { name } of await visibleRows()) {
    const [firstName, lastName] = name.split(' ');
    for (const person of company.servers.company.people.values()) {
      if (person.firstName !== firstName || person.lastName !== lastName) continue;
      company.servers.actions.changePerson({
        person: person.login,
        now: { statusId, phone: 'in a call', signedIn: true, away: false },
      });
    }
  }
}

test('everybody on the screen has the right presence, also while scrolling and after the link was cut', async () => {
  // Without people who share their name, as the name alone must identify a row.
  await openContacts();
  await expectTruth();

  // The answers for one place in the list come when the next one is already visible.
  company.servers.company.presenceDelay = 600;
  for (const place of [0.5, 0, 0.9, 0.5]) {
    await scrollTo(place);
    await letPass(page, 350);
  }
  await expectTruth();
  await changeThoseOnScreen(2);
  await expectTruth();

  await company.servers.stop();
  await page.getByText('No server connection').waitFor();
  await changeThoseOnScreen(3);
  // The server has forgotten whose presence the client watches.
  company.servers.company.sessions.clear();
  company.servers.arrivals.all.length = 0;
  await company.servers.listen();
  await page.evaluate('WSP.reconnect()');
  await expectTruth();
  const frames = company.servers.arrivals.of('pres setupDynamicPresence');
  expect(frames.filter(({ body }) => body.includes('"increment":false'))).toHaveLength(1);
  company.servers.company.presenceDelay = 200;
});

test('the people in view are subscribed once scrolling stops', async () => {
  await openContacts(1280);
  /**
   * What the server was told since the last call: to watch everybody again, or how many people were added and
   * removed.
   */
  let heard = 0;
  const told = () =>
    company.servers.arrivals.all
      .slice(heard)
      .filter(({ name }) => name === 'pres setupDynamicPresence')
      .map(({ body }) => {
        const { increment, addSubscriptions, removeSubscriptions } = JSON.parse(body).message;
        const [added, removed] = [addSubscriptions, removeSubscriptions].map(
          ({ subscriptions }) => subscriptions.length,
        );
        return `${increment ? '+' : '='}${added} -${removed}`;
      });
  /** Waits long enough for a frame that should not be sent. */
  async function rest(): Promise<void> {
    await letPass(page, 700);
    // Frames keep their order: when this one has arrived, all earlier ones have too.
    const marks = () => company.servers.arrivals.of('callNotif subscribeForCallNotifications').length;
    const before = marks();
    await page.evaluate('WSP.registerPhoneEvents()');
    await expect.poll(marks).toBeGreaterThan(before);
  }
  // The presence of the person who was open beside the list is no longer watched.
  const { name: first } = (await visibleRows())[1]!;
  await row(first).first().click();
  await title(first).waitFor();
  await expect.poll(told).not.toEqual([]);
  await rest();
  heard = company.servers.arrivals.all.length;
  const { name } = (await visibleRows())[2]!;
  await row(name).click();
  await title(name).waitFor();
  await rest();
  expect(told()).toEqual([]);

  // The page's clock stands still between the steps, however long they take.
  await stopClock(page);
  for (let step = 1; step < 20; step++) {
    await scrollTo(step / 20);
    await page.clock.runFor(16);
  }
  await page.clock.resume();
  // One message for the whole way. The user and the person with the open card are still watched.
  await expect.poll(told).not.toEqual([]);
  await rest();
  const rows = await page.locator('.virtual-list .contact-row:not([hidden])').count();
  expect(told()).toEqual([`+${rows} -${rows - 2}`]);
  heard = company.servers.arrivals.all.length;
  await search().fill('carla mendes');
  await expect.poll(told).toEqual(['+1 -0', '+0 -1']);
});

test('with the keyboard alone, somebody is found, opened and left', async () => {
  await openContacts(1280);
  await search().focus();
  await page.keyboard.type('carla men');
  await row('Carla Mendes').waitFor();
  await title('Carla Mendes').waitFor();
  await expect.poll(() => row('').filter({ visible: true }).count()).toBe(1);
  expect(await search().evaluate((box) => box === document.activeElement)).toBe(true);
  await search().fill('');
  await page.keyboard.press('Escape');
  await row('Ann Reed').waitFor();
  await page.getByRole('listbox', { name: 'Corporate' }).focus();
  await page.keyboard.press('b');
  const active = page.locator('.active-row .line-name');
  await expect.poll(() => active.innerText()).toMatch(/^B/);
  // By position, as two people may have the same name.
  const place = () => page.locator('.active-row').getAttribute('aria-posinset');
  const first = await place();
  await page.keyboard.press('ArrowDown');
  await expect.poll(place).not.toBe(first);
  const chosen = await active.innerText();
  await page.keyboard.press('Enter');
  await title(chosen).waitFor();
});

test('an open card follows the directory', async () => {
  await openContacts(1280);
  await search().fill('carla');
  await title('Carla Mendes').waitFor();
  company.servers.actions.changePerson({ person: 'carla', record: { lastName: 'Moss' } });
  await page.evaluate('CONTACTS.startSync()');
  await title('Carla Moss').waitFor();
});

test('what was done with somebody keeps its right day while their card is open for a night', async () => {
  await openContacts(1280);
  company.servers.actions.leaveMessage({ from: 'bob', to: 'ann' });
  await press(row('Bob Hale'));
  await title('Bob Hale').waitFor();
  await press(page.getByRole('tab', { name: 'Activity' }));
  const newest = page.locator('.activity-list li').first();
  await newest.getByText('Today').waitFor();
  // Nothing else has it drawn anew.
  await page.clock.fastForward(60_000);
  await page.clock.setSystemTime(Date.now() + 24 * 3_600_000);
  await newest.getByText('Yesterday').waitFor();
});

test('an open menu calls the person for whom it was opened, also when the directory moves their row', async () => {
  await openContacts(1280);
  const { actions, company: office } = company.servers;
  actions.changePerson({ person: 'bob', now: { statusId: 1 } });
  await page.evaluate('PHONE.setCallUsing(501, false, true)');
  await row('Bob Hale').click({ button: 'right' });
  const before = await row('Bob Hale').getAttribute('id');
  actions.changePerson({ person: 'carla', record: { firstName: 'Aaron' } });
  await page.evaluate('CONTACTS.startSync()');
  await expect.poll(() => row('Bob Hale').getAttribute('id')).not.toBe(before);
  await page.getByRole('menuitem', { name: 'Call 2002' }).click();
  await expect.poll(() => office.names.get('bob')!.now.phone).toBe('ringing');
});
