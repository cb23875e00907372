import type { MessageName } from '../../core/bus.ts';
import { html, nothing } from 'lit/html.js';
import { templates } from '../../../templates/templates.g.ts';
import { build } from '../../core/build.ts';
import { setClass } from '../../core/dom/elements.ts';
import { draw } from '../../core/draw.ts';
import { kivo } from '../../core/kivo.ts';
import { Locale } from '../../core/locale.ts';
import { reportException } from '../../core/namespace.ts';
import { ViewUtils } from '../../core/view/view-utils.ts';
import type { JSView } from '../../core/view/view.ts';
import { unattended } from '../../calls/ui/actions/selection.ts';
import { CALL_UI } from '../../calls/ui/index.ts';
import { COMMS } from '../../server/http/index.ts';
import { WSP } from '../../server/socket/index.ts';
import { isLinkLost } from '../../server/socket/lost-link.ts';
import { USER } from '../../server/user/index.ts';
import { PSP } from '../../softphone/index.ts';
import { icon, type IconName } from '../../widgets/icon.ts';
import { showToast } from '../../widgets/dialogs/ok-dialogs.ts';
import { openDeviceMenu } from './device-menu.ts';
import { copyright, openGuestPopup } from './guest.ts';
import { knownNetwork } from '../main/connection-banner.ts';
import { followLocationService } from './location.ts';
import { softphoneButton } from './softphone-button.ts';
import { AVDEVICEMODEL } from '../../softphone/devices.ts';

/** Messages after which the footer may have something else to show. */
const changes: readonly MessageName[] = [
  'psp',
  'phoneModel',
  'userModel',
  'wspStatus',
  'wspConnectionLost',
  'networkStateChanged',
  'updateFlexibleCli',
  'callUiEvent',
  'callModelEvent',
  'webRTC_Connected',
  'webRTC_SipUserInit',
  'webRTC_SipUserChanged',
];

/** The bar at the bottom of a desktop's window: how the app is connected, and what the user calls with. */
export function viewfooter(view: JSView): void {
  const { left, right, location } = ViewUtils.initElement(view.container, templates.footer);
  const phoneButton = softphoneButton(view.signal, () => redraw());
  let isConnected = !kivo.app.launchedWithoutServer && !isLinkLost();
  // A host lists its devices some time after the login; a browser when it is asked, if the page is secure.
  let hasDevices = Boolean(build.browser && navigator.mediaDevices);

  const redraw = () => {
    const hasPhone = PSP.supported() && USER.isPspEnabled();
    const { HardwareSettings, Settings } = Locale.S;
    const guestButton =
      USER.isGuestUser() && iconButton('settings', Settings, (at) => openGuestPopup(at, view));
    const deviceButton = iconButton('sound-settings', HardwareSettings, (at) =>
      openDeviceMenu(at).catch(reportException),
    );
    setClass(view.container, 'no-connection', !isConnected);
    draw(left, [
      build.browser
        ? html`<span class="footer-copyright width-constrained-1-h">${copyright()}</span>`
        : nothing,
      hasPhone && PSP.isActiveCall() ? callButtons() : nothing,
      hasPhone && !isConnected ? connectionStatus() : nothing,
      hasPhone && hasDevices ? deviceButton : nothing,
    ]);
    draw(right, [outgoingNumber(), hasPhone ? phoneButton() : guestButton || nothing]);
  };

  view.handleMessage((message) => {
    if (message.name === 'wspConnectionLost') isConnected = false;
    else if (message.name === 'wspStatus') isConnected ||= message.status === WSP.WSP_Success;
    if (changes.includes(message.name)) redraw();
  });
  AVDEVICEMODEL.isStartUpFinished().then(() => {
    hasDevices = true;
    if (!view.signal.aborted) redraw();
  }, reportException);
  followLocationService(location, view.signal);
  redraw();
}

function iconButton(
  image: IconName,
  label: string,
  press: (button: Element) => unknown,
  state?: { allowed: boolean; active: boolean },
): unknown {
  return html`<button
    type="button"
    class="footer-button"
    title=${label}
    aria-label=${label}
    aria-pressed=${state ? String(state.active) : nothing}
    ?disabled=${state?.allowed === false}
    @tap=${(event: Event) => press(event.currentTarget as Element)}
  >
    <span class=${icon(image)}></span>
  </button>`;
}

/** The buttons for microphone and speaker. A browser can't silence its speaker. */
function callButtons(): unknown {
  const [mute, speaker] = [CALL_UI.getMuteState(), CALL_UI.getSpeakerState()];
  const speakerIcon = speaker.active ? 'speaker-off' : 'speaker';
  return [
    iconButton(
      mute.active ? 'mute-filled' : 'mute',
      Locale.S.Mute,
      () => unattended(CALL_UI.doToggleMute()),
      mute,
    ),
    build.browser
      ? nothing
      : iconButton(speakerIcon, Locale.S.Speaker, () => unattended(CALL_UI.doToggleMuteSpeaker()), speaker),
  ];
}

function connectionStatus(): unknown {
  const { NoConnection, NoServerConn, Warning } = Locale.S;
  const explain = () => kivo.app.launchedWithoutServer && showToast(COMMS.disconnectedMessage(), Warning);
  return html`<button type="button" class="footer-button footer-connection-status" @tap=${explain}>
    <span class=${icon('no-network')}></span>
    <span class="width-constrained-1-h">${knownNetwork() === 0 ? NoConnection : NoServerConn}</span>
  </button>`;
}

/** The number that those who are called see, where the user can choose it. */
function outgoingNumber(): unknown {
  const line = USER.isTqSevenFlexibleCLIActivated() && USER.getActiveCliNumber();
  if (!line) return nothing;
  const { OutgoingNumber, PublicOutgoingNumber, FlexibleCliInfo, Info2 } = Locale.S;
  const label = line.customLabel?.includes('Overriding') ? OutgoingNumber : PublicOutgoingNumber;
  return html`<span class="footer-activeCli-value width-constrained-1-h numbers"
      >${label} ${line.cliNumber}</span
    >
    ${iconButton('info', Info2, () => showToast(FlexibleCliInfo, Info2))}`;
}
