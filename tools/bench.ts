import { mkdtemp, readdir, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { chromium, type Page } from 'playwright-core';
import { servePage } from '../dev/page-server.ts';
import { buildScript } from './build.ts';
import { ensureChromium } from './chromium.ts';
import { generate } from './generate.ts';

/** A measured value and its limit, both in ms. */
export interface Measurement {
  what: string;
  took: number;
  target: number;
  /** The unit, if the value is no time. */
  unit?: string;
}

interface Stage {
  /** Opens a page in Chromium that runs this module. It has the browser's build record and storage. */
  openPage(module: string, options?: { onDisk?: boolean }): Promise<Page>;
}

/** The default export of a file in bench/. Modules for pages end in `.page.ts`. */
export type Bench = (stage: Stage) => Promise<Measurement[]>;

const scripts = 'dist/dev/bench';
/** The longest time for one file, in ms: twice what the slowest needs. */
const LONGEST = 60 * 60_000;

/** Runs the benches. The command's arguments choose files by name. */
async function run(wanted: string[]): Promise<boolean> {
  const files = (await readdir('bench')).filter(
    (file) => !file.endsWith('.page.ts') && (!wanted.length || wanted.some((word) => file.includes(word))),
  );
  await generate();
  await rm(scripts, { recursive: true, force: true });
  await buildScript({ entry: 'www/start/browser.ts', file: 'start.js' }, scripts);
  const server = await servePage();
  const browser = await chromium.launch({ executablePath: await ensureChromium() });
  const opened: Page[] = [];
  const openPage = async (module: string, { onDisk = false } = {}): Promise<Page> => {
    const file = module.replace(/.*\/|\.page\.ts$/g, '');
    await buildScript({ entry: module, file: `${file}.js` }, scripts);
    const page = await (onDisk ? pageOnDisk() : browser.newPage());
    opened.push(page);
    const tags = ['start', file].map((name) => `<script src="/bench/${name}.js"></script>`).join('');
    await page.route('**/stage', (route) => route.fulfill({ contentType: 'text/html', body: tags }));
    await page.goto(`${server.url}stage`);
    return page;
  };

  try {
    const failed: string[] = [];
    for (const file of files) {
      if (!(await measure(file, { openPage }))) failed.push(file);
      // Closes pages that a failed bench has left open, as they would slow down the next ones.
      await Promise.all(opened.splice(0).map((page) => page.close()));
    }
    console.log(`\n${files.length - failed.length} of ${files.length} benches meet their targets.`);
    if (failed.length) console.log(`Missed or broken: ${failed.join(', ')}`);
    return files.length > 0 && failed.length === 0;
  } finally {
    await browser.close();
    await server.close();
  }
}

/** Prints a file's values, or why it has failed. Answers whether all limits were kept. */
async function measure(file: string, stage: Stage): Promise<boolean> {
  console.log(`\n${file}`);
  try {
    const { default: bench } = (await import(`../bench/${file}`)) as { default: Bench };
    const results = await Promise.race([bench(stage), giveUp()]);
    print(results);
    return results.length > 0 && results.every(isMet);
  } catch (error) {
    console.error(error);
    return false;
  }
}

/** Rejects after the longest time, as a page that never answers would hold up all other files. */
async function giveUp(): Promise<never> {
  await pause(LONGEST, undefined, { ref: false });
  throw new Error(`No end after ${LONGEST / 60_000} minutes`);
}

/**
 * Opens a page whose profile is on the disk. Other profiles are in memory, where large files are many times
 * slower. The profile is deleted with the page.
 */
async function pageOnDisk(): Promise<Page> {
  const profile = await mkdtemp(join(tmpdir(), 'dravix-'));
  const context = await chromium.launchPersistentContext(profile, { executablePath: await ensureChromium() });
  const page = await context.newPage();
  page.once('close', () => void context.close().then(() => rm(profile, { recursive: true, force: true })));
  return page;
}

const isMet = ({ took, target }: Measurement) => took <= target;

function print(results: Measurement[]): void {
  const width = Math.max(...results.map(({ what }) => what.length));
  for (const result of results) {
    const [took, target] = [result.took.toFixed(1), String(result.target)];
    const verdict = isMet(result) ? '' : '  missed';
    console.log(
      `${result.what.padEnd(width)} ${took.padStart(9)} ${(result.unit ?? 'ms').padEnd(2)} of ${target.padStart(5)}${verdict}`,
    );
  }
}

// Arguments with "-" are options for the bench itself.
const words = process.argv.slice(2).filter((word) => !word.startsWith('-'));
process.exit((await run(words)) ? 0 : 1);
