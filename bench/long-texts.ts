import { grantFor } from '../dev/servers/company/cloud.ts';
import { startCompany } from '../dev/servers/start.ts';
import type { Bench } from '../tools/bench.ts';
import { buildChatPage, buildPage } from '../tools/build.ts';

/** 40,000 characters each: emoji, and letters that the typeface would fit to each other. */
const bodies = ['🎉'.repeat(20_000), 'AVATo'.repeat(8000)];

/** A conversation in which somebody has posted ten texts without end. */
const bench: Bench = async ({ openPage }) => {
  await buildPage();
  await buildChatPage();
  const servers = await startCompany({ conversations: true });
  const page = await openPage('www/start/browser.ts');
  try {
    const { names, cloud } = servers.company;
    const [ann, bob] = [grantFor(names.get('ann')!), grantFor(names.get('bob')!)];
    const room = cloud.rooms.stream('Long texts', 'PRIVATE', bob);
    cloud.rooms.join(room, ann.userId, bob);
    for (let count = 0; count < 10; count++) cloud.rooms.post(room, bob, { body: bodies[count % 2]! });
    const config = JSON.stringify({ enableTwemoji: true });
    await page.goto(`http://localhost:${servers.port}/chat.html?${new URLSearchParams({ config })}`);
    await page.getByRole('button', { name: 'Long texts' }).waitFor();
    const took = await page.evaluate(async (conversationId) => {
      const start = performance.now();
      Object.assign(document.querySelector('ferrun-chat')!, { conversationId });
      while (document.querySelectorAll('chat-item').length < 10) await new Promise(requestAnimationFrame);
      await new Promise(requestAnimationFrame);
      return performance.now() - start;
    }, room.record.conversationId);
    return [{ what: 'opening ten texts of 40,000 characters', took, target: 3000 }];
  } finally {
    await page.close();
    await servers.close();
  }
};

export default bench;
