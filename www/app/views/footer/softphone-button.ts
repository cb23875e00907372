import { html } from 'lit/html.js';
import { build } from '../../core/build.ts';
import { on } from '../../core/bus.ts';
import { createDiv } from '../../core/dom/elements.ts';
import { Locale } from '../../core/locale.ts';
import { holdoff } from '../../core/utils/holdoff.ts';
import { BLINK } from '../../server/socket/reconnecting.ts';
import { SETTINGS } from '../../server/settings/index.ts';
import { oneNumberServiceActive } from '../../server/user/gates.ts';
import { USER } from '../../server/user/index.ts';
import { PSP } from '../../softphone/index.ts';
import { icon } from '../../widgets/icon.ts';
import { Popup } from '../../widgets/menus/popup.ts';
import { anchorOf, POPUP_W } from './anchor.ts';
import { isFailure } from './softphone-texts.ts';
import { UserInteraction } from './user-interaction.ts';
import { PHONE } from '../../calls/dial/phone.ts';
import { settings } from '../../core/settings/tree.ts';

/** In pixels: without a remote extension, and with one. */
const [POPUP_H, TALL_POPUP_H] = [160, 230];

/** Names the phone that the user calls with, and opens the choice of it. */
export function softphoneButton(signal: AbortSignal, redraw: () => void): () => unknown {
  let deviceName = '';
  // A lost socket is mostly replaced at once, so nothing is said of it before it has been away for a while.
  let isAway = false;
  const absence = new holdoff(() => {
    isAway = true;
    redraw();
  });
  signal.addEventListener('abort', () => absence.cancel());
  return () => {
    const isOffline = PSP.getStackState() === PSP.PSP_Offline;
    isAway &&= isOffline;
    if (!isOffline) absence.cancel();
    else if (!isAway && !absence.waiting()) absence.delay(BLINK);
    const isReturning = isOffline && !isAway && PSP.wasReady();
    // While the phones are fetched anew, none has a name.
    deviceName = PHONE.getDeviceName(PHONE.callUsing()) || deviceName;
    const isSoftphone = callUsingType() === 'SoftPhone';
    const isRegistered =
      PSP.isPspOn() && !PSP.isBusy() && (isReturning || PSP.getStackState() >= PSP.PSP_RegisteringSlot);
    const look = isSoftphone ? (isRegistered ? 'headset-on' : 'headset-off') : 'default-on';
    const trouble = isSoftphone && !isReturning ? troubleText() : '';
    // A page without a configuration may still have its line from the server.
    const isConfigured = !build.browser || SETTINGS.isDeployed() || PSP.psp3Config;
    const name = isConfigured ? deviceName : Locale.S.PSPNotConfigured;
    const text = trouble || name || Locale.S.CallUsing;
    return html`<button
      type="button"
      class=${`footer-button softphone-btn-container ${look} ${trouble ? 'softphone-err' : ''}`}
      aria-label=${`${Locale.S.CallUsing}: ${text}`}
      aria-haspopup="dialog"
      @tap=${(event: Event) => openPopup(event.currentTarget as HTMLElement, signal)}
    >
      <span class=${`softphone-menu-btn ${icon(isSoftphone ? 'headset' : 'desk-phone')}`}></span>
      <span class="softphone-device-text width-constrained-1-h">${text}</span>
      <span class=${icon('chevron-up')}></span>
    </button>`;
  };
}

/**
 * The kind of phone that the user calls with. It may not have been stored, if it wasn't known when the phone was
 * chosen.
 */
function callUsingType(): unknown {
  const stored = settings.callUsingType;
  return stored && stored !== 'undefined' ? stored : PHONE.getDeviceLabel(settings.callUsing);
}

function troubleText(): string {
  return PSP.getHotdeskStateLabel() || (isFailure(PSP.getStackState()) ? Locale.S.SoftphoneUnavailable : '');
}

const remoteExtension = () =>
  (oneNumberServiceActive() && USER.fetchTerminalData().selectedRemoteExtension) || '';

function openPopup(button: HTMLElement, owner: AbortSignal): void {
  const { Softphone, CallUsing, ActiveRemoteExtension } = Locale.S;
  const extension = remoteExtension();
  const life = new AbortController();
  const { signal } = life;
  const popup = new Popup(...anchorOf(button), {
    direction: 'up',
    label: Softphone,
    w: POPUP_W,
    h: extension ? TALL_POPUP_H : POPUP_H,
    className: 'softphone-popup',
    onClose: () => life.abort(),
  });
  const content = createDiv(popup.popup, 'softphone-popup-content');
  const switchRow = createDiv(content, 'softphone-toggle-cont');
  createDiv(switchRow, 'softphone-toggle-title width-constrained-1-h', Softphone);
  const customStatusDiv = createDiv(content, 'softphone-status');
  createDiv(content, 'softphone-status-title width-constrained-1-h', CallUsing);
  const customDeviceSelectionDiv = createDiv(content, 'softphone-device-selection-dropdown');
  if (extension) createDiv(content, 'footer-remoteExtension-info', `${ActiveRemoteExtension} (${extension})`);
  new UserInteraction(switchRow, { customStatusDiv, customDeviceSelectionDiv, rightAligned: true, signal });

  owner.addEventListener('abort', () => popup.close(), { signal });
  on(USER.CHANGE_MESSAGE, () => remoteExtension() !== extension && openPopup(button, owner), signal);
}
