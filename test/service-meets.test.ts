import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { useBrowser } from './browser.ts';
import { useCompany } from './company.ts';
import { listsOf } from './lists.ts';
import { openAs, press } from './visit.ts';
import { voiceArgs } from './voice.ts';

const company = useCompany({ channels: true });
company.browserArgs.push(...voiceArgs);
const browser = useBrowser(company.browserArgs);

async function open(login: string) {
  const prepare = (each: Page) => each.clock.install();
  const page: Page = await openAs(company, browser, login, {
    viewport: { width: 1440, height: 900 },
    prepare,
  });
  await expect.poll(() => page.evaluate('DAVAVA.isSyncSuccess() && CONTACTS.isSyncDone()')).toBe(true);
  const lists = listsOf(page);
  await lists.go('Messages');
  await lists.tab('Classic Streams');
  const screen = page.locator('.meeting');
  const room = screen.frameLocator('iframe').frameLocator('iframe');
  const row = page.locator('.channels-area .meet-item');
  return {
    ...lists,
    page,
    screen,
    room,
    row,
    use: (name: string) => room.getByRole('button', { name, exact: true }).click(),
    join: () => press(row.getByRole('button', { name: 'Join' })),
    present: () => room.getByRole('listitem').locator('.name').allInnerTexts(),
    /** Waits until pictures from the other's camera arrive. */
    sees: (name: string) =>
      room
        .getByRole('listitem')
        .filter({ hasText: name })
        .locator('video')
        .evaluate((video: HTMLVideoElement) => video.videoWidth > 0),
  };
}

test('two people meet in the service’s own room, which stays open when its leader leaves and closes when she ends it', async () => {
  const { actions, troubles, company: state } = company.servers;
  const meets = () => [...state.conferencing.meets.values()];
  actions.setMeetType({ meetType: 'DAVAVA_MEET' });
  const [ann, bob] = await Promise.all([open('ann'), open('bob')]);

  await ann.page
    .frameLocator('.stream-div iframe')
    .frameLocator('iframe')
    .getByRole('button', { name: 'Meet' })
    .click();
  await press(ann.pane.getByRole('button', { name: 'Meet', exact: true }));
  await expect.poll(ann.present).toEqual(['Ann Reed']);
  await bob.join();
  await ann.page.clock.fastForward(90_000);
  await expect.poll(ann.present).toEqual(['Ann Reed', 'Bob Hale']);
  await expect.poll(() => Promise.all([ann.sees('Bob'), bob.sees('Ann')])).toEqual([true, true]);
  expect(await bob.room.getByRole('button', { name: 'End' }).count()).toBe(0);

  actions.call({ from: 'dev', to: 'ann' });
  await ann.page.getByText('Your outgoing audio will be audible in the call, too!').first().waitFor();
  actions.hangUp({ person: 'dev' });

  // A message about a failure would cover the room, so there must be none.
  troubles.make({ at: 'POST /kvt/rest/api/v1/meets/:id/invite', after: true, answer: { status: 504 } });
  await ann.use('Invite');
  await ann.pane.getByRole('textbox', { name: 'Search' }).fill('guest@outside.test');
  await ann.page.keyboard.press('Enter');
  await ann.done(ann.pane);
  await expect.poll(() => state.mails.map(({ to }) => to)).toContain('guest@outside.test');

  troubles.make({ at: 'collaboration', answer: { status: 503 } });
  await ann.use('Leave');
  await ann.screen.waitFor({ state: 'hidden' });
  await expect.poll(bob.present).toEqual(['Bob Hale']);

  // If the room doesn't open, the user can leave it, or wait until the service is back.
  const exit = ann.screen.getByRole('button', { name: 'Exit Meet' });
  const joinInVain = async () => {
    await ann.join();
    await expect.poll(async () => (await ann.page.clock.fastForward(5000), exit.isVisible())).toBe(true);
  };
  await joinInVain();
  await press(exit);
  await ann.screen.waitFor({ state: 'hidden' });
  await expect.poll(() => ann.row.evaluate((row) => row.contains(document.activeElement))).toBe(true);
  expect(meets()).toHaveLength(1);

  troubles.end();
  troubles.make({ at: 'GET /svc/web/meet', silent: true });
  await joinInVain();
  troubles.end();
  await ann.page.clock.fastForward(90_000);
  await exit.waitFor({ state: 'hidden' });
  await ann.use('End');
  await expect.poll(meets).toEqual([]);
  for (const { screen, row } of [ann, bob]) {
    await screen.locator('iframe').waitFor({ state: 'detached' });
    await row.waitFor({ state: 'detached' });
  }
});
