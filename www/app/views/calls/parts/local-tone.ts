import type { CallV2 } from '../../../calls/model/call.ts';
import { playKeyTone } from '../../../calls/sound/dtmf-player.ts';
import { unattended } from '../../../calls/ui/actions/selection.ts';
import { CALL_UI } from '../../../calls/ui/index.ts';
import { build } from '../../../core/build.ts';
import { LOG } from '../../../core/log.ts';

/** Sends a key's tone to the other side, and lets the user hear it. Which key it was may be part of a PIN. */
export function sendTone(call: CallV2 | undefined, tone: string): void {
  LOG.d('InCall', 'sendTone()');
  unattended(CALL_UI.doSendDTMF(call, tone));
  const isPlayedBySoftphone = call?.pspCall && (build.ios || build.android || build.browser);
  if (!isPlayedBySoftphone) playKeyTone(tone);
}
