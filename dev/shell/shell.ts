import type { TemplateResult } from 'lit/html.js';
import type { Platform } from '../page-server.ts';

/** One thing that the native parts do, such as push or the SIP stack. */
export interface Facility {
  /** Its heading in the panel. */
  name: string;
  /** Where it exists; everywhere, when left out. */
  platforms?: readonly Platform[];
  /** Runs before the app's scripts, after the browser host has made its objects. */
  install(): void;
  /** What it shows and lets a developer do. Call `shell.changed()` to have it drawn anew. */
  panel?(): TemplateResult;
  /** What can befall the device, by the text of its button: in the panel, and on the company's control page. */
  mishaps?(): Record<string, () => void>;
}

/** What the app asked of a native object. */
interface Call {
  /** Object and member: "Quendar.setWindowState". */
  name: string;
  args: unknown[];
}

const KEPT_CALLS = 1000;

/** Stands on the window as `shell`, for journeys. */
export const shell = {
  /** The newest last. */
  calls: [] as Call[],
  /** The arguments of each call of one member. */
  callsOf: (name: string): unknown[][] =>
    shell.calls.filter((call) => call.name === name).map(({ args }) => args),
  /** What facilities let journeys do and see, each under a name of its own. */
  hands: {} as Record<string, object>,
  /** They hear of every change. */
  watchers: [] as (() => void)[],
  changed: (): void => shell.watchers.forEach((watcher) => watcher()),
};

/** Puts members on a native object of the window, made if need be. Their calls go on the record. */
export function provide(objectName: string, members: object): void {
  const object = ((globalThis as unknown as Record<string, Record<string, unknown>>)[objectName] ??= {});
  for (const [name, member] of Object.entries(members)) {
    object[name] = typeof member === 'function' ? recorded(`${objectName}.${name}`, member) : member;
  }
}

function recorded(name: string, member: Function) {
  return function (this: unknown, ...args: unknown[]): unknown {
    if (shell.calls.push({ name, args }) > KEPT_CALLS) shell.calls.shift();
    shell.changed();
    return Reflect.apply(member, this, args);
  };
}

/** A native part never answers inside the call that asked. */
export { answer, page } from '../../www/host/page.ts';
