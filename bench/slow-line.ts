import type { Bench } from '../tools/bench.ts';
import { ADDRESS, until, withDesk, type Desk } from '../tools/stress/desk.ts';

/** How long each answer takes, in ms. The app's own work in between is so short that it doesn't count. */
const ANSWER = 3000;

/** Logs in with Enter, and gives how many answers the user waits for one after another. */
async function answersInARow({ page, servers, ann }: Desk): Promise<number> {
  const password = page.getByLabel('Password');
  await password.fill(ann.password);
  const release = servers.troubles.make({ delay: ANSWER });
  const begin = performance.now();
  await password.press('Enter');
  await page.locator('.maindiv').first().waitFor();
  const took = performance.now() - begin;
  release();
  return Math.floor(took / ANSWER);
}

/** Somebody logs in where each answer takes three seconds, on a new device and again later. */
const bench: Bench = () =>
  withDesk({}, async (desk) => {
    const { page, ann } = desk;
    await page.goto(ADDRESS);
    await page.getByRole('button', { name: 'Accept' }).click();
    const name = page.getByLabel('Enter Email or Login ID');
    await name.fill(ann.login);
    await name.press('Enter');
    const first = await answersInARow(desk);
    await until(page, 'MODEL.isLateStartFinished()');
    await page.evaluate('SETTINGS.save()');
    await page.reload();
    const again = await answersInARow(desk);
    return [
      { what: 'a slow line: answers in a row until the first main view', took: first, target: 6, unit: 'x' },
      { what: 'a slow line: answers in a row at a later login', took: again, target: 6, unit: 'x' },
    ];
  });

export default bench;
