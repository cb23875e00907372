import { expect, test } from 'vitest';
import { deskPhoneFailure, softphoneFailure, type FailureWords, type SoftphoneFailure } from './failures.ts';

const said = ({ message, title, tone, isDropped }: FailureWords) =>
  [message, title === 'PSPCallBusyErrTitle' && 'busy', tone, isDropped && 'dropped']
    .filter(Boolean)
    .join(' ');

test.each<[Partial<SoftphoneFailure>, string]>([
  [{ code: '486', isConnected: false }, 'PSPCallBusy busy Busy'],
  [{ code: '603' }, 'PSPCallBusy busy Busy'],
  [{ code: '484' }, 'PSPCallUnknown Invalid'],
  [{ code: '503', isSecondCall: true }, 'NoMultipleCalls busy Busy'],
  [{ code: '503' }, 'PSPCallFailed0 Invalid dropped'],
  [{ code: '408', age: 9999 }, 'PSPCallUnknown Invalid'],
  [{ code: '408', age: 10_000 }, 'UnexpectedError Invalid'],
  [{ extendedCode: '1' }, 'PSPCallFailed1 Invalid dropped'],
  [{ extendedCode: '2', isConnected: false }, 'PSPCallFailed2 Invalid dropped'],
  [{ extendedCode: '486', isConnected: false }, 'NoConnection Invalid dropped'],
  [{ extendedCode: '486' }, 'PSPNotAvailableDuringNativeCall dropped'],
])("the softphone's failure %j says %s", (failure, words) => {
  const usual = { code: '500', extendedCode: '', age: 0, isSecondCall: false, isConnected: true };
  expect(said(softphoneFailure({ ...usual, ...failure }))).toBe(words);
});

test.each([
  ['DestinationDND', true, 'PSPCallBusy busy'],
  ['NoSuchNumber', false, 'PSPCallUnknown'],
  ['DestinationNotObtainable', true, 'PSPNotAvailable'],
  ['Unheard', true, 'PSPCallFailed0'],
  ['Unheard', false, 'NoConnection'],
])("the desk phone's cause %s (connected: %s) says %s", (cause, isConnected, words) => {
  expect(said(deskPhoneFailure(cause, isConnected))).toBe(words);
});
