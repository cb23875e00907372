import type { Page } from 'playwright-core';
import { grantFor } from '../dev/servers/company/cloud.ts';
import { startCompany } from '../dev/servers/start.ts';
import type { Bench } from '../tools/bench.ts';
import { buildChatPage, buildPage } from '../tools/build.ts';
import { quickest } from '../tools/meter.ts';

/** Scrolls to the top, and gives the time from the older page's answer to the frame that shows it. */
const pageBack = (page: Page) =>
  page.evaluate(async () => {
    const log = document.querySelector('.chat-log')!;
    const before = log.childElementCount;
    log.parentElement!.scrollTop = 0;
    const limit = performance.now() + 10_000;
    while (log.childElementCount === before) {
      if (performance.now() > limit) throw new Error('The reader at the top gets no older messages');
      await new Promise(requestAnimationFrame);
    }
    const request = performance
      .getEntriesByType('resource')
      .findLast(({ name }) => name.includes('/messages?'));
    const took = performance.now() - (request as PerformanceResourceTiming).responseEnd;
    await new Promise((resolve) => setTimeout(resolve, 50));
    return took;
  });

/** How long the main thread works for a line, from Enter to the frame that shows it. */
const send = (page: Page) =>
  page.evaluate(async () => {
    await new Promise(requestAnimationFrame);
    const start = performance.now();
    Object.assign(document.querySelector('ferrun-chat')!, { sendTextInput: 'One more' });
    const handed = performance.now() - start;
    const frame = await new Promise(requestAnimationFrame);
    return handed + performance.now() - frame;
  });

/**
 * How long the main thread works, with layout, for a key in the focused element. Without a key, for opening the
 * emoji picker.
 */
const work = (page: Page, key?: string) =>
  page.evaluate(async (data) => {
    await new Promise(requestAnimationFrame);
    const start = performance.now();
    if (data) {
      document.activeElement!.dispatchEvent(new InputEvent('beforeinput', { inputType: 'insertText', data }));
      document.execCommand('insertText', false, data);
    } else document.querySelector<HTMLElement>('.chat-composer [aria-haspopup]')!.click();
    // Waits for the elements, which draw themselves in microtasks.
    for (let turn = 0; turn < 20; turn++) await Promise.resolve();
    document.body.getBoundingClientRect();
    return performance.now() - start;
  }, key);

async function compose(page: Page, mention: string) {
  const setTextInput = `${mention} ${'some word '.repeat(76)}`.repeat(50);
  await page
    .locator('ferrun-chat')
    .evaluate((chat, inputs) => void Object.assign(chat, inputs), { setTextInput });
  await work(page, 'a');
  const [key, picker] = [await work(page, 'b'), await work(page)];
  // A hand needs this long from the mouse to the keyboard.
  await page.waitForTimeout(200);
  return { key, picker, search: await work(page, 's') };
}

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
    await page.evaluate(() => performance.setResourceTimingBufferSize(10_000));
    const pages: number[] = [];
    // Until the oldest message is there: one move may load two pages, so counting them is no use.
    const oldest = page.locator('.chat-entry:first-child', { hasText: '(#1)' });
    while (!(await oldest.count())) pages.push(await pageBack(page));
    const line = await quickest(() => send(page), 10);
    await page.getByText('onMessageSendSuccess').nth(9).waitFor();
    const writing = await compose(page, `@${names.get('bob')!.guid}`);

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
      { what: 'a key after 40,000 characters with 50 mentions', took: writing.key, target: 16 },
      { what: 'the emoji picker’s first opening', took: writing.picker, target: 100 },
      { what: 'the first key in its search', took: writing.search, target: 16 },
      { what: '300 messages in a burst below them', took: performance.now() - start, target: 1000 },
    ];
  } finally {
    await page.close();
    await servers.close();
  }
};

export default bench;
