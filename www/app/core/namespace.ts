import { isDesktopHost } from './bridge/shell.ts';
import { build } from './build.ts';
import { kivo } from './kivo.ts';
import { LOG } from './log.ts';

/** What stands in every place that is switched off. */
export const nullFunc = (..._values: unknown[]): void => {};

/** Fills `{n}` with the n-th value, counted from 0. A placeholder without a value stays as written. */
export function format(text: string, ...values: unknown[]): string {
  return text.replace(/\{(\d+)\}/g, (placeholder, position) => {
    const value = values[Number(position)];
    return value === undefined ? placeholder : String(value);
  });
}

/** Hosts and tests format with `text._qdFmt(...)`; the app's own code calls `format`. */
export function installFormat(): void {
  Object.defineProperty(String.prototype, '_qdFmt', {
    configurable: true,
    value(this: string, ...values: unknown[]): string {
      return format(String(this), ...values);
    },
  });
}

/** Runs a callback so that its failure is reported and its caller goes on. */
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

/** Logs a failure; never raises one itself. */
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

/** Web views tell the place in members of their own, which the stack may lack. */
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

/** The shell calls it when the device's back key is pressed. */
export function _onBack(): void {
  if (kivo.app?.userInputEnabled) kivo.app.onBack();
}

/** A stopwatch for usage metrics; it adds up what lies between its starts and stops, in ms. */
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

/** Usage metrics go nowhere unless a host puts receivers in these places. */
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

/** What the namespace offers whatever the shell. */
export const namespace = {
  ...(Object.fromEntries(metricsSinks.map((name) => [name, nullFunc])) as Record<
    (typeof metricsSinks)[number],
    typeof nullFunc
  >),
  logTimer: LogTimer,

  KEYBOARD_DEFAULT_ACTION: 0,
  /** The web view shrinks above the keyboard. */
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
  /** Fails in debug builds only. */
  assert(condition: unknown, text = ''): void {
    if (!condition && build.debug) throw new Error(`*** Assertion failure: *** ${text}`);
  },
};
