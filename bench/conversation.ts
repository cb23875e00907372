import type { Page } from 'playwright-core';
import { grantFor } from '../dev/servers/company/cloud.ts';
import { startCompany } from '../dev/servers/start.ts';
import type { Bench } from '../tools/bench.ts';
import { buildChatPage, buildPage } from '../tools/build.ts';

/** Scrolls to the top, and gives the time from the older page's answer to the frame that shows it. */
const pageBack = (page: Page) =>
  page.evaluate(async () => {
    const log = document.querySelector('.chat-log')!;
    const before = log.childElementCount;
    performance.clearResourceTimings();
    log.parentElement!.scrollTop = 0;
    while (log.childElementCount === before) await new Promise(requestAnimationFrame);
    const [request] = performance
      .getEntriesByType('resource')
      .filter(({ name }) => name.includes('/messages?'));
    const took = performance.now() - (request as PerformanceResourceTiming).responseEnd;
    await new Promise((resolve) => setTimeout(resolve, 50));
    return took;
  });

/** The time that the main thread works for a line, from Enter to the frame that shows it. */
const send = (page: Page) =>
  page.evaluate(async () => {
    await new Promise(requestAnimationFrame);
    const start = performance.now();
    Object.assign(document.querySelector('ferrun-chat')!, { sendTextInput: 'One more' });
    const handed = performance.now() - start;
    const frame = await new Promise(requestAnimationFrame);
    return handed + performance.now() - frame;
  });

/** The chat library with a stream of 2,000 messages. */
const bench: Bench = async ({ openPage }) => {
  await buildPage();
  await buildChatPage();
  const servers = await startCompany({ conversations: true });
  const page = await openPage('www/start/browser.ts');
  try {
    const { names, cloud } = servers.company;
    const room = cloud.rooms.of(names.get('ann')!.guid).find(({ record }) => record.name === 'Operations')!;
    await page.goto(`http://localhost:${servers.port}/chat.html?open=${room.record.conversationId}`);
    await page.getByText('(#2000)').waitFor();
    const pages: number[] = [];
    while (pages.length < 49) pages.push(await pageBack(page));
    const line = await send(page);
    await page.getByText('onMessageSendSuccess').waitFor();

    const start = performance.now();
    for (let count = 1; count <= 300; count++)
      cloud.rooms.post(room, grantFor(names.get('bob')!), { body: `Burst ${count}` });
    await page.waitForFunction(() =>
      document.querySelector('.chat-entry:last-child')?.textContent?.includes('Burst 300'),
    );
    return [
      { what: 'a conversation’s second page on the screen', took: pages[0]!, target: 100 },
      { what: 'its fiftieth', took: pages.at(-1)!, target: 150 },
      { what: 'a sent line below 2000 messages', took: line, target: 16 },
      { what: '300 messages in a burst below them', took: performance.now() - start, target: 1000 },
    ];
  } finally {
    await page.close();
    await servers.close();
  }
};

export default bench;
