import { minBy, uniqBy } from 'es-toolkit';
import type { Page } from 'playwright-core';
import type { Presser, Screen } from './presser/main.page.ts';
import { idOf, type Target } from './presser/targets.ts';

declare const presser: Presser;

export interface Crawl {
  presses: number;
  /** Presses without any effect, and texts that nobody should see. */
  dead: string[];
  texts: string[];
  /** What couldn't be pressed, and why. */
  leftOut: string[];
}

interface Options {
  page: Page;
  minutes: number;
  /** The texts of buttons that lead out of the app. */
  exits: string[];
  /** Waits for the app, starts again what should always be there, such as a call, and ends everything else. */
  restore(): Promise<void>;
  /** Called for each press with its effects, and for faults. */
  tell(press: string, effects: string[] | undefined): void;
}

/** What is known of one kind of target. */
interface Kind {
  target: Target;
  /**
   * The press that has first brought it up, and how many presses came before that. Undefined if it is on the
   * first page.
   */
  by?: Target;
  depth: number;
  /** The press that has last brought it up, and all presses since the first page until then. */
  latest?: Target;
  trail: Target[];
  tries: number;
}

const TRIES = 2;
const MOST_WAYS = 4;
const LONGEST_TRAIL = 25;
const ENDS = /close|back|cancel|done|dismiss|end\b|decline|ignore|ok\b|yes/i;
/** Pressed late, as others may need what is then gone. */
const LOSES = /delete|remove|leave|clear|hide/i;

const isPlain = ({ act }: Target) => act === 'tap' || act === 'type';
/** The order: plain presses first, and last what ends a page, a menu or an item. */
const rank = (target: Target) => (ENDS.test(target.what) ? 2 : isPlain(target) ? 0 : 1);

