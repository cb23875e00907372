import type { TemplateResult } from 'lit/html.js';
import type { Platform } from '../page-server.ts';

/** A part of what native code does, such as push or the SIP stack. */
export interface Facility {
  /** Its heading in the panel. */
  name: string;
  /** The platforms that have it. By default, all. */
  platforms?: readonly Platform[];
  /** Called before the app's scripts, when the browser's host has made its objects. */
  install(): void;
  /** Draws the state and the controls. Call `shell.changed()` to draw them again. */
  panel?(): TemplateResult;
  /**
   * Mishaps that can be caused on the device, by the text of their buttons: in the panel, and on the company's
   * control page.
   */
  mishaps?(): Record<string, () => void>;
}

/** A call that the app has made to a native object. */
interface Call {
  /** Object and member: "Quendar.setWindowState". */
  name: string;
  args: unknown[];
}

const KEPT_CALLS = 1000;

/** Also on the window as `shell`, for tests. */
export const shell = {
  /** The newest last. */
  calls: [] as Call[],
  /** The arguments of each call of one member. */
  callsOf: (name: string): unknown[][] =>
    shell.calls.filter((call) => call.name === name).map(({ args }) => args),
  /** What the facilities offer to tests, by name. */
  hands: {} as Record<string, object>,
  /** Called at every change. */
  watchers: [] as (() => void)[],
  changed: (): void => shell.watchers.forEach((watcher) => watcher()),
};

/** Adds functions to a native object of the window, which is made if it doesn't exist. Their calls are recorded. */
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

/** Answers in a separate task, as a native part never answers within the call. */
export { answer, page } from '../../www/host/page.ts';
