import type { Bench, Measurement } from '../tools/bench.ts';
import type { stage as Stage } from './messages.page.ts';

declare const stage: typeof Stage;

/** Texts of 32 KB each that are slow for careless patterns. */
const longBodies = {
  prose: 'Some words, then a.example and 🎉. '.repeat(900),
  'one word': 'a'.repeat(32_000),
  'half a link to a map': 'googlemaps'.repeat(3200),
  'at signs': '@a'.repeat(16_000),
  'words of dots': `${'a.'.repeat(1000)} `.repeat(16),
};

/**
 * In ms. The list measures a new page before showing it, so all forty messages are laid out at once. Neither
 * `content-visibility` nor lighter icons would save any of that.
 */
const PAGE = 80;
/** In ms. A third is for the layout of 900 links and 900 pictures of emoji, which are all visible. */
const PROSE = 80;

/** Draws the messages of a cloud conversation. */
const bench: Bench = async ({ openPage }) => {
  const page = await openPage('bench/messages.page.ts');

  const results: Measurement[] = [
    { what: 'messages: a page of 40', took: await page.evaluate(() => stage.page()), target: PAGE },
  ];
  for (const [kind, body] of Object.entries(longBodies))
    results.push({
      what: `messages: a body of 32 KB, ${kind}`,
      took: await page.evaluate((text) => stage.longBody(text), body),
      target: kind === 'prose' ? PROSE : 50,
    });
  for (const [change, took] of Object.entries<number>(await page.evaluate(() => stage.among2000())))
    results.push({ what: `2000 messages, 500 members: ${change}`, took, target: 16 });
  results.push({
    what: 'the waveform of five minutes',
    took: await page.evaluate(() => stage.waveform()),
    target: 50,
  });
  await page.close();
  return results;
};

export default bench;
