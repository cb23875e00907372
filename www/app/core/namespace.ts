import { isDesktopHost } from './bridge/shell.ts';
import { build } from './build.ts';
import { kivo } from './kivo.ts';
import { LOG } from './log.ts';

/** Does nothing. Stands in for operations that are switched off, and handles rejections that may be ignored. */
export const nullFunc = (..._values: unknown[]): void => {};

/**
 * Replaces each `{n}` by the n-th value, counted from 0. Without a value, the placeholder stays. Language files of other
 * releases lack texts: such a one is empty.
 */
export function format(text: string | undefined, ...values: unknown[]): string {
  return (text ?? '').replace(/\{(\d+)\}/g, (placeholder, position) => {
    const value = values[Number(position)];
    return value === undefined ? placeholder : String(value);
  });
}

/** Adds `text._qdFmt(...)` for hosts and tests. The app's own code calls `format`. */
export function installFormat(): void {
  Object.defineProperty(String.prototype, '_qdFmt', {
    configurable: true,
    value(this: string, ...values: unknown[]): string {
      return format(String(this), ...values);
    },
  });
}

/** Calls a function. If it throws, the error is reported and the caller goes on. */
export function tryCall<Values extends unknown[]>(
  operation: (...values: Values) => unknown,
  ...values: Values
): void {
  try {
    operation(...values);
  } catch (error) {
    reportException(error);
  }
}

/** Logs an error. Never throws itself. */
export function reportException(error?: unknown): void {
  try {
    const text = error ? describe(error) : '';
    if (error) LOG.trace(error);
    if (isDesktopHost()) {
      console.log(
        error ? `\n******\n Uncaught exception: ${text}\n******\n` : '****** Uncaught exception ********',
      );
    }
    LOG.e('App', text);
  } catch (failure) {
    console.error(failure, error);
  }
}

/** Some web views give an error's place in these members, while the stack may lack it. */
interface ScriptError {
  message?: string;
  line?: number;
  expressionBeginOffset?: number;
  stack?: string;
}

function describe(error: unknown): string {
  if (typeof error !== 'object' || error === null) return String(error);
  const { message, line, expressionBeginOffset, stack } = error as ScriptError;
  let text = message ?? String(error);
  if (line !== undefined) text += ` Line: ${line}`;
  if (expressionBeginOffset !== undefined) text += ` Offset: ${expressionBeginOffset}`;
  if (stack) text += `\n${stack}`;
  return text;
}

/** Called by the shell when the device's back key is pressed. */
export function _onBack(): void {
  if (kivo.app?.userInputEnabled) kivo.app.onBack();
}

/** A stopwatch for usage metrics. It adds up the time between its starts and stops, in ms. */
export class LogTimer {
  readonly displaySecs: unknown;
  startMillis = 0;
  durationMillis = 0;

  constructor(displaySecs?: unknown) {
    this.displaySecs = displaySecs;
  }

  start(): this {
    this.startMillis = Date.now();
    return this;
  }

  stop(): this {
    if (this.startMillis) this.durationMillis += Date.now() - this.startMillis;
    this.startMillis = 0;
    return this;
  }

  log(id: unknown, extra?: unknown): this {
    kivo.logCounter(id, this.durationMillis, extra);
    return this;
  }
}

/** The receivers of usage metrics. They do nothing unless a host replaces them. */
const metricsSinks = [
  'logCustomAnalytic',
  'logDynChoice',
  'logLocation',
  'logActivity',
  'logInit',
  'logStartSession',
  'logEndSession',
  'logUser',
  'logCheckpoint',
  'logCounter',
  'logChoice',
  'logCheckpointString',
  'logCounterString',
  'logChoiceString',
  'logChoiceValueString',
  'logException',
  'logEvent',
  'logNotifyObject',
  'logNotifyCampaigns',
  'logObjectsOfType',
  'registerTiqObjectUpdateCallback',
  'logAppStateEvent',
  '_tiqObjectUpdateCallback',
] as const;

/** The part of the namespace that doesn't depend on the shell. */
export const namespace = {
  ...(Object.fromEntries(metricsSinks.map((name) => [name, nullFunc])) as Record<
    (typeof metricsSinks)[number],
    typeof nullFunc
  >),
  logTimer: LogTimer,

  KEYBOARD_DEFAULT_ACTION: 0,
  /** The web view becomes smaller, so that it ends above the keyboard. */
  KEYBOARD_RESIZES: 1,
  /** The web view moves up. */
  KEYBOARD_PANS: 2,
  KEYBOARD_NO_ACTION: 3,

  logMessage(text: string): void {
    console.log(text);
  },
  alert(text: string, callback?: (button: number) => void): void {
    window.alert(text);
    callback?.(0);
  },
  confirm(text: string, callback?: (accepted: boolean) => void): void {
    const accepted = window.confirm(text);
    callback?.(accepted);
  },
  /** Throws in debug builds only. */
  assert(condition: unknown, text = ''): void {
    if (!condition && build.debug) throw new Error(`*** Assertion failure: *** ${text}`);
  },
};
