/*
 * Runs the chat page in a real browser against local servers and sends the heaviest things a user
 * can: ten files, a full voice note and a large photo. The steps build on each other in one
 * conversation: keys are typed while the files go up, memory is compared before and after them,
 * and the photo must have arrived before it is opened and zoomed. Timing happens inside the page,
 * so the trips between the bench and the browser don't count.
 */
import { chromium, type Page } from 'playwright-core';
import { grantFor } from '../dev/servers/company/cloud.ts';
import { streamOf } from '../dev/servers/company/help-desk/index.ts';
import { startCompany } from '../dev/servers/start.ts';
import type { Bench } from '../tools/bench.ts';
import { buildChatPage, buildPage } from '../tools/build.ts';
import { ensureChromium } from '../tools/chromium.ts';

const megabyte = 1_000_000;

/** The time from choosing ten files of the largest size to the frame that shows their tiles. */
const chooseTen = (page: Page) =>
  page.locator('.chat-composer input[type=file]').evaluate(async (chooser: HTMLInputElement, size) => {
    // A script can't construct a FileList, but it can take one from a DataTransfer.
    const chosen = new DataTransfer();
    for (let number = 0; number < 10; number++)
      chosen.items.add(new File([new Uint8Array(size)], `${number}.zip`));
    chooser.files = chosen.files;
    // The 100 MB are already allocated here, so only the page's own work is timed.
    const start = performance.now();
    // Setting the files from a script fires no event, so the page has to be told.
    chooser.dispatchEvent(new Event('change'));
    await new Promise(requestAnimationFrame);
    return performance.now() - start;
  }, 10 * megabyte);

/** How long the main thread works for the slowest of twenty keystrokes. */
const type = (page: Page) =>
  page.evaluate(async () => {
    let slowest = 0;
    for (let key = 0; key < 20; key++) {
      await new Promise(requestAnimationFrame);
      const start = performance.now();
      document.execCommand('insertText', false, 'a');
      // Asking for a box forces the layout at once, which brings its cost into the measured time.
      document.body.getBoundingClientRect();
      slowest = Math.max(slowest, performance.now() - start);
    }
    return slowest;
  });

/** The page's memory in megabytes: the objects of its scripts, and the bytes of their buffers. */
async function memory(page: Page): Promise<number> {
  const devtools = await page.context().newCDPSession(page);
  // Without this, garbage that is still waiting to be collected would count as memory in use.
  await devtools.send('HeapProfiler.collectGarbage');
  const { usedSize, backingStorageSize } = await devtools.send('Runtime.getHeapUsage');
  return (usedSize + backingStorageSize) / megabyte;
}

/** Records until the limit of one minute, and gives the time from then until the recording can be played. */
async function recordMinute(page: Page): Promise<number> {
  await page.getByRole('button', { name: 'Record a voice note' }).click();
  return page.locator('ferrun-chat').evaluate(async (chat) => {
    // The click has already started the recording, but it runs for a minute, so the listener is
    // there well before the end.
    await new Promise((resolve) => chat.addEventListener('onRecordEnd', resolve));
    const start = performance.now();
    // Looks once per frame, so the result is exact to about a frame.
    while (!chat.querySelector('.composer-length')?.textContent?.startsWith('01:'))
      await new Promise(requestAnimationFrame);
    return performance.now() - start;
  });
}

const choosePhoto = (page: Page) =>
  page.locator('.chat-composer input[type=file]').evaluate(async (chooser: HTMLInputElement) => {
    // 6000 by 4000 pixels are the 24 megapixels named in the results.
    const canvas = new OffscreenCanvas(6000, 4000);
    canvas.getContext('2d')!.fillRect(1000, 1000, 3000, 2000);
    const chosen = new DataTransfer();
    chosen.items.add(new File([await canvas.convertToBlob({ type: 'image/jpeg' })], 'Photo.jpg'));
    chooser.files = chosen.files;
    chooser.dispatchEvent(new Event('change'));
  });

/** The mean time of a frame while zooming in and out. */
const zoom = (page: Page) =>
  page.locator('.viewer-stage').evaluate(async (stage) => {
    // The first decoding of the photo would otherwise fall into the first frames of zooming.
    await stage.querySelector('img')!.decode();
    const [start, frames] = [performance.now(), 120];
    for (let frame = 0; frame < frames; frame++) {
      // Ten steps in, then ten out, six times over in 120 frames, so the zoom never runs far to
      // one side.
      stage.dispatchEvent(new WheelEvent('wheel', { deltaY: frame % 20 < 10 ? -1 : 1 }));
      await new Promise(requestAnimationFrame);
    }
    return (performance.now() - start) / frames;
  });

/** The largest files, the longest voice note and a large photo in a conversation. */
const bench: Bench = async () => {
  await buildPage();
  await buildChatPage();
  const servers = await startCompany();
  // Gives the browser an artificial microphone, so that recording works on machines without one.
  // The permission below spares the prompt.
  const args = ['--use-fake-device-for-media-stream'];
  const browser = await chromium.launch({ executablePath: await ensureChromium(), args });
  try {
    const { names, cloud } = servers.company;
    const room = streamOf(cloud, 'Files', [grantFor(names.get('ann')!)]);
    const page = await browser.newPage({ permissions: ['microphone'] });
    const query = new URLSearchParams({
      open: room.record.conversationId,
      config: JSON.stringify({ maxRecordingTime: 60_000 }),
    });
    const send = () => page.getByRole('button', { name: 'Send', exact: true }).click();
    // Matches a part of the page's text. As the closing quote is missing, the beginning of a name
    // is enough, as with the voice note.
    const arrival = (name: string) => page.getByText(`onUploadEnd "${name}`).waitFor();
    await page.goto(`http://localhost:${servers.port}/chat.html?${query}`);
    await page.getByText('onConversationFirstFetch').waitFor();

    const before = await memory(page);
    const tiles = await chooseTen(page);
    await send();
    // Must follow the sending directly, as it is meant to type while the files are still going up.
    const key = await type(page);
    await arrival('9.zip');
    // The files hold 100 MB together, so a page that held on to them would be far above the target
    // of 5.
    const kept = (await memory(page)) - before;

    const ready = await recordMinute(page);
    await send();
    await arrival('voicenote');
    // A Map keeps the order of insertion, so the last file is the voice note, as long as this is
    // read before the photo is sent.
    const size = [...room.files.values()].at(-1)!.bytes.length / megabyte;

    await choosePhoto(page);
    await send();
    await page.locator('img[data-image-name]').waitFor();
    // Until then, a press would go to what lay there before.
    await page.locator('[data-moved]').waitFor({ state: 'detached' });
    await page.locator('img[data-image-name]').click();
    return [
      { what: 'ten files of 10 MB have their tiles', took: tiles, target: 200 },
      { what: 'the slowest key while they go up', took: key, target: 16 },
      { what: 'memory kept afterwards', took: kept, target: 5, unit: 'MB' },
      { what: 'a minute’s voice note can be played', took: ready, target: 300 },
      { what: 'its size', took: size, target: 6, unit: 'MB' },
      { what: 'a frame of zooming 24 megapixels', took: await zoom(page), target: 18 },
    ];
  } finally {
    await browser.close();
    await servers.close();
  }
};

export default bench;
