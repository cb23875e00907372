import { Subject } from 'rxjs';
import { logPrefix } from './model/constants.ts';
import type { LogRecord } from './model/records.ts';

const keptErrors = 10;

/** Collects the component's log records. The indicator passes them to the host. */
class LoggingService {
  readonly recentErrors: LogRecord[] = [];
  readonly infoSubject$ = new Subject<LogRecord>();
  readonly errorSubject$ = new Subject<LogRecord>();

  info(logMessage: string, ...logParameters: unknown[]): void {
    this.infoSubject$.next(recordOf(logMessage, logParameters));
    if (logParameters.length) console.info(logPrefix, logMessage, ...logParameters.map(shown));
    else console.info(logPrefix + logMessage);
  }

  error(logMessage: string, ...logParameters: unknown[]): void {
    const record = recordOf(logMessage, logParameters);
    if (this.recentErrors.push(record) > keptErrors) this.recentErrors.shift();
    this.errorSubject$.next(record);
    console.error(logPrefix + logMessage, ...logParameters.map(shown));
  }
}

function recordOf(logMessage: string, logParameters: unknown[]): LogRecord {
  return logParameters.length ? { logMessage, logParameters } : { logMessage };
}

const shown = (value: unknown) => (typeof value === 'object' ? JSON.stringify(value) : value);

export const log = new LoggingService();
