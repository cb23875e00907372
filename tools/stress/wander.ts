import { setTimeout as pause } from 'node:timers/promises';
import type { Frame, Page } from 'playwright-core';
import { pick, randomRow } from '../../dev/servers/company/random.ts';
import type { Presser, Screen } from './presser/main.page.ts';
import { idOf, type Target } from './presser/targets.ts';

declare const presser: Presser;

interface Options {
  /** Where the app runs: a page, or a frame of it. */
  app: Page | Frame;
  minutes: number;
  /** The same seed presses the same, as far as the screens are the same. */
  seed: number;
  /** What isn't pressed. */
  exits: string[];
  /** Waits for the app, and lets something happen around it. */
  restore(next: () => number): Promise<void>;
  tell(press: string, effects: string[] | undefined): void;
}

/** Presses in a row before the walk begins at the first page again. */
const LONGEST_WALK = 40;
const NEXT_LOOK = 50;

/** Presses at random whatever is there until the time is over. Tells how often. */
export async function wander({ app, minutes, seed, exits, restore, tell }: Options): Promise<number> {
  const next = randomRow(seed);
  const end = performance.now() + minutes * 60_000;
  let presses = 0;
  const mayPress = ({ what }: Target) => !exits.some((exit) => what.includes(exit));
  // A press may reload the page, or end the frame that is asked.
  const ask = <T>(question: () => Promise<T>) => question().catch(() => undefined);
  let screen: Screen | undefined;
  while (performance.now() < end) {
    await restore(next);
    if (presses % LONGEST_WALK === 0) screen = await ask(() => app.evaluate(() => presser.goHome()));
    const open = screen?.targets.filter(mayPress) ?? [];
    presses++;
    if (!open.length) {
      screen = await ask(() => app.evaluate(() => presser.closeLayers()));
      continue;
    }
    const target = pick(next, open);
    const outcome = await ask(() => app.evaluate((what) => presser.press(what), target));
    tell(idOf(target), outcome?.effects);
    screen = outcome;
    // What covers a call counts only after a while.
    while (await ask(() => app.evaluate<boolean>('wayToCall() === "sought"'))) await pause(NEXT_LOOK);
  }
  return presses;
}
