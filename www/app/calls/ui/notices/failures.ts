import type { TextKey } from '../../../core/locale.ts';

/** What the user is told of a call that failed. */
export interface FailureWords {
  message: TextKey;
  title: TextKey;
  tone?: 'Busy' | 'Invalid';
  /** The softphone has lost a call that it should have kept: usage metrics count those. */
  isDropped?: boolean;
}

export interface SoftphoneFailure {
  /** The SIP response, and the stack's own code. */
  code: string;
  extendedCode: string;
  /** In ms since the call began. */
  age: number;
  /** The softphone has another call, and would have had to carry both. */
  isSecondCall: boolean;
  isConnected: boolean;
}

/** In ms. A time-out that comes sooner is the server's way to say that it knows no such number. */
const EARLY_TIMEOUT = 10_000;

const busy = (message: TextKey = 'PSPCallBusy'): FailureWords => ({ message, title: 'PSPCallBusyErrTitle' });
const failed = (message: TextKey): FailureWords => ({ message, title: 'PSPCallErrTitle' });
const invalid = (message: TextKey): FailureWords => ({ ...failed(message), tone: 'Invalid' });

export function softphoneFailure(failure: SoftphoneFailure): FailureWords {
  const { code, age, isSecondCall } = failure;
  if (['480', '486', '600', '603'].includes(code)) return { ...busy(), tone: 'Busy' };
  if (code === '404' || code === '484') return invalid('PSPCallUnknown');
  if (code === '503' && isSecondCall) return { ...busy('NoMultipleCalls'), tone: 'Busy' };
  if (code === '408') return invalid(age < EARLY_TIMEOUT ? 'PSPCallUnknown' : 'UnexpectedError');
  return { ...droppedCall(failure), isDropped: true };
}

function droppedCall({ extendedCode, isConnected }: SoftphoneFailure): FailureWords {
  if (extendedCode === '1') return invalid('PSPCallFailed1');
  if (extendedCode === '2') return invalid('PSPCallFailed2');
  if (extendedCode === '3' || !isConnected) return invalid('NoConnection');
  return extendedCode === '486' ? failed('PSPNotAvailableDuringNativeCall') : invalid('PSPCallFailed0');
}

/** What the user is told of a call that failed on a desk phone. That plays its own tones. */
export function deskPhoneFailure(cause: string, isConnected: boolean): FailureWords {
  switch (cause) {
    case 'DestinationBusy':
    case 'DestinationDoNotDisturb':
    case 'DestinationDND':
    case 'NetworkBusy':
    case 'DestinationUnavailable':
      return busy();
    case 'NoSuchNumber':
    case 'NetworkNotObtainable':
      return failed('PSPCallUnknown');
    case 'DestinationNotObtainable':
      return failed('PSPNotAvailable');
    default:
      return failed(isConnected ? 'PSPCallFailed0' : 'NoConnection');
  }
}
