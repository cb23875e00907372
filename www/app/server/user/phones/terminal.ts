import { LOG } from '../../../core/log.ts';
import { asList, asText } from '../../../core/utils/records.ts';
import { SERVICES } from '../../services/index.ts';
import { cached } from '../cached.ts';
import type { CstaStatus, TerminalData } from './cti-records.ts';
import { held } from '../state.ts';

// What the one-number service tells besides the devices.

interface Extensions {
  remoteExtension?: (string | number)[] | string | number;
}

/** The server's reply. Several terminals may answer; the first one counts. */
interface TerminalReply {
  result?: {
    deviceAlert?: string;
    selectedRemoteExtension?: string | number;
    remoteExtensions?: Extensions[] | Extensions;
  };
}

/** Gives the held data. Only a forced call asks the server, and after a failure the data stay as they are. */
export function getTerminalData(force = false): Promise<TerminalData> {
  return cached(force, held.terminal, requestTerminalData);
}

async function requestTerminalData(): Promise<TerminalData> {
  const number = held.deskPhones[0]?.number ?? '';
  LOG.d('CTI', `+++ Fetch Remote Extension devices for: ${number}`);
  try {
    const { result = {} } = (await SERVICES.getTerminalData(number)) as TerminalReply;
    if (Object.keys(result).length) held.terminal = readTerminalData(result);
    else LOG.d('TERMINAL DATA', 'No TERMINAL DATA found');
  } catch {
    LOG.d('User', 'Failed to get terminalData.');
  }
  return held.terminal;
}

function readTerminalData(result: NonNullable<TerminalReply['result']>): TerminalData {
  const { deviceAlert, selectedRemoteExtension, remoteExtensions } = result;
  const list = asList(asList(remoteExtensions)[0]?.remoteExtension).map(asText);
  const data = {
    activeDevice: deviceAlert || '',
    selectedRemoteExtension: asText(selectedRemoteExtension),
    // A list whose only element is an empty text means that there is none.
    remoteExtensionList: list.join('') ? list : null,
  };
  LOG.i('App', `setTerminalData() ${JSON.stringify(data)}`);
  return data;
}

/** The record itself and no copy: the server's notifications change it in place. */
export function fetchTerminalData(): TerminalData {
  return held.terminal;
}

export function getCstaStatus(): CstaStatus {
  return held.csta;
}

export function setCstaStatus(multiplicity = false, numberConversion = false): void {
  held.csta = { multiplicity, numberConversion };
}
