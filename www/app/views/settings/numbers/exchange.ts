import { Locale } from '../../../core/locale.ts';
import { isServerError } from '../../../server/errors.ts';
import { oneNumberServiceActive } from '../../../server/user/gates.ts';
import { USER } from '../../../server/user/index.ts';
import type { Exchange } from './rules.ts';

export function exchangeNow(): Exchange {
  const { pbxType, voiceMailNumber } = USER.account;
  const { remoteExtensionList, selectedRemoteExtension } = USER.fetchTerminalData();
  return {
    pbxType,
    voiceMailNumber,
    oneNumber: oneNumberServiceActive(),
    converts: USER.getCstaStatus().numberConversion,
    remoteExtensions: remoteExtensionList,
    activeExtension: selectedRemoteExtension,
    remoteDevice: USER.parseRemoteExtCTIDevice(),
  };
}

/** The text that names the characters which a number may have. */
export function numberHint({ pbxType }: Exchange): string {
  return pbxType === 'VORLUND_7710' ? Locale.S.InvalidNumber2.replace(/\+ ?/, '') : Locale.S.InvalidNumber2;
}

/** The code with which the server has refused. */
export function refusalCode(failure: unknown): unknown {
  const data = isServerError(failure) ? failure.data : undefined;
  return (data as { apperror?: { code?: string } } | undefined)?.apperror?.code ?? data;
}

/** Lets the user publish a number, except a mailbox's, which colleagues would call by mistake. */
export function offerPublishing(box: HTMLInputElement, isMailbox: boolean, isFixed = false): void {
  box.disabled = isMailbox || isFixed;
  if (isMailbox) box.checked = false;
}
