import { expect, test } from 'vitest';
import { useBrowser } from './browser.ts';
import { callScreens } from './call-screens.ts';
import { useCompany } from './company.ts';
import { openAs } from './visit.ts';
import { giveVoice, hears, openMicrophones, voiceArgs, type Speaker } from './voice.ts';

const company = useCompany({ platform: 'android', shell: true, softphones: true, people: 30 });
company.browserArgs.push(...voiceArgs);
const browser = useBrowser(company.browserArgs);

async function openPhone(speaker: Speaker) {
  const page = await openAs(company, browser, speaker, { prepare: (fresh) => giveVoice(fresh, speaker) });
  await expect.poll(() => page.evaluate('PSP.isPSPReady()')).toBe(true);
  return page;
}

test('two phones talk through their native stacks; switching off waits for the end of the call', async () => {
  const [ann, bob] = await Promise.all([openPhone('ann'), openPhone('bob')]);
  const screens = callScreens(ann);

  await ann.evaluate(`PSP.makeCall('2002')`);
  await callScreens(bob).ringing.waitFor();
  await expect.poll(() => bob.evaluate('PSP.isActiveCall()')).toBe(true);
  await bob.evaluate('Object.values(PSP.allCalls)[0].answer()');
  await hears(ann, 'bob');
  await hears(bob, 'ann');

  await screens.use(screens.button('Hold'));
  await hears(bob, 'music');
  await ann.evaluate('Object.values(PSP.allCalls)[0].hold(false)');
  await hears(bob, 'ann');
  await screens.use(screens.button('Mute'));
  await hears(bob);

  await ann.evaluate('void PSP.shutdown()');
  await hears(ann, 'bob');
  await bob.evaluate('Object.values(PSP.allCalls)[0].hangup()');
  await screens.gone();
  await expect.poll(() => ann.evaluate('PSP.getStackState() === PSP.PSP_Uninitialized')).toBe(true);
  await expect.poll(() => openMicrophones(ann)).toBe(0);
});
