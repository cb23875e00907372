import type { Page } from 'playwright-core';
import { afterEach, expect, test } from 'vitest';
import { accountOf } from '../dev/servers/company/account.ts';
import { legsOf } from '../dev/servers/company/calls/index.ts';
import { useBrowser } from './browser.ts';
import { callScreens } from './call-screens.ts';
import { useCompany } from './company.ts';
import { openAs, press } from './visit.ts';
import { giveVoice, hears, switchSoftphoneOn, voiceArgs, type Speaker } from './voice.ts';

const company = useCompany({ softphones: true });
company.browserArgs.push(...voiceArgs);
const browser = useBrowser(company.browserArgs);

const annHerself = () => company.servers.company.names.get('ann')!;
const annsLegs = () =>
  legsOf(company.servers.company, annHerself()).map(({ phone, state }) => `${phone.number} ${state}`);
const talksTo = () =>
  legsOf(company.servers.company, annHerself())
    .filter(({ state }) => state === 'talking')
    .map(({ party }) => party.peer.number);

/** Expects these calls, by their parts: "HYBRID" is a call of both the server and the softphone. */
const hasCalls = (page: Page, ...kinds: string[]) =>
  expect.poll(() => page.evaluate('CALL_UI.lastUIMsg?.calls.map(({ type }) => type) ?? []')).toEqual(kinds);

async function open(login: Speaker) {
  const page = await openAs(company, browser, login, { prepare: (opened) => giveVoice(opened, login) });
  await switchSoftphoneOn(page);
  return { ...callScreens(page), page };
}

afterEach(() => company.servers.actions.setCompany({ sipNumbers: 'extension', reportGap: 0 }));

test(
  'one call rings on both phones, moves between them and outlives the link',
  { timeout: 300_000 },
  async () => {
    const { actions } = company.servers;
    const [ann, bob] = await Promise.all([open('ann'), open('bob')]);
    const history = accountOf(company.servers.company, annHerself()).calls;

    for (const [firstReport, sipNumbers] of [
      ['server', 'full'],
      ['softphone', 'prefixed'],
    ] as const) {
      const entries = history.length;
      actions.setCompany({ firstReport, sipNumbers, reportGap: 300 });
      await bob.page.evaluate(`PSP.makeCall('2001')`);
      await hasCalls(ann.page, 'HYBRID');
      expect(annsLegs()).toEqual(['82001 ringing', '2001 ringing']);
      await press(ann.ringing.locator('.inbound-answer .chevron'));
      await ann.page.getByRole('menu').getByText('Softphone (82001)').waitFor();
      await press(ann.page.getByRole('menu').getByText('Desk (2001)'));
      await hasCalls(ann.page, 'CTI');
      await expect.poll(annsLegs).toEqual(['2001 talking']);

      await ann.more('Handoff');
      await Promise.all([hears(ann.page, 'bob'), hasCalls(ann.page, 'HYBRID')]);
      await expect.poll(annsLegs).toEqual(['82001 talking']);

      const session = () =>
        ann.page.evaluate('Object.values(CALLS.currentCalls[0].sessions)[0]?.latestEvent.EVENT_TIME');
      const before = await session();
      // Several events share one time. Those of the next session are to be later.
      company.servers.company.callClock += 10;
      actions.dropLinks({ person: 'ann', forget: true });
      await expect.poll(async () => Number(await session())).toBeGreaterThan(Number(before));
      await Promise.all([hears(ann.page, 'bob'), hasCalls(ann.page, 'HYBRID')]);

      await ann.more('Handoff');
      await hasCalls(ann.page, 'CTI');
      await expect.poll(annsLegs).toEqual(['2001 talking']);
      await bob.use(bob.button('End Call'));
      await Promise.all([ann.gone(), bob.gone()]);
      await expect.poll(() => history.length).toBe(entries + 1);
    }

    // Two calls at once, from numbers with the same ending.
    actions.setCompany({ sipNumbers: 'extension' });
    for (const number of ['12345', '52345']) actions.callIn({ to: 'ann', number });
    await hasCalls(ann.page, 'HYBRID', 'HYBRID');
    await ann.ringing.getByText('52345').waitFor();
    await ann.answer();
    await expect.poll(talksTo).toEqual(['52345']);
    await press(ann.row('12345'));
    await ann.use(ann.button('Accept'));
    await expect.poll(talksTo).toEqual(['12345']);
    for (const { session } of legsOf(company.servers.company, annHerself())) actions.hangUp({ session });
    await ann.gone();

    actions.setCompany({ sipNumbers: 'anonymous' });
    const calls = [
      () => actions.callIn({ to: 'ann', withheld: true }),
      () => actions.callIn({ to: 'ann', group: true }),
      () => actions.call({ from: 'dev', to: 'ann' }),
    ];
    for (const call of calls) {
      call();
      await hasCalls(ann.page, 'HYBRID');
      await ann.answer();
      await expect.poll(annsLegs).toEqual(['82001 talking']);
      await ann.use(ann.button('End Call'));
      await ann.gone();
      await expect.poll(annsLegs).toEqual([]);
    }
  },
);