/** Presses one target of each kind, wherever that leads, until there is nothing new. */
export async function crawl({ page, minutes, exits, restore, tell }: Options): Promise<Crawl> {
  const end = performance.now() + minutes * 60_000;
  const kinds = new Map<string, Kind>();
  const waiting = new Map<string, Kind>();
  /** The kinds that couldn't be found again, and why. */
  const lost = new Map<string, string>();
  /** Targets that lead out of the app. They are pressed at the very end. */
  const doors = new Map<string, Kind>();
  const result: Crawl = { presses: 0, dead: [], texts: [], leftOut: [] };
  let screen: Screen = { targets: [], wrong: [] };
  /** The last press that has changed the screen. */
  let changedBy: Target | undefined;
  let trail: Target[] = [];

  /** Remembers the press that has brought up each kind: the first one, or the one with the fewest presses before it. */
  const show = (next: Screen, cause = changedBy, isNew = true): void => {
    const before = new Set(screen.targets.map(idOf));
    screen = next;
    const wrong = next.wrong.filter((text) => !result.texts.includes(text));
    if (wrong.length) tell('what no screen may show', wrong);
    result.texts.push(...wrong);
    const depth = cause ? kinds.get(idOf(cause))!.depth + 1 : 0;
    for (const target of next.targets) {
      const id = idOf(target);
      const kind = kinds.get(id);
      if (!kind) {
        const found = { target, by: cause, depth, latest: cause, trail, tries: 0 };
        kinds.set(id, found);
        (exits.some((exit) => target.what.includes(exit)) ? doors : waiting).set(id, found);
      } else if (isNew && !before.has(id) && (!cause || isPlain(cause))) {
        Object.assign(kind, { latest: cause, trail });
        if (depth < kind.depth) Object.assign(kind, { by: cause, depth });
      }
    }
  };

  /** Asks the page. Undefined if a press is just reloading it. */
  const inPage = async <T>(ask: () => Promise<T>): Promise<T | undefined> => {
    try {
      return await ask();
    } catch (error) {
      if (!/context|navigat|presser/i.test(String(error))) throw error;
      return undefined;
    }
  };

  const closeLayers = async (): Promise<void> => {
    await restore();
    const next = await inPage(() => page.evaluate(() => presser.closeLayers()));
    if (next) show(next, changedBy, false);
  };
  const goHome = async (): Promise<void> => {
    await restore();
    const next = await inPage(() => page.evaluate(() => presser.goHome()));
    changedBy = undefined;
    trail = [];
    if (next) show(next);
  };

  /** Presses the target and gives the effects; undefined if it wasn't there. */
  const press = async (target: Target): Promise<string[] | undefined> => {
    const outcome = await inPage(() => page.evaluate((what) => presser.press(what), target));
    const effects = outcome ? outcome.effects : ['loads the page anew'];
    tell(idOf(target), effects);
    const isChange = effects?.some((effect) => effect !== 'is chosen already');
    if (isChange && isPlain(target)) changedBy = target;
    if (isChange) trail = [...trail, target].slice(-LONGEST_TRAIL);
    const areas = new Set(screen.targets.map(({ area }) => area));
    const opens = outcome?.targets.some(({ area }) => !areas.has(area));
    // If a long press or a right click opens nothing, the change is a late effect of an earlier press.
    const isCause = isChange && (isPlain(target) || target.act === 'hover' || opens);
    if (outcome) show(outcome, isCause ? target : changedBy);
    else await goHome();
    return effects;
  };

  const roadTo = (last: Target | undefined): Target[] => {
    const road: Target[] = [];
    for (let step = last; step && !road.includes(step); step = kinds.get(idOf(step))!.by) road.unshift(step);
    return road;
  };

  /**
   * Repeats the presses that have led to this kind, from here or from the first page, until one of the wanted
   * ones appears.
   */
  const seek = async (kind: Kind, wanted: { has(id: string): boolean }): Promise<boolean> => {
    const { target, by, latest, trail: lately } = kind;
    const isWanted = () => screen.targets.some((each) => wanted.has(idOf(each)));
    const onPage = [...kinds].filter(([, each]) => each.target.area === target.area);
    const siblings = onPage.filter(([, each]) => each.by === by && each.latest === latest);
    const others = [latest, ...onPage.map(([, each]) => each.by)];
    const roads = uniqBy([by, ...others], (last) => last && idOf(last)).slice(0, MOST_WAYS);
    const ways: { start: typeof goHome; last?: Target; road: Target[]; isWhole?: true }[] = [
      { start: closeLayers, last: by, road: roadTo(by) },
      ...roads.map((last) => ({ start: goHome, last, road: roadTo(last) })),
      // No press is left out here, as what was typed or chosen on the way may be necessary.
      { start: goHome, last: latest, road: lately, isWhole: true },
    ];
    for (const { start, last, road, isWhole } of ways) {
      await start();
      for (let at = -1; !isWanted();) {
        const here = new Set(screen.targets.map(idOf));
        const isHere = (step: Target, index: number) => index > at && here.has(idOf(step));
        at = isWhole ? road.findIndex(isHere) : road.findLastIndex(isHere);
        if (at < 0 || (!(await press(road[at]!))?.length && !isWhole)) break;
      }
      if (!isWanted()) continue;
      for (const [, each] of siblings) each.by = last;
      return true;
    }
    const road = roadTo(by).map(({ what }) => what);
    const reason = `not there after ${['the start', ...road].join(', ')}`;
    for (const [id] of siblings) if (wanted.has(id)) lost.set(id, reason);
    return false;
  };

  await goHome();
  for (let isFresh = false; waiting.size && performance.now() < end;) {
    const open = [...waiting].filter(([id]) => !lost.has(id));
    if (!open.length) {
      if (isFresh) break;
      // After a reload, which takes long, all of them get a second chance.
      await page.reload();
      isFresh = true;
      lost.clear();
      continue;
    }
    const harmless = open.filter(([, { target }]) => !LOSES.test(target.what));
    const next = new Map(harmless.length ? harmless : open);
    const wanted = () => screen.targets.filter((each) => next.has(idOf(each)));
    const target = minBy(wanted(), rank);
    if (!target) {
      await seek([...next.values()][0]!, next);
      continue;
    }
    const id = idOf(target);
    const kind = kinds.get(id)!;
    const effects = await press(target);
    kind.tries++;
    // Hovering and long presses may have no effect.
    const isDead = effects?.length === 0 && target.act === 'tap';
    if ((isDead || !effects) && kind.tries < TRIES) continue;
    if (!effects) {
      lost.set(id, 'gone or covered when its turn came');
      continue;
    }
    waiting.delete(id);
    result.presses++;
    if (isDead) result.dead.push(id);
  }
  for (const id of waiting.keys()) result.leftOut.push(`${id} (${lost.get(id) ?? 'time ran out'})`);

  for (const [id, door] of doors) {
    if (!(await seek(door, new Set([id])))) {
      result.leftOut.push(`${id} (${lost.get(id)})`);
      continue;
    }
    // No exit is confirmed if it asks. If it doesn't ask, the page ends.
    const outcome = await page.evaluate((what) => presser.press(what), door.target).catch(() => null);
    if (!outcome) break;
    tell(id, outcome.effects);
    if (!outcome.effects?.length) result.dead.push(id);
    else if (!outcome.effects.some((effect) => effect.startsWith('says '))) break;
  }
  return result;
}
