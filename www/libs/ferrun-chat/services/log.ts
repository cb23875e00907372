import { Subject } from 'rxjs';
import { hideSecrets, redact } from '../../../app/core/redact.ts';

export interface ChatLogRecord {
  logMessage: string;
  logParameters?: unknown[];
}

export interface ChatErrorReport {
  exceptionLogEvent: ChatLogRecord;
  /** What the user reads in the banner. */
  errorMessage?: string | undefined;
}

const keptErrors = 10;
const deepest = 4;
const hidden = () => '***';

/** Writes to the console, and by way of the elements' outputs to the host's log. */
class ChatLoggingService {
  readonly infoSubject$ = new Subject<ChatLogRecord>();
  readonly errorSubject$ = new Subject<ChatLogRecord>();
  /** Oldest first. */
  recentErrors: ChatLogRecord[] = [];
  isDebug = false;

  info(logMessage: string, ...parameters: unknown[]): void {
    const record = recordOf(logMessage, parameters);
    this.infoSubject$.next(record);
    console.info(record.logMessage, ...record.logParameters);
  }

  error(logMessage: string, ...parameters: unknown[]): void {
    const record = recordOf(logMessage, parameters);
    this.recentErrors = [...this.recentErrors, record].slice(-keptErrors);
    this.errorSubject$.next(record);
    console.error(record.logMessage, ...record.logParameters);
  }

  debug(logMessage: string, ...parameters: unknown[]): void {
    if (this.isDebug) this.info(logMessage, ...parameters);
  }

  /** A handler for `catch` that logs the failure behind the given values, and lets the work go on. */
  failure(logMessage: string, ...parameters: unknown[]): (error: unknown) => undefined {
    return (error) => void this.error(logMessage, ...parameters, error);
  }
}

export const log = new ChatLoggingService();

const recordOf = (logMessage: string, parameters: unknown[]) => ({
  logMessage,
  logParameters: parameters.map((parameter) => shown(parameter)),
});

/** A copy of a value for the log, without secrets, headers, and what people wrote. */
function shown(value: unknown, depth = 0): unknown {
  if (typeof value === 'string') return hideSecrets(value, hidden);
  if (!value || typeof value !== 'object' || value instanceof Date) return value;
  if (value instanceof Error) return hideSecrets(String(value), hidden);
  if (depth === deepest) return '…';
  if (Array.isArray(value)) return value.map((item) => shown(item, depth + 1));
  const isPrivate = (name: string, member: unknown) =>
    name === 'headers' || (['body', 'fallbackText'].includes(name) && typeof member === 'string');
  return Object.fromEntries(
    Object.entries(value)
      .filter(([name, member]) => !isPrivate(name, member))
      .map(([name, member]) => [name, shown(redact(name, member, hidden), depth + 1)]),
  );
}
