import { minBy } from 'es-toolkit';
import type { Page } from 'playwright-core';
import type { Outcome, Presser, Screen } from './presser/main.page.ts';
import { idOf, type Target } from './presser/targets.ts';

declare const presser: Presser;

export interface Crawl {
  presses: number;
  /** Presses that changed nothing, and texts that nobody should see. */
  dead: string[];
  texts: string[];
  /** What couldn't be pressed: it was gone, covered, or time ran out. */
  leftOut: string[];
}

interface Options {
  page: Page;
  minutes: number;
  /** Texts of buttons that lead out of the app. */
  exits: string[];
  /** Waits for the app, brings back what should always be there, such as a call, and ends the rest. */
  restore(): Promise<void>;
}

const TRIES = 2;
const ENDS = /close|back|cancel|done|dismiss|delete|remove|leave|end\b|clear|decline|ignore|ok\b|yes/i;

/** What ends a page, a menu or a thing comes last, and plain presses first. */
const rank = ({ what, act }: Target) => (ENDS.test(what) ? 2 : act === 'tap' || act === 'type' ? 0 : 1);

/** Presses each kind of thing once, wherever that leads, until nothing new is left. */
export async function crawl({ page, minutes, exits, restore }: Options): Promise<Crawl> {
  const end = performance.now() + minutes * 60_000;
  const tries = new Map<string, number>();
  const failures = new Map<string, number>();
  const waiting = new Map<string, Target>();
  /** The press that first led to each area. */
  const ways = new Map<string, Target | undefined>();
  /** What leads out of the app comes last of all. */
  const doors = new Map<string, Target>();
  const result: Crawl = { presses: 0, dead: [], texts: [], leftOut: [] };

  const learn = ({ targets, wrong }: Screen, by?: Target): void => {
    result.texts.push(...wrong.filter((text) => !result.texts.includes(text)));
    for (const target of targets) {
      if (!ways.has(target.area)) ways.set(target.area, by);
      const id = idOf(target);
      if (tries.has(id)) continue;
      tries.set(id, 0);
      (exits.some((exit) => target.what.includes(exit)) ? doors : waiting).set(id, target);
    }
  };

  /** A press may load the page anew. */
  const inPage = async <T>(ask: () => Promise<T>): Promise<T | undefined> => {
    try {
      return await ask();
    } catch (error) {
      if (!/context|navigat|presser/i.test(String(error))) throw error;
      return undefined;
    }
  };

  const goHome = async (): Promise<Screen> => {
    await restore();
    const screen = (await inPage(() => page.evaluate(() => presser.goHome()))) ?? { targets: [], wrong: [] };
    learn(screen);
    return screen;
  };

  const press = async (target: Target): Promise<Outcome> => {
    const outcome = await inPage(() => page.evaluate((what) => presser.press(what), target));
    if (outcome) learn(outcome, target);
    return outcome ?? { ...(await goHome()), effects: ['loads the page anew'] };
  };

  /** Along the presses that led there first. */
  const goTo = async (area: string): Promise<Screen> => {
    const road: Target[] = [];
    for (let by = ways.get(area); by && road.length < 12; by = ways.get(by.area)) road.unshift(by);
    let screen = await goHome();
    const isThere = () => screen.targets.some((target) => target.area === area);
    for (const step of road) if (!isThere()) screen = await press(step);
    return screen;
  };

  const giveUp = (area: string): void => {
    for (const [id, target] of waiting) {
      if (target.area !== area) continue;
      waiting.delete(id);
      result.leftOut.push(id);
    }
  };

  let screen = await goHome();
  while (waiting.size && performance.now() < end) {
    const here = screen.targets.filter((target) => waiting.has(idOf(target)));
    const target = minBy(here, rank);
    if (!target) {
      const { area } = [...waiting.values()][0]!;
      // The dear way back to a known state.
      if (failures.has(area)) await page.reload();
      screen = await goTo(area);
      if (screen.targets.some((each) => waiting.has(idOf(each)))) continue;
      failures.set(area, (failures.get(area) ?? 0) + 1);
      if (failures.get(area)! >= TRIES) giveUp(area);
      continue;
    }
    const id = idOf(target);
    const outcome = await press(target);
    screen = outcome;
    tries.set(id, tries.get(id)! + 1);
    // Nobody expects anything of a pointer that passes, or of a long press.
    const isDead = outcome.effects?.length === 0 && target.act === 'tap';
    if ((isDead || !outcome.effects) && tries.get(id)! < TRIES) continue;
    waiting.delete(id);
    if (outcome.effects) result.presses++;
    else result.leftOut.push(id);
    if (isDead) result.dead.push(id);
  }
  result.leftOut.push(...waiting.keys());
  for (const [id, door] of doors) {
    await goTo(door.area);
    // None confirms its question. One that asks none ends the page.
    const outcome = await page.evaluate((what) => presser.press(what), door).catch(() => null);
    if (!outcome) break;
    if (!outcome.effects) result.leftOut.push(id);
    else if (!outcome.effects.length) result.dead.push(id);
  }
  return result;
}
