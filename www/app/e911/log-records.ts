import { logTexts } from '../../libs/raybaum-location/model/log-texts.ts';
import type { LogRecord } from '../../libs/raybaum-location/model/records.ts';
import { onRequestStarted, onSaveEnded, onSaveStarted, onWithdrawn } from './changes.ts';
import { helper, onHelperClosed, onHelperOpen } from './helper-launch.ts';
import { offerUpdate } from './installer.ts';

/**
 * Learns from a log record what the component is doing. Only the message counts: the parameters hold the names of
 * networks, which anybody can choose.
 */
export function readLogRecord({ logMessage, logParameters = [] }: LogRecord): void {
  const says = (text: keyof typeof logTexts) => logMessage.includes(logTexts[text]);
  const first = String(logParameters[0] ?? '');
  if (says('saveStarted')) onSaveStarted();
  else if (says('saveFailed') || says('saveCompleted')) onSaveEnded();
  else if (says('requestStarted')) onRequestStarted(JSON.stringify(logParameters));
  else if (says('withdrawn')) onWithdrawn();
  else if (says('instanceId')) helper.instanceId = first;
  else if (says('version')) helper.version = first;
  else if (says('update')) offerUpdate(first);
  else if (says('socketOpen')) onHelperOpen();
  else if (says('socketClosed')) onHelperClosed();
}

export function logLine({ logMessage, logParameters = [] }: LogRecord): string {
  return [logMessage, ...logParameters].join(', ');
}
