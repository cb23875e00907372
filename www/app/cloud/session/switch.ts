import { send } from '../../core/bus.ts';
import { unasked } from '../../core/input/late-press.ts';
import { kivo } from '../../core/kivo.ts';
import { Locale } from '../../core/locale.ts';
import { LOG } from '../../core/log.ts';
import { roof } from '../../core/roof.ts';
import { authentication } from '../../deploy/cloud-sign-in/authentication.ts';
import { SETTINGS } from '../../server/settings/index.ts';
import { WSP } from '../../server/socket/index.ts';
import { isTelephonyOnlyMode } from '../../server/user/rights.ts';
import { user } from '../../server/user/state.ts';
import { CONTACTS } from '../../store/contacts/index.ts';
import { STORAGE } from '../../store/storage.ts';
import type { dialogBase } from '../../widgets/dialogs/dialog-base.ts';
import { constants, TAG } from '../constants.ts';
import { logFailure } from '../failures.ts';
import { showOkDialog } from '../ok-dialog.ts';
import { cloud, isOffline, renewAuthGate } from '../state.ts';
import { start, startOffline } from './start.ts';

const LOGGED_OUT = 'Logged out of Ferrun';

/** Tells the user which service has their chats now. */
let notice: dialogBase | undefined;

/** Moves chat to the cloud, or back to the company's server. */
export function setFerrunEnabled(isWanted: boolean): void {
  const isOn = Boolean(isWanted) && !isTelephonyOnlyMode();
  const [before, provider] = [SETTINGS.get('chatProvider'), isOn ? 'Ferrun' : 'Zam'];
  LOG.i(TAG, `setFerrunEnabled(${isWanted}) chat provider: ${provider}`);
  if (isOn !== cloud.enabledFlag) {
    cloud.enabledFlag = user.account.ferrunEnabledOnServer = isOn;
    if (isOn) switchOn();
    else switchOff(isWanted);
  }
  if (before && before !== provider) {
    const { ChatNotice, ChatProviderChangedToFerrun, ChatProviderChangedToZam } = Locale.S;
    unasked();
    notice?.dismiss();
    notice = showOkDialog(ChatNotice, isOn ? ChatProviderChangedToFerrun : ChatProviderChangedToZam);
    send(constants.ENABLED_STATE_CHANGED);
  }
  SETTINGS.set('chatProvider', provider);
}

function switchOn(): void {
  roof.WZ_CHAT_VIEW.init();
  if (!kivo.app.launchedWithoutServer && !isOffline()) return void start();
  LOG.i(TAG, 'Starting Ferrun without internet');
  void startOffline();
}

/** Leaves the cloud. The session is kept for the next time, unless the licence allows nothing but calls by now. */
function switchOff(isStillWanted: boolean): void {
  roof.WZ_CHAT_VIEW.reset();
  WSP.registerChatService();
  cloud.run.abort(LOGGED_OUT);
  cloud.run = new AbortController();
  renewAuthGate().reject(LOGGED_OUT);
  if (isStillWanted) forgetSession().catch(logFailure('The cloud session was not forgotten'));
}

async function forgetSession(): Promise<void> {
  cloud.userClaims = cloud.authToken = undefined;
  await Promise.all([authentication().logout(), STORAGE.clearFerrunToken()]);
  CONTACTS.removeFerrunGuids();
}
