// Records the two seconds of video that the company's people share: `npx tsx tools/clip.ts`.
import { writeFile } from 'node:fs/promises';
import { chromium } from 'playwright-core';
import { findChromium } from './chromium.ts';

const browser = await chromium.launch({ executablePath: findChromium() });
const page = await browser.newPage();
const bytes = await page.evaluate(async () => {
  const canvas = Object.assign(document.createElement('canvas'), { width: 480, height: 270 });
  const context = canvas.getContext('2d')!;
  const recorder = new MediaRecorder(canvas.captureStream(), {
    mimeType: 'video/webm;codecs=vp8',
    videoBitsPerSecond: 120_000,
  });
  const recorded = new Promise<BlobEvent>((resolve) => recorder.addEventListener('dataavailable', resolve));
  recorder.start();
  for (let frame = 0; frame < 50; frame++) {
    context.fillStyle = `hsl(205 70% ${30 + frame * 0.8}%)`;
    context.fillRect(0, 0, 480, 270);
    context.fillStyle = 'gold';
    context.beginPath();
    context.arc(120 + frame * 3, 190 - frame * 2.4, 36, 0, 2 * Math.PI);
    context.fill();
    context.fillStyle = 'seagreen';
    context.fillRect(0, 200, 480, 70);
    await new Promise((resolve) => setTimeout(resolve, 40));
  }
  recorder.stop();
  return [...new Uint8Array(await (await recorded).data.arrayBuffer())];
});
await browser.close();
await writeFile('dev/servers/company/showcase/sunrise.webm', Buffer.from(bytes));
